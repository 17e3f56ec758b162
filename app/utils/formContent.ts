import { reactive } from 'vue'

/** A record as the server tells it, which leaves out what was never filled in. */
export type Found<Fields> = { [Name in keyof Fields]?: Fields[Name] | null }

/** What a form holds, beside what the server has of it as far as the page knows. */
export type FormContent<Fields extends object> = ReturnType<typeof useContent<Fields>>

export function useContent<Fields extends object>(blank: Fields, begun: Partial<Fields> = {}) {
  const record = reactive({ ...blank, ...begun }) as Fields
  const inText = () => JSON.stringify(record)
  /** Inputs hold texts: a number that comes back as one hasn't been touched. */
  const asTyped = (fields: Partial<Fields>) =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => [
        name,
        typeof value === 'number' && blank[name as keyof Fields] === '' ? String(value) : value,
      ]),
    ) as Partial<Fields>

  const content = {
    record,
    inText,
    /** What the server has, in the words of `inText`. */
    known: inText(),
    isChanged: () => inText() !== content.known,
    /** From now on the form counts as untouched. */
    remember: () => void (content.known = inText()),
    /** Fills in what the person would probably choose; alone it needn't be saved. */
    suggest(fields: Partial<Fields>) {
      const isUntouched = !content.isChanged()
      Object.assign(record, asTyped(fields))
      if (isUntouched) content.remember()
    },
    fieldsOf: (found: Found<Fields>) =>
      asTyped(
        Object.fromEntries(
          Object.entries(blank).map(([name, value]) => [name, found[name as keyof Fields] ?? value]),
        ) as Partial<Fields>,
      ) as Fields,
  }
  return content
}
