import type { PageRequest } from '@/app/utils/paging'
import type { ReplyOf } from '@/app/utils/request'

export type Flower = ReplyOf<'/star/star/getTrackListByTeam'>['rows'][number]

/** Adapts lists of flowers to `usePagedList`: their endpoints use `pageIndex` and `rows`, not `page` and `list`. */
export async function loadListPage<Reply extends { rows: readonly unknown[] }>(
  { page, rows }: PageRequest,
  load: (paging: { pageIndex: number; pageRows: number }) => Promise<Reply>,
) {
  const reply = await load({ pageIndex: page, pageRows: rows })
  return { obj: { ...reply, list: reply.rows as Reply['rows'] } }
}

/** Name and picture of the sender. An anonymous sender stays hidden, though the server names them to administrators. */
export const senderOf = ({ ifRealName, senderName, senderAvatarUrl }: Flower) =>
  ifRealName === 'Y' ? { name: senderName, avatarUrl: senderAvatarUrl } : { name: '匿名' }
