import { and, eq, ne, sql, type SQL } from 'drizzle-orm'
import type { ApprovalRule } from '../../../rules/appr'
import { currentOptionName, type DefinedField, type RenamedOptions, type Renaming } from '../../../rules/definedFields'
import { Question } from '../../calls/endpoint'
import type { Database } from '../../database'
import { apprApply } from '../../tables/appr'
import { flow } from '../../tables/flow'
import { replacedOptions } from '../definedFields'
import { oldNamesInUse, namesInColumn } from '../copiedNames'
import { renamedListsOrQuestion, type NameAnswers } from '../replacedNames'
import { optionsRenamedSince, type ApprovalForm } from './approvals'

type Condition = Pick<ApprovalRule, 'fieldId' | 'val'>
interface Design {
  mainList: readonly DefinedField[]
  itemList: readonly DefinedField[]
  ruleList: readonly Condition[]
}

/**
 * Finds the options that an edit of the form renames, and whose old names are still in its rules or in unfinished
 * applications. Returns a question instead if the person hasn't said yet whether such an option was renamed or replaced
 * by another one.
 */
export async function findRenamedOptions(
  db: Database,
  form: ApprovalForm,
  { mainList, itemList, ruleList }: Design,
  answers: NameAnswers,
) {
  if (!answers) return []
  const inItems = (fieldId: string) =>
    sql`array(select item ->> ${fieldId}::text from jsonb_array_elements(${apprApply.items}) as item)`
  const lists = [
    ...replacedOptions(form.mainList, mainList).map((list) => ({
      ...list,
      names: namesInColumn(apprApply.main, list.fieldId),
    })),
    ...replacedOptions(form.itemList, itemList).map((list) => ({ ...list, names: inItems(list.fieldId) })),
  ]
  const renamedBefore = await optionsRenamedSince(db, form)
  const held = []
  for (const { names, ...list } of lists) {
    const options = new Set([
      ...(await heldByApplications(db, form, names, list.renamings)),
      ...heldByRules(ruleList, list.fieldId),
      // Includes options that were renamed before: if "甜" became "甜口", applications that still contain "甜" must also
      // follow when "甜口" gets another name.
      ...newNamesIn(renamedBefore, list.fieldId),
    ])
    held.push({ ...list, renamings: list.renamings.filter(([name]) => options.has(name)) })
  }
  const renamed = renamedListsOrQuestion(held, answers)
  if (renamed instanceof Question) return renamed
  return renamed.map(({ fieldId, renamings }) => ({ fieldId, renamings }))
}

function heldByApplications(db: Database, { formId }: ApprovalForm, names: SQL, renamings: readonly Renaming[]) {
  const isOpen = sql`exists (select from ${flow}
    where ${eq(flow.docId, apprApply.applyId)} and ${and(ne(flow.applyStatus, '已通过'), ne(flow.applyStatus, '已否决'))})`
  return oldNamesInUse(db, apprApply, names, and(eq(apprApply.formId, formId), isOpen)!, renamings)
}

const heldByRules = (rules: readonly Condition[], ofField: string) =>
  rules.filter(({ fieldId }) => fieldId === ofField).flatMap(({ val }) => val.split(','))

const newNamesIn = (renamed: readonly RenamedOptions[], ofField: string) =>
  renamed.filter(({ fieldId }) => fieldId === ofField).flatMap(({ renamings }) => renamings.map(([, name]) => name))

export const renameInRule = <Rule extends Condition>(rule: Rule, renamed: readonly RenamedOptions[]): Rule => ({
  ...rule,
  val: rule.val
    .split(',')
    .map((option) => currentOptionName(option, rule.fieldId, renamed))
    .join(),
})
