import { computed, proxyRefs, shallowReactive } from 'vue'
import { comparableName, countEach } from '@/rules/names'
import type { PersonPay } from '@/rules/payLines'
import type { PaySheet } from '@/rules/paySheet'
import { comparableTitle } from '@/rules/payTitles'
import { comparableTicks, findMemberIds, tickColumns, type ColumnsToTick, type Ticks } from '@/rules/salary'

interface Source extends ColumnsToTick, Pick<PaySheet, 'textsBesideAmounts'> {
  /** Rows of the sheet that pay nobody. */
  leftOut: readonly string[][]
  members: Parameters<typeof findMemberIds>[1]
}

/**
 * Payslips to be uploaded from a pay sheet: whose they are, and which rows and columns the office leaves out. Its choices
 * also apply to a corrected file.
 */
export function useSlips(source: () => Source) {
  /** Members whom the person chose by hand as recipients of a row's payslip: user ids by the row's key. */
  const chosenOwners = shallowReactive(new Map<string, string>())
  /** Whether the person has left out a row or added it, by the row's key. */
  const leftOut = shallowReactive(new Map<string, boolean>())
  /**
   * Columns that the person has ticked or unticked, by their comparable title: a file may have a sheet for each month.
   * "11月加班" and "12月加班" in one sheet share this key, but each has its own tick.
   */
  const chosenColumns = shallowReactive(new Map<string, Ticks>())

  const lines = computed(() => source().lines)
  const startsUnticked = ({ isTotal, isHidden }: PersonPay) => isTotal || isHidden
  const unticked = computed(() => lines.value.filter(startsUnticked))
  const ticked = computed(() => lines.value.filter((line) => !startsUnticked(line)))
  /**
   * A key for each row, which stays the same in a corrected file: the name. If several people share it, the key is the
   * whole row, because what was chosen for one must never apply to another. For equal rows, the key includes the row number.
   */
  const keys = computed(() => {
    // Somebody who also has a hidden row or signs a total keeps the name as the key of their own row.
    const nameOf = (line: PersonPay) => comparableName(line.userName) + (startsUnticked(line) ? ' 不上传' : '')
    const times = countEach(lines.value.map(nameOf))
    const bearers = countEach(source().members.map(({ userName }) => comparableName(userName)))
    const textOf = ({ cells }: PersonPay) => cells.join('\n')
    const equalRows = countEach(lines.value.map(textOf))
    const keyOfLine = (line: PersonPay) => {
      const name = nameOf(line)
      if (times.get(name) === 1 && (bearers.get(comparableName(line.userName)) ?? 0) < 2) return name
      const text = textOf(line)
      return equalRows.get(text) === 1 ? text : `${line.row}\n${text}`
    }
    return new Map<readonly string[], string>(lines.value.map((line) => [line.cells, keyOfLine(line)]))
  })
  const keyOf = (cells: readonly string[]) => keys.value.get(cells)!
  const isLeftOut = (cells: readonly string[]) =>
    leftOut.get(keyOf(cells)) ?? unticked.value.some((line) => line.cells === cells)

  const ownersOf = (people: readonly PersonPay[]) => {
    const names = people.map(({ userName }) => userName)
    const owners = findMemberIds(names, source().members)
    return new Map<readonly string[], string>(people.map(({ cells }, index) => [cells, owners[index]!]))
  }
  const people = computed(() => lines.value.filter(({ cells }) => !isLeftOut(cells)))
  /**
   * Member id of each row, found by the name in it; `chosenOwners` takes precedence. Two rows with the same name get no
   * member until one of them is left out.
   */
  const owners = computed(() => ownersOf(people.value))
  const ownerOf = (cells: readonly string[]) => chosenOwners.get(keyOf(cells)) ?? owners.value.get(cells) ?? ''
  const firstOwners = computed(() => ownersOf(ticked.value))

  /** The ticks of the columns before the person changes any. */
  const firstTicks = computed(() => tickColumns(source()))
  function isTicked(title: string) {
    const chosen = chosenColumns.get(comparableTitle(title))
    if (!chosen) return firstTicks.value[title] ?? false
    return chosen[title] ?? Object.values(chosen).every(Boolean)
  }
  const isFixed = (title: string) => title === source().columns.userNameField || title === source().columns.payAmtField
  /** Titles of the columns in which somebody has a value. */
  const filled = computed(() => source().titles.filter((_, column) => people.value.some(({ cells }) => cells[column])))
  const choices = computed(() =>
    filled.value.filter((title) => !isFixed(title)).map((title) => ({ title, isTicked: isTicked(title) })),
  )
  function toggleColumn(toggled: string) {
    const key = comparableTitle(toggled)
    const alike = choices.value.filter(({ title }) => comparableTitle(title) === key)
    const ticks = alike.map(({ title, isTicked }) => [title, title === toggled ? !isTicked : isTicked])
    chosenColumns.set(key, Object.fromEntries(ticks))
  }

  return proxyRefs({
    people,
    /** Columns that the person can tick, with their ticks. Names and net amounts are on every payslip. */
    choices,
    /** Titles of the ticked columns that no earlier payroll had. For the first payroll, there are none. */
    newTitles: computed(() => {
      const earlier = comparableTicks(source().ticks)
      const added = choices.value.filter(({ title, isTicked }) => isTicked && !(comparableTitle(title) in earlier))
      return Object.keys(earlier).length ? added.map(({ title }) => title) : []
    }),
    /** Payslips to upload: the ticked columns of all rows that aren't left out. */
    content: computed(() => {
      const titles = filled.value.filter((title) => isFixed(title) || isTicked(title))
      const columns = titles.map((title) => source().titles.indexOf(title))
      const remembered = choices.value.filter(({ title }) => title in firstTicks.value)
      return {
        titles,
        ticks: Object.fromEntries(remembered.map(({ title, isTicked }) => [title, isTicked])),
        lines: people.value.map(({ cells }) => ({
          userId: ownerOf(cells),
          cells: columns.map((column) => cells[column]!),
        })),
      }
    }),
    /**
     * Names in the sheet whose members get no payslip, each with the text in the column of net pay. Names beside other
     * people's are included, because the sheet may have tables that couldn't be read.
     */
    membersWithoutSlip: computed(() => {
      const { titles, columns, members, leftOut: unpaid, textsBesideAmounts } = source()
      const [nameColumn, amountColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
      const receivers = new Set(people.value.map(({ cells }) => ownerOf(cells)))
      const others = members.filter(({ userId }) => !receivers.has(userId))
      const missing = new Set(others.map(({ userName }) => comparableName(userName)))
      const isMissing = (text: string) => missing.has(comparableName(text))
      const all = lines.value.map(({ cells }) => cells)
      const notSent = all.filter((cells) => isLeftOut(cells) || !ownerOf(cells))
      const found = [...unpaid, ...notSent].filter((cells) => isMissing(cells[nameColumn]))
      for (const cells of found) missing.delete(comparableName(cells[nameColumn]!))
      const beside = textsBesideAmounts.filter(isMissing)
      return [
        ...found.map((cells) => cells[nameColumn]! + (cells[amountColumn] && `（${cells[amountColumn]}）`)),
        ...new Set(beside),
      ]
    }),
    /**
     * The sheet's rows in groups, including those that the person has left out. Choosing a member doesn't move a row to
     * another group.
     */
    groups: computed(() => {
      const hasOwner = ({ cells }: PersonPay) => !!firstOwners.value.get(cells)
      const names = ticked.value.map(({ userName }) => comparableName(userName))
      const advice = new Set(names).size < names.length ? '；一人有几行时，请先在Excel中合成一行' : ''
      return [
        {
          title: `没有找到唯一的同名成员，请点选或取消勾选${advice}`,
          isMatched: false,
          lines: ticked.value.filter((line) => !hasOwner(line)),
        },
        { title: '隐藏的行，或上面几人的合计，要上传请勾选', isMatched: false, lines: unticked.value },
        { title: '已匹配', isMatched: true, lines: ticked.value.filter(hasOwner) },
      ]
    }),
    isLeftOut,
    ownerOf,
    chooseOwner: (cells: readonly string[], userId: string) => chosenOwners.set(keyOf(cells), userId),
    toggleRow: (cells: readonly string[]) => leftOut.set(keyOf(cells), !isLeftOut(cells)),
    toggleColumn,
  })
}
