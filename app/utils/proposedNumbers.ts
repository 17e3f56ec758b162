import type { FormContent } from './formContent'

interface Proposal<Value> {
  value: Value
  next?: () => Promise<{ obj: Value }>
}

/**
 * Proposes free numbers for a form, such as a new customer's, and another one if somebody else takes the first. `former`
 * has the proposals from before the app was loaded anew.
 */
export function useProposedNumbers<Fields extends object>(
  { record, suggest }: FormContent<Fields>,
  former: Partial<Fields> = {},
) {
  const proposed = new Map<keyof Fields, Proposal<any>>(
    Object.entries(former).map(([name, value]) => [name as keyof Fields, { value }]),
  )
  return {
    proposals: () => Object.fromEntries([...proposed].map(([name, { value }]) => [name, value])) as Partial<Fields>,
    /** Fills in the free number that `next` returns, unless the person has typed one. */
    async propose<Name extends keyof Fields>(name: Name, next: () => Promise<{ obj: Fields[Name] }>) {
      const { obj: value } = await next()
      const isTyped = record[name] && record[name] !== proposed.get(name)?.value
      proposed.set(name, { value, next })
      if (!isTyped) suggest({ [name]: value } as unknown as Partial<Fields>)
    },
    /** Replaces a proposed number that somebody else has taken. Returns whether there is a new one. */
    async proposeAnew(name: string) {
      const proposal = proposed.get(name as keyof Fields)
      if (!proposal?.next || record[name as keyof Fields] !== proposal.value) return false
      const { obj: value } = await proposal.next()
      if (value === proposal.value) return false
      record[name as keyof Fields] = proposal.value = value
      return true
    },
  }
}
