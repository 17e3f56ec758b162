import type { Cell } from '@/rules/salary'

/** The cells of the first sheet with something in it. */
export async function readCells(file: File): Promise<Cell[][]> {
  if (/\.xlsx$/i.test(file.name)) {
    const { default: readExcelFile } = await import('read-excel-file/browser')
    const sheets = await readExcelFile(file)
    return (sheets.find(({ data }) => data.length) ?? { data: [] }).data as Cell[][]
  }
  const { default: Papa } = await import('papaparse')
  return Papa.parse<string[]>(decode(await file.arrayBuffer()), { skipEmptyLines: true }).data
}

/** Chinese versions of Excel write CSV files in a code of their own. */
function decode(bytes: ArrayBuffer) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}
