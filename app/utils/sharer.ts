import type { LocationQuery } from 'vue-router'
import { getValue, setValue } from './localstore'

const valueIn = (query: string | undefined, name: string) => new URLSearchParams(query).get(name)

/**
 * Remembers who has shared the page being opened, until the visitor signs in. Codes of mini programs name the person in
 * `scene`, the sign-in page in `goto`.
 */
export function rememberSharer({ shareUserId, scene, goto }: LocationQuery) {
  const sharer = String(
    shareUserId ?? valueIn(String(scene), 'uId') ?? valueIn(String(goto).split('?')[1], 'shareUserId'),
  )
  if (/^\d{1,18}$/.test(sharer)) setValue('', 'shareUserId', sharer)
}

export const getSharer = () => getValue<string>('', 'shareUserId')
