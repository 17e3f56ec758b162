import type { LocationQuery } from 'vue-router'
import { getValue, setValue } from './localstore'

const valueIn = (query: string | undefined, name: string) => new URLSearchParams(query).get(name)

/**
 * Remembers who shared the page that somebody opens, or is on the way to, until they sign in. Codes of mini programs
 * name them in `scene`.
 */
export function rememberSharer({ shareUserId, scene, goto }: LocationQuery) {
  const sharer = String(
    shareUserId ?? valueIn(String(scene), 'uId') ?? valueIn(String(goto).split('?')[1], 'shareUserId'),
  )
  if (/^\d{1,18}$/.test(sharer)) setValue('', 'shareUserId', sharer)
}

export const getSharer = () => getValue<string>('', 'shareUserId')
