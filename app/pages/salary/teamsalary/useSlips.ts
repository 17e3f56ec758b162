import { computed, proxyRefs, shallowReactive } from 'vue'
import { findPayTableTitles, type PayColumns, type PaySheet } from '@/rules/paySheet'
import {
  describeNamesakeRows,
  findMemberIds,
  findNumberTitles,
  netPayText,
  readPayLines,
  type PersonPay,
} from '@/rules/salary'

/** Payslips to be uploaded from a pay sheet: whose they are, and which rows and columns the office leaves out. */
export function useSlips(
  sheet: () => PaySheet,
  payColumns: () => PayColumns,
  members: () => Parameters<typeof findMemberIds>[1],
) {
  /**
   * Members whom the person chose by hand as recipients of a row's payslip: user ids by the row's key. These choices
   * stay if another column of names is selected.
   */
  const chosenOwners = shallowReactive(new Map<string, string>())
  /** Keys of the rows that aren't uploaded. */
  const leftOut = shallowReactive(new Set<string>())
  /** Columns that the person has ticked or unticked. */
  const chosenColumns = shallowReactive(new Map<string, boolean>())

  /**
   * A key for each row of the sheet, made from its text. Row numbers change when the sheet's hidden rows are included:
   * what was chosen for one person would then apply to another.
   */
  const keys = computed(() => {
    const times = new Map<string, number>()
    return new Map<readonly string[], string>(
      sheet().rows.map((cells) => {
        const text = cells.filter(Boolean).join('\n')
        times.set(text, (times.get(text) ?? 0) + 1)
        return [cells, `${times.get(text)} ${text}`] as const
      }),
    )
  })
  const keyOf = (cells: readonly string[]) => keys.value.get(cells)!
  const isLeftOut = (cells: readonly string[]) => leftOut.has(keyOf(cells))

  const ownersOf = (lines: readonly PersonPay[]) => {
    const names = lines.map(({ userName }) => userName)
    const owners = findMemberIds(names, members())
    return new Map<readonly string[], string>(lines.map(({ cells }, index) => [cells, owners[index]!]))
  }
  const lines = computed(() => readPayLines(sheet(), payColumns()).lines)
  const people = computed(() => lines.value.filter(({ cells }) => !isLeftOut(cells)))
  /**
   * Member id of each row, found by the name in it; `chosenOwners` takes precedence. Two rows with the same name get no
   * member until one of them is left out.
   */
  const owners = computed(() => ownersOf(people.value))
  const ownerOf = (cells: readonly string[]) => chosenOwners.get(keyOf(cells)) ?? owners.value.get(cells) ?? ''
  const firstOwners = computed(() => ownersOf(lines.value))

  /** Columns in which at least one person has a value: index by title. */
  const columns = computed(() => {
    const all = sheet().titles.map((title, column) => [title, column] as const)
    return new Map(all.filter(([, column]) => people.value.some(({ cells }) => cells[column])))
  })
  /** Text of a column on the person's payslip. */
  const textOf = (person: PersonPay, title: string) => {
    const column = columns.value.get(title)!
    return title === payColumns().payAmtField ? netPayText(person, column) : person.cells[column]!
  }
  const numberTitles = computed(() => findNumberTitles(sheet(), lines.value))
  /** Titles of the ticked columns. Columns of words aren't ticked at first: they may hold private remarks. */
  const ticked = computed(() => {
    const { userNameField, payAmtField } = payColumns()
    const ofTable = findPayTableTitles(sheet(), payColumns())
    const isTickedAtFirst = (title: string) => ofTable.has(title) && numberTitles.value.has(title)
    const isTicked = (title: string) =>
      title === userNameField || title === payAmtField || (chosenColumns.get(title) ?? isTickedAtFirst(title))
    return new Set([...columns.value.keys()].filter(isTicked))
  })

  return proxyRefs({
    people,
    titles: computed(() => [...columns.value.keys()]),
    ticked,
    textOf,
    /** Descriptions of people who share a name, such as "部门：销售部，岗位：店长", by their rows. */
    namesakes: computed(() =>
      describeNamesakeRows(lines.value, sheet().titles, numberTitles.value, payColumns(), members()),
    ),
    /**
     * The sheet's rows in two groups: those whose member wasn't found by name, and the others. Both include rows that
     * the person has left out. Choosing a member doesn't move a row to the other group.
     */
    groups: computed(() => [
      {
        title: '没有找到唯一的同名成员，请点选或取消勾选',
        lines: lines.value.filter(({ cells }) => !firstOwners.value.get(cells)),
      },
      { title: '已匹配', lines: lines.value.filter(({ cells }) => firstOwners.value.get(cells)) },
    ]),
    isLeftOut,
    ownerOf,
    chooseOwner: (cells: readonly string[], userId: string) => chosenOwners.set(keyOf(cells), userId),
    toggleRow: (cells: readonly string[]) => leftOut.delete(keyOf(cells)) || leftOut.add(keyOf(cells)),
    toggleColumn: (title: string) => chosenColumns.set(title, !ticked.value.has(title)),
    /** Clears all choices, for another sheet. */
    forget: () => [chosenOwners, leftOut, chosenColumns].forEach((choices) => choices.clear()),
    /** Payslips to upload: the ticked columns of all rows that aren't left out. */
    content: computed(() => ({
      titles: [...ticked.value],
      lines: people.value.map((person) => ({
        userId: ownerOf(person.cells),
        cells: [...ticked.value].map((title) => textOf(person, title)),
      })),
    })),
  })
}
