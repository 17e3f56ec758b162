export interface Position {
  latitude: number
  longitude: number
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

/** Returns the straight-line distance. Both positions must be in the same coordinate system. */
export function metresBetween(one: Position, other: Position) {
  const [from, to] = [radians(one.latitude), radians(other.latitude)]
  const aslant =
    Math.sin((from - to) / 2) ** 2 +
    Math.cos(from) * Math.cos(to) * Math.sin(radians(one.longitude - other.longitude) / 2) ** 2
  return 2 * Math.asin(Math.sqrt(aslant)) * 6_378_137
}
