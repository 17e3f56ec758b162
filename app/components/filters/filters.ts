import { formatDate } from '@/rules/dates'
import type { Query } from '../../shell/stack'

export interface Period {
  /** Name of the period, such as "本月"; empty if the days were chosen one by one. */
  selName: string
  startDate: string
  endDate: string
}

/** Filter values of a list, as they are sent to the server. An empty text filters nothing. */
export type FilterValues = Record<string, string>
export const hasActiveFilter = (values: Readonly<FilterValues>) => Object.values(values).some(Boolean)

type Name<V> = keyof V & string

/** A filter, with the names of the values that it sets. Filters that set the same value exclude each other. */
export type Filter<V extends FilterValues> =
  | { kind: 'keyword'; name: Name<V>; placeholder: string }
  | { kind: 'text'; title: string; name: Name<V> }
  /** The text of a bar code or QR code, typed or scanned. */
  | { kind: 'code'; title: string; name: Name<V> }
  /** A single day. */
  | { kind: 'date'; title: string; name: Name<V> }
  /** The value is "Y" while the switch is on. `chip` is the text that `FilterDrawer` then shows above the list. */
  | { kind: 'switch'; title: string; name: Name<V>; chip: string }
  /** A period of days: sets the values `selName`, `startDate` and `endDate` (see `Period`). */
  | { kind: 'period'; title?: string }
  /** Sets two values to a first and a last month: "2024-03". */
  | { kind: 'months'; title: string; start: Name<V>; end: Name<V> }
  /** Each option has a text and the values that it sets: { text: '已启用', ifValue: 'Y' }. */
  | { kind: 'choice'; title: string; columns?: 2 | 3; options: readonly ({ text: string } & Partial<V>)[] }
  /**
   * A record that people choose on another page. `takes` maps filter values to the record's fields from which they are
   * copied: { applyerId: 'userId' }. `shows` names the filter value that people see.
   */
  | {
      kind: 'page'
      title: string
      page: string
      query?: Query
      takes: Partial<Record<Name<V>, string>>
      shows: Name<V>
    }

/** Whether an option is the chosen one. */
export const isChosen = <V extends FilterValues>(option: { text: string } & Partial<V>, values: V) =>
  namesOf(option).every((name) => values[name] === option[name])

const namesOf = (option: object) => Object.keys(option).filter((name) => name !== 'text')

function filledBy<V extends FilterValues>(filter: Filter<V>): string[] {
  switch (filter.kind) {
    case 'period':
      return ['selName', 'startDate', 'endDate']
    case 'months':
      return [filter.start, filter.end]
    case 'choice':
      return [...new Set(filter.options.flatMap(namesOf))]
    case 'page':
      return Object.keys(filter.takes)
    default:
      return [filter.name]
  }
}

export const clearedFilters = <V extends FilterValues>(values: V, names = Object.keys(values)): V => ({
  ...values,
  ...Object.fromEntries(names.map((name) => [name, ''])),
})

/** Returns the values with `filter` set to `filling`. Other filters that set the same values are emptied. */
export function withFilter<V extends FilterValues>(
  values: V,
  filters: readonly Filter<V>[],
  filter: Filter<V>,
  filling: FilterValues,
): V {
  const own = filledBy(filter)
  const rivals = filters.map(filledBy).filter((names) => names.some((name) => own.includes(name)))
  return { ...clearedFilters(values, rivals.flat()), ...filling }
}

/** Returns the text that shows what a filter is set to, or an empty one if it filters nothing. */
function chipOf<V extends FilterValues>(filter: Filter<V>, values: V) {
  switch (filter.kind) {
    case 'period':
      return values.selName || (values.startDate || values.endDate ? '自定义日期' : '')
    case 'choice': {
      const chosen = filter.options.find((option) => isChosen(option, values))
      // An option that sets only empty values, such as "全部", filters nothing.
      return chosen && namesOf(chosen).some((name) => values[name]) ? chosen.text : ''
    }
    case 'months':
      return [filter.start, filter.end].map((name) => formatDate(values[name], 'YYYY年M月'))
    case 'page':
      return values[filter.shows]
    case 'switch':
      return values[filter.name] && filter.chip
    default:
      return values[filter.name]
  }
}

export const chipTexts = <V extends FilterValues>(filters: readonly Filter<V>[], values: V) =>
  filters.flatMap((filter) => chipOf(filter, values)).filter(Boolean)
