/**
 * Returns all ticked ids of a list: first those of the rows shown, in their order, then those of rows that aren't
 * loaded yet or that a search hides.
 */
export const tickedShownFirst = (shown: readonly string[], ticks: ReadonlySet<string>) => [
  ...new Set([...shown.filter((each) => ticks.has(each)), ...ticks]),
]
