import { index, pgTable, text } from 'drizzle-orm/pg-core'
import { id, primaryId, insertTime } from '../database/columns'

/** A member's check-in at a place outside the office. */
export const outsign = pgTable(
  'outsign',
  {
    signId: primaryId(),
    teamId: id().notNull(),
    signerId: id().notNull(),
    signDatetime: insertTime(),
    /** The place's name and address; empty when the map service had none. */
    location: text().notNull(),
    /** Longitude and latitude of the phone, in gcj02, the coordinates of Chinese maps. */
    gpsJD: text('gps_jd').notNull(),
    gpsWD: text('gps_wd').notNull(),
    detail: text().notNull(),
  },
  (table) => [
    index('outsign_time').on(table.teamId, table.signDatetime),
    index('outsign_signer').on(table.teamId, table.signerId, table.signDatetime),
  ],
)
