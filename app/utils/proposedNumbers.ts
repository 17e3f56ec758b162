import type { FormContent } from './formContent'

interface Proposal<Value> {
  value: Value
  next: () => Promise<{ obj: Value }>
}

/** Numbers that nobody has yet, such as a new customer's: a form begins with one, and gets another when it is taken. */
export function useProposedNumbers<Fields extends object>({ record, suggest }: FormContent<Fields>) {
  const proposed = new Map<keyof Fields, Proposal<any>>()
  return {
    /**
     * Fills in a number that is free, and the next one when somebody takes it before this form is saved. A form that is
     * loaded again gets a new proposal for the former one, but keeps what the person has typed.
     */
    async propose<Name extends keyof Fields>(name: Name, next: Proposal<Fields[Name]>['next']) {
      const { obj: value } = await next()
      const isTyped = record[name] && record[name] !== proposed.get(name)?.value
      proposed.set(name, { value, next })
      if (!isTyped) suggest({ [name]: value } as unknown as Partial<Fields>)
    },
    /** Whether the field had a proposed number that was free no more, and has got another. */
    async proposeAnew(name: string) {
      const proposal = proposed.get(name as keyof Fields)
      if (!proposal || record[name as keyof Fields] !== proposal.value) return false
      const { obj: value } = await proposal.next()
      if (value === proposal.value) return false
      record[name as keyof Fields] = proposal.value = value
      return true
    },
  }
}
