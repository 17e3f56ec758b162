import type { LocationQuery } from 'vue-router'
import { getValue, setValue } from './localstore'

const valueIn = (query: string | undefined, name: string) => new URLSearchParams(query).get(name)

/**
 * Remembers who has shared the page that is being opened: if the visitor then creates an account, the server stores who
 * has invited them. The query has the sharer's id in `shareUserId`, in `scene` after scanning a mini program's code, or
 * in `goto` on the sign-in page.
 */
export function rememberSharer({ shareUserId, scene, goto }: LocationQuery) {
  const sharer = String(
    shareUserId ?? valueIn(String(scene), 'uId') ?? valueIn(String(goto).split('?')[1], 'shareUserId'),
  )
  if (/^\d{1,18}$/.test(sharer)) setValue('', 'shareUserId', sharer)
}

export const getSharerId = () => getValue<string>('', 'shareUserId')
