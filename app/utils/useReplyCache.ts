import { today } from '@/rules/dates'
import { useFrame } from '../shell/page'
import { currentDay } from './currentDay'
import { getValue, setValue } from './localstore'

export interface CacheSettings {
  /** The name under which the device remembers the reply, to show it at once the next time. */
  cachedAs?: string
  /** Like `cachedAs`, for replies that the page shows as today's or this month's: they are forgotten at midnight. */
  cachedToday?: string
}

/** End of the names under which replies are stored with their day. Older versions of the app use the plain names. */
const suffix = '.today'
// A former version of the app stored replies with their day under the plain names. Versions before it can't read them:
// after going back, pages would show `{ "day": … }`.
for (const [key, stored] of Object.entries(localStorage)) {
  if (!key.endsWith(suffix) && /^{"day":"[^"]+","reply":/.test(stored)) localStorage.removeItem(key)
}

/** Returns functions that read and store what the device remembers of a reply. */
export function useReplyCache<Reply>({ cachedAs, cachedToday }: CacheSettings) {
  const teamId = useFrame().page.query.teamId || 'ALL'
  const nameOfToday = cachedToday + suffix
  return {
    readCache(): Reply | undefined {
      if (cachedAs) return getValue(teamId, cachedAs)
      const stored = cachedToday ? getValue<{ day: string; reply: Reply }>(teamId, nameOfToday) : undefined
      return stored?.day === today() ? stored.reply : undefined
    },
    writeCache(reply: Reply) {
      if (cachedAs) setValue(teamId, cachedAs, reply)
      // Right after midnight, a page that stayed open still loads the former day or month.
      if (cachedToday) setValue(teamId, nameOfToday, { day: currentDay.value, reply })
    },
  }
}
