import { marked } from 'marked'

/**
 * Parses a text of this folder: lines such as "标题: …", an empty line, and then Markdown. Throws if one of `headings`
 * is missing, so that the mistake shows when the server starts.
 */
export function parseTextFile<Heading extends string>(path: string, source: string, headings: readonly Heading[]) {
  const [, head = '', body = ''] = /^([^]*?)\n\s*\n([^]*)$/.exec(source.replaceAll('\r', '')) ?? []
  const given = new Map(
    head.split('\n').map((line) => {
      const [name = '', ...value] = line.split(/[:：]/)
      return [name.trim(), value.join(':').trim()]
    }),
  )
  const missing = headings.filter((heading) => !given.get(heading))
  if (missing.length) throw new Error(`${path}: "${missing.join('", "')}" is missing in the first lines`)
  return {
    heading: Object.fromEntries(given) as Record<Heading, string> & Record<string, string | undefined>,
    html: marked.parse(body, { async: false }),
    body,
  }
}
