import { refuse } from './refusal'

interface Attempts {
  failures: number
  until: number
}

const attemptsBy = new Map<string, Attempts>()
const freeTries = 5

/** After a few failures each further one doubles the wait, from one second up to an hour. */
export function slowDown(who: string) {
  const attempts = attemptsBy.get(who) ?? { failures: 0, until: 0 }
  const wait = Math.ceil((attempts.until - Date.now()) / 1000)
  if (wait > 0) refuse(`尝试次数过多，请${wait}秒后再试`)
  return {
    failed() {
      const failures = attempts.failures + 1
      const seconds = failures < freeTries ? 0 : Math.min(2 ** (failures - freeTries), 3600)
      if (attemptsBy.size > 10_000) attemptsBy.clear()
      attemptsBy.set(who, { failures, until: Date.now() + seconds * 1000 })
    },
    succeeded: () => attemptsBy.delete(who),
  }
}
