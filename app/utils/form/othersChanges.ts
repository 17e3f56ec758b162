import { whileBusy } from '../../shell/busy'
import { disputedFieldTexts } from './fieldText'
import type { FormContent, LoadedRecord } from './formContent'
import { mergeChanges, type MergeSettings } from './mergeChanges'

/** Fields that two people have changed differently. The person chooses whose version to take. */
export interface Dispute {
  /** `names` are fields of the form. If `within` names a field that holds an object, they are fields of that object. */
  rows: { names: string[]; within: string; mine: string; theirs: string }[]
  labels: Readonly<Record<string, string | undefined>>
  choose(whose: 'mine' | 'theirs'): void
  /** The form before the merge. It is stored until the person has chosen, so that saving asks again after a reload. */
  unmerged: { record: object; known: string; asOf?: string }
}

type EntryOf<Value> = Value extends readonly (infer Entry)[] ? Entry : never

export interface FormMergeSettings<Fields> extends MergeSettings<Fields> {
  /** Names for fields without a label in the form. `DisputeSheet` shows them. */
  labels?: Partial<Record<keyof Fields, string>>
  /** Returns the text by which `DisputeSheet` shows an entry of a list. */
  entryText?: (entry: EntryOf<Fields[keyof Fields]>) => string
}

/**
 * Merges what others have changed since the form was loaded. If both have changed the same field, `DisputeSheet` asks
 * the person whose version to take.
 */
export async function mergeOthersChanges<Fields extends object>(
  form: { dispute?: Dispute; asOf?: string },
  content: FormContent<Fields>,
  { labels = {}, entryText, ...settings }: FormMergeSettings<Fields>,
  loadAnew: (take: (reply: { obj: Partial<LoadedRecord<Fields>> }) => void) => Promise<void>,
  busyText = '加载中...',
) {
  const { known } = content
  const { asOf } = form
  await whileBusy(busyText, () => loadAnew(({ obj }) => (content.known = JSON.stringify(content.fieldsOf(obj)))))
  const versions = [known, content.inText(), content.known].map((text) => JSON.parse(text))
  const [before, mine, theirs] = versions as [Fields, Fields, Fields]
  const { merged, withTheirs, disputed } = mergeChanges({ before, mine, theirs }, settings)
  Object.assign(content.record, merged)
  if (!disputed.length) return
  const unmerged = { record: mine, known, asOf }
  const whose = await new Promise<'mine' | 'theirs'>((choose) => {
    form.dispute = { rows: disputedFieldTexts(disputed, merged, withTheirs, entryText), labels, choose, unmerged }
  })
  form.dispute = undefined
  if (whose === 'theirs') Object.assign(content.record, withTheirs)
}
