import { sql } from 'drizzle-orm'
import { customType, date, pgSequence, text, timestamp } from 'drizzle-orm/pg-core'
import { settings } from '../settings'

/** All tables take their ids from this sequence: an id that is sent to the wrong endpoint finds no record there. */
export const recordIdSequence = pgSequence('record_ids', { startWith: 100100 })

/** A column for an id. Ids are texts in code and on the wire, so that 7 and "7" are never two things. */
export const id = customType<{ data: string; driverData: string | number }>({
  dataType: () => 'bigint',
  fromDriver: String,
})

export const primaryId = () =>
  id()
    .primaryKey()
    .default(sql`nextval('record_ids')`)

/** Exact decimal text such as "1234.50"; see rules/decimals.ts. */
const decimal = (digits: number, decimals: number) =>
  customType<{ data: string; driverData: string }>({
    dataType: () => `numeric(${digits}, ${decimals})`,
    fromDriver: String,
  })
export const money = decimal(16, 2)
/** Quantities and prices have up to four decimals. */
export const quantity = decimal(16, 4)
/** Totals have more digits than a single amount or quantity. */
export const moneyTotal = decimal(24, 2)
export const quantityTotal = decimal(24, 4)
/** Degrees of longitude or latitude, to some ten centimetres. */
export const degrees = decimal(9, 6)

const withoutServer = (address: string) =>
  address.startsWith(`${settings.publicUrl}/files/`) ? address.slice(settings.publicUrl.length) : address
const withServer = (address: string) => (address.startsWith('/files/') ? settings.publicUrl + address : address)

/**
 * Address of a picture. For files on this server, it is stored without PUBLIC_URL, which may change; reading adds the
 * current one.
 */
export const pictureAddress = customType<{ data: string; driverData: string }>({
  dataType: () => 'text',
  toDriver: withoutServer,
  fromDriver: withServer,
})

const inAttributes = (change: typeof withServer) => (html: string) =>
  html.replace(/(?<==")[^"]+/g, (value) => change(value))

/**
 * HTML that `cleanHtml` has already cleaned: the column doesn't clean it. Its pictures are stored like a
 * `pictureAddress`.
 */
export const formattedText = customType<{ data: string; driverData: string }>({
  dataType: () => 'text',
  toDriver: inAttributes(withoutServer),
  fromDriver: inAttributes(withServer),
})

/** "2026-01-31 09:30:00" in the server's time zone, as in requests and replies. */
export const dateTime = () => timestamp({ mode: 'string', precision: 0 })
export const insertTime = () =>
  dateTime()
    .notNull()
    .default(sql`date_trunc('second', localtimestamp)`)
export const day = () => date({ mode: 'string' })

export type YesNo = 'Y' | 'N'
/** A column for "Y" or "N", as text. */
export const yesNo = (initially: YesNo) => text().$type<YesNo>().notNull().default(initially)
