import { reactive } from 'vue'

/** Content from the server for a form. A field that is `null` gets its blank value. */
export type LoadedRecord<Fields> = { [Name in keyof Fields]: Fields[Name] | null }

/** The current fields of a form, and their content when it was last loaded or saved. */
export type FormContent<Fields extends object> = ReturnType<typeof useFormContent<Fields>>

export function useFormContent<Fields extends object>(blank: Fields, begun: Partial<Fields> = {}) {
  const record = reactive({ ...blank, ...begun }) as Fields
  const inText = () => JSON.stringify(record)
  /** Turns numbers from the server into texts, as inputs hold them: otherwise they would count as changed. */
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
    /** The content that was last loaded, saved or suggested, as JSON. Whatever differs from it is unsaved input. */
    known: inText(),
    isChanged: () => inText() !== content.known,
    /** Makes the form count as unchanged from now on. */
    remember: () => void (content.known = inText()),
    /** Whether the person has changed one of these fields since it was loaded, saved or suggested. */
    isTyped(names: readonly string[]) {
      const [now, known] = [inText(), content.known].map((text) => JSON.parse(text))
      return names.some((name) => JSON.stringify(now[name]) !== JSON.stringify(known[name]))
    },
    /**
     * Fills in values that the person would probably choose, such as a category's id and name. Does nothing if they have
     * changed one of these fields. Suggested values don't count as unsaved input.
     */
    suggest(fields: Partial<Fields>) {
      if (content.isTyped(Object.keys(fields))) return
      const suggested = asTyped(fields)
      Object.assign(record, suggested)
      content.known = JSON.stringify({ ...JSON.parse(content.known), ...suggested })
    },
    fieldsOf: (found: Partial<LoadedRecord<Fields>>) =>
      asTyped(
        Object.fromEntries(
          Object.entries(blank).map(([name, value]) => [name, found[name as keyof Fields] ?? value]),
        ) as Partial<Fields>,
      ) as Fields,
  }
  return content
}
