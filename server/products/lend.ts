/*
 * Gives a new team a list of six units to start with.
 */
import { addFirstEntries } from '../domain/firstEntries'
import type { ProductWork } from './types'

export default {
  addFirstRecords: (db, teamId) =>
    addFirstEntries(db, teamId, [{ list: 'unit', names: ['个', '台', '套', '把', '张', '双'] }]),
} satisfies ProductWork
