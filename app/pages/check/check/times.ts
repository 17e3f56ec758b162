import { formatDate, today } from '@/rules/dates'

/** Time of an inspection, with the year unless it is the current one. */
export const inspectionTime = (checkDate: string) =>
  formatDate(checkDate, checkDate.slice(0, 4) === today().slice(0, 4) ? 'MM-DD HH:mm' : 'YYYY-MM-DD HH:mm')
