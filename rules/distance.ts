/** Degrees, all in one coordinate system. */
export interface Position {
  longitude: number
  latitude: number
}

const earthRadius = 6_371_000

/** In metres, along the ground. */
export function distanceBetween(one: Position, other: Position) {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  const [north, east] = [radians(other.latitude - one.latitude), radians(other.longitude - one.longitude)]
  // Meridians converge towards the poles: at latitude 60° the cosines multiply this part by 0.25.
  const across = Math.cos(radians(one.latitude)) * Math.cos(radians(other.latitude)) * Math.sin(east / 2) ** 2
  // Haversine formula: one degree of latitude comes to about 111,195 metres.
  return 2 * earthRadius * Math.asin(Math.sqrt(Math.sin(north / 2) ** 2 + across))
}
