import { computed, proxyRefs, shallowReactive } from 'vue'
import { columnsOfTable, matchNames, readPayLines, type PayColumns, type PayLine, type PaySheet } from '@/rules/salary'

/** Slips made from a pay sheet: whose they are, and which rows and columns the office leaves out. */
export function useSlips(
  sheet: () => PaySheet,
  named: () => PayColumns,
  members: () => Parameters<typeof matchNames>[1],
) {
  /** Members chosen for a row. Another column may name other people, but the row stays the same. */
  const chosenOwners = shallowReactive(new Map<readonly string[], string>())
  const leftOut = shallowReactive(new Set<readonly string[]>())
  /** Columns that the person has ticked or unticked. */
  const chosenColumns = shallowReactive(new Map<string, boolean>())

  const ownersOf = (lines: readonly PayLine[]) => {
    const names = lines.map(({ userName }) => userName)
    const owners = matchNames(names, members())
    return new Map(lines.map(({ cells }, place) => [cells, owners[place]!]))
  }
  const lines = computed(() => readPayLines(sheet(), named()).lines)
  const people = computed(() => lines.value.filter(({ cells }) => !leftOut.has(cells)))
  /** Of two rows with one name, the second has an owner once the first is left out. */
  const owners = computed(() => new Map([...ownersOf(people.value), ...chosenOwners]))
  const firstOwners = computed(() => ownersOf(lines.value))

  /** Columns that say something about the people, each with its index among their cells. */
  const columns = computed(() => {
    const all = sheet().titles.map((title, column) => [title, column] as const)
    return new Map(all.filter(([, column]) => people.value.some(({ cells }) => cells[column])))
  })
  const ticked = computed(() => {
    const { userNameField, payAmtField } = named()
    const certain = columnsOfTable(sheet(), named())
    const isTicked = (title: string) =>
      title === userNameField || title === payAmtField || (chosenColumns.get(title) ?? certain.has(title))
    return new Set([...columns.value.keys()].filter(isTicked))
  })

  return proxyRefs({
    people,
    columns,
    ticked,
    /** All rows that pay somebody, those left out too. A choice moves none of them to the other group. */
    groups: computed(() => [
      {
        title: '没有找到唯一的同名成员，请点选或取消勾选',
        lines: lines.value.filter(({ cells }) => !firstOwners.value.get(cells)),
      },
      { title: '已匹配', lines: lines.value.filter(({ cells }) => firstOwners.value.get(cells)) },
    ]),
    isLeftOut: (cells: readonly string[]) => leftOut.has(cells),
    ownerOf: (cells: readonly string[]) => owners.value.get(cells) ?? '',
    chooseOwner: (cells: readonly string[], userId: string) => chosenOwners.set(cells, userId),
    toggleRow: (cells: readonly string[]) => leftOut.delete(cells) || leftOut.add(cells),
    toggleColumn: (title: string) => chosenColumns.set(title, !ticked.value.has(title)),
    forgetColumns: () => chosenColumns.clear(),
    /** The upload, without anything that was left out. */
    content: computed(() => ({
      titles: [...ticked.value],
      lines: people.value.map(({ cells }) => ({
        userId: owners.value.get(cells)!,
        cells: [...ticked.value].map((title) => cells[columns.value.get(title)!]!),
      })),
    })),
  })
}
