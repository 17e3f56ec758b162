/** A field that a team has defined itself, for its forms or records. What they hold for it is text. */
export interface DefinedField {
  fieldId: string
  fieldName: string
  fieldType: string
  /** What can be chosen, joined by commas. */
  fieldData?: string | null
  /** "Y": it must be filled in. */
  ifRequire?: string | null
}

export const optionsOf = ({ fieldData }: DefinedField) => fieldData?.split(',') ?? []
