/** Text in cells whose formula has no stored result. */
export const uncalculatedText = '公式未计算'

const formulaWithoutResult =
  /<((?:\w+:)?)c\b((?:(?!\st="[^n])[^>])*)>(<\1f\b[^>]*(?:\/>|>[^<]*<\/\1f>))\s*(?:<\1v\s*\/>|<\1v><\/\1v>)?\s*<\/\1c>/g

/** Marks formulas without a stored result: programs often leave the calculation to Excel, and such cells look empty. */
export function markUncalculatedFormulas(files: { FullPaths: string[]; FileIndex: { content?: unknown }[] }) {
  files.FullPaths.forEach((path, index) => {
    if (!/\/xl\/worksheets\/[^/]+\.xml$/.test(path)) return
    const text = new TextDecoder().decode(files.FileIndex[index]!.content as Uint8Array)
    const marked = text.replace(formulaWithoutResult, (_, prefix: string, attributes: string, formula: string) => {
      const others = attributes.replace(/\st="n"/, '')
      return `<${prefix}c${others} t="str">${formula}<${prefix}v>${uncalculatedText}</${prefix}v></${prefix}c>`
    })
    if (marked !== text) files.FileIndex[index]!.content = new TextEncoder().encode(marked)
  })
}
