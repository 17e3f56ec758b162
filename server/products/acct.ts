import { today } from '../../rules/dates'
import { periodOf, startBooks } from '../domain/acct/books'
import { addFirstAccounts } from '../domain/acct/chartOfAccounts'
import type { ProductWork } from './types'

export default {
  async addFirstRecords(db, teamId) {
    await addFirstAccounts(db, teamId)
    await startBooks(db, teamId, periodOf(today()))
  },
} satisfies ProductWork
