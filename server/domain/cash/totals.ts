/*
 * Offers SQL totals of incoming and outgoing cash as text; without matching records they are
 * "0.00".
 */
import { sql } from 'drizzle-orm'
import type { Money } from '../../../rules/money'
import { cashRecord } from '../../tables/cash'

const total = (inOut: 'in' | 'out') =>
  sql<Money>`coalesce(sum(${cashRecord.amount}) filter (where ${cashRecord.isInOut} = ${inOut}), 0.00)::text`

export const income = total('in')
export const expend = total('out')
