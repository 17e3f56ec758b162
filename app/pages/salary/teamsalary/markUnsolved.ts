/** What stands in place of a formula's result that the file lacks. */
export const unsolved = '公式未计算'

const formulaWithoutResult =
  /<((?:\w+:)?)c\b((?:(?!\st=)[^>])*)>(<\1f\b[^>]*(?:\/>|>[^<]*<\/\1f>))\s*(?:<\1v\s*\/>|<\1v><\/\1v>)?\s*<\/\1c>/g

/** Programs that write workbooks often leave formulas to Excel. Without a mark their cells would look empty. */
export function markUnsolved(files: { FullPaths: string[]; FileIndex: { content?: unknown }[] }) {
  files.FullPaths.forEach((path, place) => {
    if (!/\/xl\/worksheets\/[^/]+\.xml$/.test(path)) return
    const text = new TextDecoder().decode(files.FileIndex[place]!.content as Uint8Array)
    const marked = text.replace(formulaWithoutResult, `<$1c$2 t="str">$3<$1v>${unsolved}</$1v></$1c>`)
    if (marked !== text) files.FileIndex[place]!.content = new TextEncoder().encode(marked)
  })
}
