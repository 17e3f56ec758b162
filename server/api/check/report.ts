/*
 * Gives the inspections per day of a month, by user or by inspection point; the two calls differ
 * only in the key given to `inspectionsPerDay`.
 */
import * as v from 'valibot'
import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { inspectionsPerDay } from '../../domain/check/inspections'

/**
 * Takes '2024-03', but not '2024-3' or '2024-13'.
 */
const month = { checkDate: v.pipe(v.string('请选择月份'), v.regex(/^[12]\d{3}-(0[1-9]|1[0-2])$/, '月份不正确')) }

export const getUserList = query(anyMember, month, ({ db }, { teamId, checkDate }) =>
  inspectionsPerDay(db, teamId, checkDate, 'userId'),
)
export const getPointList = query(anyMember, month, ({ db }, { teamId, checkDate }) =>
  inspectionsPerDay(db, teamId, checkDate, 'pointId'),
)
