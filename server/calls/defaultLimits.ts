import type { Fields } from './endpoint'
import { Refusal } from './refusal'

/** The most that a field takes where it has no limit of its own, which may allow more. */
const most = { string: 20_000, array: 1000 }

/** Ends the call before anything is done with a text or list that is senselessly long. */
export function refuseOversized(fields: Fields, sent: unknown) {
  for (const [name, field] of Object.entries(fields)) {
    const limit = limitPassed(field, (sent as Record<string, unknown>)?.[name])
    if (limit) throw new Refusal('error', `内容太长，${limit}`, { field: name, at: name })
  }
}

/** Goes along what the field is made of, and says which limit the value has passed. */
function limitPassed(field: any, value: unknown, ownLimit = 0): string | undefined {
  if (value === undefined || value === null) return
  if (field.pipe) return limitPassed(field.pipe[0], value, Math.max(ownLimit, ...field.pipe.map(limitOf)))
  if (field.wrapped) return limitPassed(field.wrapped, value, ownLimit)
  if (field.type === 'union') {
    const isMeant = ({ type }: { type: string }) => (type === 'array') === Array.isArray(value)
    return first(field.options.filter(isMeant), (option) => limitPassed(option, value, ownLimit))
  }
  if (field.type === 'string' && typeof value === 'string') {
    const limit = Math.max(most.string, ownLimit)
    return value.length > limit ? `最多${limit}个字` : undefined
  }
  if (field.type === 'array' && Array.isArray(value)) {
    const limit = Math.max(most.array, ownLimit)
    return value.length > limit ? `最多${limit}条` : first(value, (item) => limitPassed(field.item, item))
  }
  if (field.type === 'object') {
    return first(Object.entries(field.entries), ([name, entry]) => limitPassed(entry, (value as any)[name]))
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
