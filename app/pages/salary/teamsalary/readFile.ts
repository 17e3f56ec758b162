import type { CellObject, WorkSheet } from '@e965/xlsx'
import { read } from '@e965/xlsx/dist/xlsx.mini.min'
import { format } from 'numfmt'
import Papa from 'papaparse'
import { guessColumns, readPaySheet, type Cell, type PaySheet } from '@/rules/salary'

export interface NamedSheet extends PaySheet {
  /** None in a file that is a single sheet. */
  name: string
}

/** The sheets of a file that name people; where none does, all with something in it. */
export async function readSheets(file: File): Promise<NamedSheet[]> {
  const sheets = (await (/\.xlsx$/i.test(file.name) ? readWorkbook : readText)(file)).filter(({ rows }) => rows.length)
  const withPeople = sheets.filter((sheet) => guessColumns(sheet).userNameField)
  return withPeople.length ? withPeople : sheets
}

async function readText(file: File) {
  const { data } = Papa.parse<string[]>(decode(await file.arrayBuffer()), { skipEmptyLines: true })
  return [{ name: '', ...readPaySheet(data) }]
}

/** Chinese versions of Excel write CSV files in a code of their own. */
function decode(bytes: ArrayBuffer) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

async function readWorkbook(file: File) {
  const { SheetNames, Sheets } = read(await file.arrayBuffer(), { dense: true, cellNF: true })

  /** The reader's own texts round 4999.995 down. */
  function shown({ t: type, v: value, w: text, z: pattern = 'General' }: CellObject): Cell {
    if (type !== 'n' || typeof value !== 'number') return text
    if (pattern === 'General' || pattern === '@') return value
    const inChina = pattern === 'm/d/yy' ? 'yyyy/m/d' : String(pattern)
    const written = format(inChina, value)
    // Some patterns colour what is below zero in place of a sign, or show a dash for nothing.
    if (value < 0 && !written.includes('-')) return `-${format(inChina, -value)}`
    return /\d/.test(written) ? written : value
  }

  const readSheet = ({ '!data': rows = [], '!merges': merges = [] }: WorkSheet) =>
    readPaySheet(
      Array.from(rows, (row) => Array.from(row ?? [], (cell) => cell && shown(cell))),
      merges.map(({ s: first, e: last }) => ({ column: first.c, top: first.r, bottom: last.r })),
    )
  return SheetNames.map((name) => ({ name, ...readSheet(Sheets[name]!) }))
}
