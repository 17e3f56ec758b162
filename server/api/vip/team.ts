/*
 * Saves a shop's settings and the look of its shop front, and gives members the QR code of the
 * shop. The values live in two JSON columns of the team's row, settings and shopFront, and the
 * updates all go through set, which changes single keys. Structured values arrive as JSON text and
 * are parsed and checked before a handler sees them.
 */
import { eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { outsideTransaction, overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember } from '../../calls/guards'
import type { Database } from '../../database'
import { shopCodePicture } from '../../external/wechat'
import { requireFiles } from '../../domain/files'
import { lockGoods } from '../../domain/goods/stock'
import { team as teams } from '../../tables/teams'

/**
 * The database merges the values into the column, so keys that aren't named keep their value and
 * needn't be read first. The merge is shallow: a list such as carouselObj is replaced as a whole.
 */
const set = (db: Database, teamId: string, column: 'settings' | 'shopFront', values: object) =>
  db
    .update(teams)
    .set({ [column]: sql`${teams[column]} || ${JSON.stringify(values)}::jsonb` })
    .where(eq(teams.teamId, teamId))

export const updateStdFreight = overwrite(
  administrator,
  { stdFreight: fields.decimalFromZero('运费', 2) },
  async ({ db }, { teamId, stdFreight }) => {
    await set(db, teamId, 'settings', { stdFreight })
    return saved()
  },
)

export const updateNotice = overwrite(administrator, { notice: fields.text('公告', 100) }, async ({ db }, body) => {
  await set(db, body.teamId, 'settings', { notice: body.notice })
  return saved()
})

/** A list or an object, which pages send as JSON text. */
const json = <Schema extends v.GenericSchema>(schema: Schema, message: string) =>
  v.pipe(
    v.string(message),
    v.rawTransform(({ dataset, addIssue, NEVER }) => {
      try {
        return JSON.parse(dataset.value) as unknown
      } catch {
        // Reports unreadable text as an ordinary validation error with the field's own message,
        // instead of letting the exception of JSON.parse escape.
        addIssue({ message })
        return NEVER
      }
    }),
    schema,
  )

const slides = v.pipe(
  v.array(v.object({ imgFileId: fields.requiredText('图片'), prodId: fields.id }, '轮播图不正确'), '轮播图不正确'),
  v.maxLength(20, '最多20张轮播图'),
)

export const updateCarousel = overwrite(
  administrator,
  { carousel: json(slides, '轮播图不正确') },
  async ({ db, team }, { teamId, carousel }) => {
    // Checks only new slides: one whose goods were deleted must not keep people from changing the others.
    const isNew = ({ prodId }: { prodId: string }) => !team.shopFront.carouselObj?.some((old) => old.prodId === prodId)
    const newGoods = carousel.filter(isNew).map(({ prodId }) => prodId)
    await lockGoods(db, team, newGoods)
    const fileIds = carousel.map(({ imgFileId }) => imgFileId)
    // Unlike the goods, the pictures of all slides are checked, also those of slides that were
    // there before.
    await requireFiles(db, teamId, fileIds)
    await set(db, teamId, 'shopFront', { carouselObj: carousel })
    return saved(null, '成功')
  },
)

export const updateProdListShow = overwrite(
  administrator,
  {
    prodListShow: json(
      v.object({ column: v.picklist(['1', '2'], '请选择一行一个或两个商品') }, '请选择一行一个或两个商品'),
      '请选择一行一个或两个商品',
    ),
  },
  async ({ db }, { teamId, prodListShow }) => {
    await set(db, teamId, 'shopFront', { prodListShowObj: prodListShow })
    return saved(null, '成功')
  },
)

/** QR code of the members' shop, as a data URL. */
export const getShopCode = outsideTransaction(anyMember, {}, async ({ team }) => {
  const { type, bytes } = await shopCodePicture(team.teamId)
  return `data:${type};base64,${Buffer.from(bytes).toString('base64')}`
})
