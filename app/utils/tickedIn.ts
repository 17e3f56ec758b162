/**
 * What is ticked in a list that comes page by page: first what it shows, in its order, then what it hasn't come to or
 * what a search leaves out.
 */
export const tickedIn = (shown: readonly string[], ticks: ReadonlySet<string>) => [
  ...new Set([...shown.filter((each) => ticks.has(each)), ...ticks]),
]
