import dayjs from 'dayjs'

/** Versions of the phone app are dates: today's, or the day after `last` if that is later. */
export function nextVersion(last) {
  const today = dayjs().format('YYYYMMDD')
  return last < today ? today : dayjs(last).add(1, 'day').format('YYYYMMDD')
}
