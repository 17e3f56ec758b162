import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { dateTime, id, pictureAddress, primaryId, insertTime, yesNo } from '../database/columns'

export const account = pgTable('account', {
  userId: primaryId(),
  userName: text().notNull(),
  /** Initials by which lists are sorted: "ZS" for "张三". */
  yjm: text().notNull().default(''),
  avatarUrl: pictureAddress().notNull().default(''),
  smallAvatarUrl: pictureAddress().notNull().default(''),
  /** Set only once the number has been verified. */
  mobile: text().notNull().default(''),
  invitedBy: id(),
  ifSubscribeWxmp: yesNo('N'),
  createdAt: insertTime(),
})

/** A person's ids at services by which they sign in, such as WeChat. */
export const accountLogin = pgTable(
  'account_login',
  { provider: text().notNull(), subject: text().notNull(), userId: id().notNull() },
  (table) => [primaryKey({ columns: [table.provider, table.subject] })],
)

export const session = pgTable(
  'session',
  {
    /** Only the hash of the session's token is stored: a stolen copy of this table opens no session. */
    tokenHash: text().primaryKey(),
    userId: id().notNull(),
    createdAt: insertTime(),
    seenAt: insertTime(),
  },
  (table) => [index('session_user').on(table.userId)],
)

export const smsCode = pgTable(
  'sms_code',
  {
    codeId: primaryId(),
    userId: id().notNull(),
    mobile: text().notNull(),
    /** Network address from which the code was requested. */
    address: text().notNull().default(''),
    /** Empty if no code was sent: the gateway refused it, or WeChat has confirmed the number. */
    codeHash: text().notNull(),
    /**
     * Purpose for which the code is valid: "bind 12" only for linking team 12 to a CRM team, "" only for verifying the
     * person's own number.
     */
    purpose: text().notNull().default(''),
    tries: integer().notNull().default(0),
    sentAt: insertTime(),
    provenAt: dateTime(),
  },
  (table) => [
    index('sms_code_mobile').on(table.mobile, table.sentAt),
    index('sms_code_user').on(table.userId, table.sentAt),
    index('sms_code_address').on(table.address, table.sentAt),
  ],
)
