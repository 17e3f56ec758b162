import { formatDate, today } from '@/rules/dates'

/** The year only where it isn't this one. */
export const checkTime = (checkDate: string) =>
  formatDate(checkDate, checkDate.slice(0, 4) === today().slice(0, 4) ? 'MM-DD HH:mm' : 'YYYY-MM-DD HH:mm')
