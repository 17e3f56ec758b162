/*
 * Gives a new team its first accounts, then sets its start period to the one in which today falls.
 */
import { today } from '../../rules/dates'
import { periodOf, setStartPeriod } from '../domain/acct/books'
import { addFirstAccounts } from '../domain/acct/chartOfAccounts'
import type { ProductWork } from './types'

export default {
  async addFirstRecords(db, teamId) {
    await addFirstAccounts(db, teamId)
    await setStartPeriod(db, teamId, periodOf(today()))
  },
} satisfies ProductWork
