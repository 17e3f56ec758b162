import type { SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import type { Renaming } from '../../rules/definedFields'
import { Question } from '../calls/endpoint'
import type { Database } from '../database'
import { oldNamesInUse, namesInColumn, renameInJoinedNames } from './copiedNames'

/**
 * Answers of the person who has changed names in lists, such as a field's options: were they renamed, or replaced by
 * different ones? Older apps can't ask this and send no answers: then records keep the old names.
 */
export const nameAnswers = v.optional(
  v.pipe(
    v.array(v.object({ question: v.string('选项不正确'), isRenamed: v.boolean('选项不正确') }), '选项不正确'),
    v.maxLength(200, '选项不正确'),
  ),
)
export type NameAnswers = v.InferOutput<typeof nameAnswers>

/**
 * Changed names in a list, such as a field's options. Only the person who edited the list knows whether a new name
 * means the same as the old one.
 */
interface ReplacedNames {
  /** Title of the list in the question to the person: a field's name, for example. */
  title: string
  renamings: readonly Renaming[]
}

const questionOf = ({ title, renamings }: ReplacedNames) =>
  [`“${title}”中，用过的名称有改动：`, ...renamings.map((names) => names.join(' → '))].join('\n')

/**
 * Returns the lists whose names were renamed, according to the person's `answers`. If answers about some lists are
 * missing, returns a question about these lists instead.
 */
export function renamedListsOrQuestion<List extends ReplacedNames>(lists: readonly List[], answers: NameAnswers) {
  const asked = lists.filter(({ renamings }) => renamings.length)
  const answerTo = (list: List) => answers?.find(({ question }) => question === questionOf(list))
  const open = asked.filter((list) => !answerTo(list))
  if (answers && open.length) return new Question({ questions: open.map(questionOf) }, '请确认是改名，还是换成新选项')
  return asked.filter((list) => answerTo(list)?.isRenamed)
}

/**
 * Puts the new names into the records that match `isWanted`. If the person hasn't said yet whether names were renamed
 * or replaced by different ones, returns that question.
 */
export async function applyRenamings(
  db: Database,
  isWanted: SQL,
  lists: readonly (ReplacedNames & { column: PgColumn; fieldId?: string })[],
  answers: NameAnswers,
) {
  const held = []
  for (const list of answers ? lists : []) {
    const { column, fieldId, renamings } = list
    const names = await oldNamesInUse(db, column.table, namesInColumn(column, fieldId), isWanted, renamings)
    held.push({ ...list, renamings: renamings.filter(([name]) => names.has(name)) })
  }
  const renamed = renamedListsOrQuestion(held, answers)
  if (renamed instanceof Question) return renamed
  for (const { column, renamings, fieldId } of renamed) {
    await renameInJoinedNames(db, column, isWanted, renamings, fieldId)
  }
}
