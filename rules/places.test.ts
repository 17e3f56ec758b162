/*
 * Checks distances from one fixed point to others north, east and north-east of it, within half a
 * centimetre.
 */
import { expect, it } from 'vitest'
import { metresBetween } from './places'

it.each([
  [31, 121.01, 954.19],
  [31.01, 121, 1113.19],
  [31.02, 121.02, 2932.23],
  [31.1, 121, 11_131.95],
])('%f, %f lies %f m from 31, 121', (latitude, longitude, metres) =>
  expect(metresBetween({ latitude: 31, longitude: 121 }, { latitude, longitude })).toBeCloseTo(metres, 2),
)
