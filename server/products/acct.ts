import { today } from '../../rules/dates'
import { addSampleBooks } from '../demo/books'
import { periodOf, startBooks } from '../subjects/books'
import { addFirstAccounts } from '../subjects/chartOfAccounts'
import type { ProductWork } from './types'

export default {
  async addFirstRecords(db, teamId) {
    await addFirstAccounts(db, teamId)
    await startBooks(db, teamId, periodOf(today()))
  },
  addSampleRecords: addSampleBooks,
} satisfies ProductWork
