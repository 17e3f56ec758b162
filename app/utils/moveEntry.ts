/** Returns the list with one entry moved up or down by one. At the ends of the list, nothing changes. */
export function moveEntry<Entry>(list: readonly Entry[], index: number, by: 1 | -1) {
  const other = index + by
  if (!(other in list)) return [...list]
  return list.map((entry, at) => (at === index ? list[other]! : at === other ? list[index]! : entry))
}
