import type { FormContent } from './formContent'

/** Proposes free numbers for a form, such as a new customer's, and another one if somebody else takes the first. */
export function useProposedNumbers<Fields extends object>({ record, suggest, isTyped }: FormContent<Fields>) {
  type Name = keyof Fields & string
  const sources = new Map<Name, () => Promise<{ obj: any }>>()

  /** Fills in the free number that `next` returns, unless the person has typed one. */
  async function propose<N extends Name>(name: N, next: () => Promise<{ obj: Fields[N] }>) {
    sources.set(name, next)
    const { obj } = await next()
    suggest({ [name]: obj } as unknown as Partial<Fields>)
  }
  return {
    propose,
    /** Replaces a proposed number that somebody else has taken. Returns whether there is a new one. */
    async proposeAnew(name: string) {
      const [taken, next] = [record[name as Name], sources.get(name as Name)]
      if (!next || isTyped([name])) return false
      await propose(name as Name, next)
      return record[name as Name] !== taken
    },
  }
}
