import type { LocationQuery } from 'vue-router'
import { getValue, setValue } from './localstore'

/** Remembers who shared the page that somebody opens, or is on the way to, until they sign in. */
export function rememberSharer({ shareUserId, goto }: LocationQuery) {
  const sharer = String(shareUserId ?? new URLSearchParams(String(goto).split('?')[1]).get('shareUserId'))
  if (/^\d{1,18}$/.test(sharer)) setValue('', 'shareUserId', sharer)
}

export const getSharer = () => getValue<string>('', 'shareUserId')
