import { refuse } from './refusal'

/** What each person may use up in a day, kept in mind until then or the next start. */
export function dailyAllowance(most: number, refusal: string) {
  const usedBy = new Map<string, number>()
  let day = ''
  return (userId: string, amount = 1) => {
    const today = new Date().toDateString()
    if (day !== today) usedBy.clear()
    day = today
    const used = (usedBy.get(userId) ?? 0) + amount
    if (used > most) refuse(refusal)
    usedBy.set(userId, used)
  }
}
