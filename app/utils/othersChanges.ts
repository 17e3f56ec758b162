import { whileBusy } from '../shell/busy'
import { disputedRows } from './fieldText'
import type { FormContent, Found } from './formContent'
import { joinChanges, type JoinSettings } from './joinChanges'

/** What two people have made of the same fields, some of which belong together. */
export interface Dispute {
  /** Each with the names of its fields, and the field that they are in. */
  rows: { names: string[]; within: string; mine: string; theirs: string }[]
  labels: Readonly<Record<string, string | undefined>>
  choose(whose: 'mine' | 'theirs'): void
}

type EntryOf<Value> = Value extends readonly (infer Entry)[] ? Entry : never

export interface MergeSettings<Fields> extends JoinSettings<Fields> {
  /** What fields are called that have no label of their own in the form, for whoever has to choose between two texts. */
  labels?: Partial<Record<keyof Fields, string>>
  /** An entry of the form's list in words, for the same choice. */
  entryText?: (entry: EntryOf<Fields[keyof Fields]>) => string
}

/**
 * Takes over what others have changed since the form was loaded, and has the person choose where they have changed it too:
 * `DisputeSheet` shows the form's `dispute`.
 */
export async function joinOthersChanges<Fields extends object>(
  form: { dispute?: Dispute },
  content: FormContent<Fields>,
  { labels = {}, entryText, ...settings }: MergeSettings<Fields>,
  loadAnew: (take: (reply: { obj: Found<Fields> }) => void) => Promise<void>,
  busyText = '加载中...',
) {
  const before = JSON.parse(content.known) as Fields
  await whileBusy(busyText, () => loadAnew(({ obj }) => (content.known = JSON.stringify(content.fieldsOf(obj)))))
  const [mine, theirs] = [JSON.parse(content.inText()), JSON.parse(content.known)] as [Fields, Fields]
  const { joined, yielding, disputed } = joinChanges({ before, mine, theirs }, settings)
  Object.assign(content.record, joined)
  if (!disputed.length) return
  const whose = await new Promise<'mine' | 'theirs'>((choose) => {
    form.dispute = { rows: disputedRows(disputed, joined, yielding, entryText), labels, choose }
  })
  form.dispute = undefined
  if (whose === 'theirs') Object.assign(content.record, yielding)
}
