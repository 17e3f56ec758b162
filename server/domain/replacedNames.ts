import type { SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import type { Renaming } from '../../rules/definedFields'
import { Question } from '../calls/endpoint'
import type { Database } from '../database'
import { namesHeld, namesIn, renameInTexts } from './keptNames'

/**
 * What the person has answered to the questions of an earlier try, each in its own words. Phones that can't ask send none:
 * then nothing is renamed.
 */
export const nameAnswers = v.optional(
  v.pipe(
    v.array(v.object({ question: v.string('选项不正确'), isRenamed: v.boolean('选项不正确') }), '选项不正确'),
    v.maxLength(200, '选项不正确'),
  ),
)
export type Answers = v.InferOutput<typeof nameAnswers>

/** Names that others stand in place of now: new names of the same, or other things. Only the person can know. */
export interface ReplacedNames {
  /** What has these names, such as a field. */
  title: string
  renamings: readonly Renaming[]
}

const questionOf = ({ title, renamings }: ReplacedNames) =>
  [`“${title}”中，用过的名称有改动：`, ...renamings.map((names) => names.join(' → '))].join('\n')

/** Those lists of which the person says that the same has a new name; or asks, where they have yet to say so. */
export function askWhichRenamed<List extends ReplacedNames>(lists: readonly List[], answers: Answers) {
  const asked = lists.filter(({ renamings }) => renamings.length)
  const answerTo = (list: List) => answers?.find(({ question }) => question === questionOf(list))
  const open = asked.filter((list) => !answerTo(list))
  if (answers && open.length) return new Question({ questions: open.map(questionOf) }, '请确认是改名，还是换成新选项')
  return asked.filter((list) => answerTo(list)?.isRenamed)
}

/** The same for names that these records hold, which then hold the new ones. Gives the question, if there is any. */
export async function followNewNames(
  db: Database,
  isWanted: SQL,
  lists: readonly (ReplacedNames & { column: PgColumn; fieldId?: string })[],
  answers: Answers,
) {
  const held = []
  for (const list of answers ? lists : []) {
    const { column, fieldId, renamings } = list
    const names = await namesHeld(db, column.table, namesIn(column, fieldId), isWanted, renamings)
    held.push({ ...list, renamings: renamings.filter(([name]) => names.has(name)) })
  }
  const renamed = askWhichRenamed(held, answers)
  if (renamed instanceof Question) return renamed
  for (const { column, renamings, fieldId } of renamed) {
    await renameInTexts(db, column, isWanted, renamings, fieldId)
  }
}
