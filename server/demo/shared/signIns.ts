/*
 * Inserts three fixed visits into `outsign` for one team, dated back from the day of the run by
 * `dateAgo`. Each `who` is a key that `people` turns into the signer's id.
 */
import type { Database } from '../../database'
import { outsign } from '../../tables/outsign'
import { dateAgo } from './dates'
import type { SampleUserIds } from './people'

/**
 * `at` is longitude, then latitude: the insert takes them by position as `gpsJD` and `gpsWD`, so
 * swapping them would misplace the visit.
 */
const visits = [
  {
    who: 'sun',
    daysAgo: 6,
    time: '10:12:00',
    location: '云栖咖啡(北山街28号)',
    at: ['120.1482', '30.2591'],
    detail: '送新品试吃',
  },
  {
    who: 'ayi',
    daysAgo: 1,
    time: '14:40:00',
    location: '远山设计事务所(湖墅南路188号)',
    at: ['120.1571', '30.2868'],
    detail: '谈月结',
  },
  {
    who: 'sun',
    daysAgo: 1,
    time: '08:50:00',
    location: '云栖咖啡(北山街28号)',
    at: ['120.1482', '30.2591'],
    detail: '',
  },
] as const

/** Adds visits that members have recorded away from the office. */
export const addSampleVisits = (db: Database, teamId: string, people: SampleUserIds) =>
  db.insert(outsign).values(
    visits.map(({ who, daysAgo, time, location, at: [gpsJD, gpsWD], detail }) => ({
      ...{ teamId, location, gpsJD, gpsWD, detail },
      signerId: people[who],
      signDatetime: `${dateAgo(daysAgo)} ${time}`,
    })),
  )
