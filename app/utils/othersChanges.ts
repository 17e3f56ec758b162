import { whileBusy } from '../shell/busy'
import { disputedFieldTexts } from './fieldText'
import type { FormContent, LoadedRecord } from './formContent'
import { joinChanges, type JoinSettings } from './joinChanges'

/** Fields that two people have changed differently. The person chooses whose version to take. */
export interface Dispute {
  /** `names` are fields of the form. If `within` names a field that holds an object, they are fields of that object. */
  rows: { names: string[]; within: string; mine: string; theirs: string }[]
  labels: Readonly<Record<string, string | undefined>>
  choose(whose: 'mine' | 'theirs'): void
}

type EntryOf<Value> = Value extends readonly (infer Entry)[] ? Entry : never

export interface FormMergeSettings<Fields> extends JoinSettings<Fields> {
  /** Names for fields without a label in the form. `DisputeSheet` shows them. */
  labels?: Partial<Record<keyof Fields, string>>
  /** Returns the text by which `DisputeSheet` shows an entry of a list. */
  entryText?: (entry: EntryOf<Fields[keyof Fields]>) => string
}

/**
 * Merges what others have changed since the form was loaded. If both have changed the same field, `DisputeSheet` asks
 * the person whose version to take.
 */
export async function joinOthersChanges<Fields extends object>(
  form: { dispute?: Dispute },
  content: FormContent<Fields>,
  { labels = {}, entryText, ...settings }: FormMergeSettings<Fields>,
  loadAnew: (take: (reply: { obj: Partial<LoadedRecord<Fields>> }) => void) => Promise<void>,
  busyText = '加载中...',
) {
  const before = JSON.parse(content.known) as Fields
  await whileBusy(busyText, () => loadAnew(({ obj }) => (content.known = JSON.stringify(content.fieldsOf(obj)))))
  const [mine, theirs] = [JSON.parse(content.inText()), JSON.parse(content.known)] as [Fields, Fields]
  const { joined, yielding, disputed } = joinChanges({ before, mine, theirs }, settings)
  Object.assign(content.record, joined)
  if (!disputed.length) return
  const whose = await new Promise<'mine' | 'theirs'>((choose) => {
    form.dispute = { rows: disputedFieldTexts(disputed, joined, yielding, entryText), labels, choose }
  })
  form.dispute = undefined
  if (whose === 'theirs') Object.assign(content.record, yielding)
}
