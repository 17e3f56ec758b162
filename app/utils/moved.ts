/** The list with one entry a place further up or down; at its ends nothing changes. */
export function moved<Entry>(list: readonly Entry[], index: number, by: 1 | -1) {
  const other = index + by
  if (!(other in list)) return [...list]
  return list.map((entry, at) => (at === index ? list[other]! : at === other ? list[index]! : entry))
}
