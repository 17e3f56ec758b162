/** The list with one entry a place further up or down; at its ends nothing changes. */
export function moved<Entry>(list: readonly Entry[], place: number, by: 1 | -1) {
  const other = place + by
  if (!(other in list)) return [...list]
  return list.map((entry, at) => (at === place ? list[other]! : at === other ? list[place]! : entry))
}
