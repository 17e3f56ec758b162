import type { ObjectEntries } from 'valibot'
import { Refusal } from './refusal'

/** Longest text and list that a field accepts, unless it sets a higher limit itself. */
const most = { string: 20_000, array: 1000 }

/** Refuses texts and lists that are far too long before anything else is done with them. */
export function refuseOversized(fields: ObjectEntries, sent: unknown) {
  for (const [name, field] of Object.entries(fields)) {
    const limit = exceededLimit(field, (sent as Record<string, unknown>)?.[name])
    if (limit) throw new Refusal('error', `内容太长，${limit}`, { field: name, at: name })
  }
}

/** Says which limit the value exceeds, also inside lists and objects; undefined if none. */
function exceededLimit(field: any, value: unknown, ownLimit = 0): string | undefined {
  if (value === undefined || value === null) return
  if (field.pipe) return exceededLimit(field.pipe[0], value, Math.max(ownLimit, ...field.pipe.map(limitOf)))
  if (field.wrapped) return exceededLimit(field.wrapped, value, ownLimit)
  if (field.type === 'union') {
    const isMeant = ({ type }: { type: string }) => (type === 'array') === Array.isArray(value)
    return first(field.options.filter(isMeant), (option) => exceededLimit(option, value, ownLimit))
  }
  if (field.type === 'string' && typeof value === 'string') {
    const limit = Math.max(most.string, ownLimit)
    return value.length > limit ? `最多${limit}个字` : undefined
  }
  if (field.type === 'array' && Array.isArray(value)) {
    const limit = Math.max(most.array, ownLimit)
    return value.length > limit ? `最多${limit}条` : first(value, (item) => exceededLimit(field.item, item))
  }
  if (field.type === 'object') {
    return first(Object.entries(field.entries), ([name, entry]) => exceededLimit(entry, (value as any)[name]))
  }
}

const limitOf = ({ type, requirement }: { type: string; requirement?: number }) =>
  type === 'max_length' ? requirement! : 0

function first<Item>(items: readonly Item[], look: (item: Item) => string | undefined) {
  for (const item of items) {
    const found = look(item)
    if (found) return found
  }
}
