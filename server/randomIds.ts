import { randomBytes, randomInt } from 'node:crypto'

/** Twelve digits: short enough to read out, too many to find a team by trying. */
export const randomTeamId = () => String(randomInt(100_000_000_000, 1_000_000_000_000))

/** For records that people outside the team open by a link. */
export const randomSharedRecordId = () => randomTeamId() + String(randomInt(1_000_000)).padStart(6, '0')

/** An id of 128 random bits, for things that anybody can open who knows their address. */
export const randomSecretId = () => randomBytes(16).toString('hex')
