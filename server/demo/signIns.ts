/*
 * Gives a team three sample visits as rows of `outsign`. The list holds keys of people and days
 * before the run, which the insert replaces with user ids and full date-times.
 */
import type { Database } from '../database'
import { outsign } from '../tables/outsign'
import { dateAgo } from './goods'
import type { SamplePeople } from './people'

/**
 * `as const` keeps each `who` a literal key for `people[who]` and each `at` a pair, longitude
 * first, for the destructuring in the insert.
 */
const visits = [
  {
    who: 'sun',
    daysAgo: 6,
    time: '10:12:00',
    location: '湖滨咖啡馆(湖滨路28号)',
    at: ['120.1605', '30.2561'],
    detail: '送新品试吃',
  },
  {
    who: 'zhou',
    daysAgo: 1,
    time: '14:40:00',
    location: '城西写字楼(文三路90号)',
    at: ['120.1312', '30.2776'],
    detail: '确认下午茶订单',
  },
  {
    who: 'sun',
    daysAgo: 1,
    time: '08:50:00',
    location: '湖滨咖啡馆(湖滨路28号)',
    at: ['120.1605', '30.2561'],
    detail: '',
  },
] as const

/** Where people were lately, away from the office. */
export const addSampleSignIns = (db: Database, teamId: string, people: SamplePeople) =>
  db.insert(outsign).values(
    visits.map(({ who, daysAgo, time, location, at: [gpsJD, gpsWD], detail }) => ({
      ...{ teamId, location, gpsJD, gpsWD, detail },
      signerId: people[who],
      signDatetime: `${dateAgo(daysAgo)} ${time}`,
    })),
  )
