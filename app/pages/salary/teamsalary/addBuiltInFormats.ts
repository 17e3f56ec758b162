import { CFB } from '@e965/xlsx/dist/xlsx.mini.min'
import { getFormatFromId } from 'numfmt'

/** Built-in number formats of Chinese Excel, by id. Workbooks contain only the ids, which other programs don't know. */
const shownInChina = {
  ...Object.fromEntries([5, 6, 7, 8, 14, 22, 41, 42, 43, 44].map((id) => [id, getFormatFromId(id, 'zh-CN')])),
  ...numbered([27, 36, 50, 52, 57], 'yyyy"年"m"月"'),
  ...numbered([28, 29, 51, 53, 54, 58], 'm"月"d"日"'),
  ...numbered([30], 'm-d-yy'),
  ...numbered([31], 'yyyy"年"m"月"d"日"'),
  ...numbered([32], 'h"时"mm"分"'),
  ...numbered([33], 'h"时"mm"分"ss"秒"'),
  ...numbered([34, 55], '上午/下午h"时"mm"分"'),
  ...numbered([35, 56], '上午/下午h"时"mm"分"ss"秒"'),
}

function numbered(ids: number[], pattern: string) {
  return Object.fromEntries(ids.map((id) => [id, pattern]))
}

/** Writes the built-in number formats of Chinese Excel into a workbook. Formats that it defines itself still apply. */
export function addBuiltInFormats(files: object) {
  const styles = CFB.find(files, '/xl/styles.xml')
  if (!styles) return
  const formats = Object.entries(shownInChina)
    .map(([id, pattern]) => `<numFmt numFmtId="${id}" formatCode="${pattern.replaceAll('"', '&quot;')}"/>`)
    .join('')
  const text = new TextDecoder().decode(styles.content)
  const list = /<(\w+:)?numFmts\b[^>]*[^/>]>/
  const written = list.test(text)
    ? text.replace(list, (start) => start + formats)
    : text.replace(/<(\w+:)?styleSheet\b[^>]*>/, (start) => `${start}<numFmts>${formats}</numFmts>`)
  CFB.utils.cfb_add(files, '/xl/styles.xml', new TextEncoder().encode(written))
}
