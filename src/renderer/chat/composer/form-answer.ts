import type {
  ElicitationForm,
  ElicitationFormField,
  UserInputValue,
} from '../../../shared/agent-tools/elicitation-form.ts'

/**
 * What stands in the fields of a form: the text that was typed, "true" or "false", or the chosen values. A choice that
 * wasn't made, and an empty field, are absent.
 */
export type FormEntries = Readonly<Record<string, string | readonly string[]>>

export function defaultEntries({ properties }: ElicitationForm): FormEntries {
  return Object.fromEntries(
    Object.entries(properties).flatMap(([name, field]) => {
      if (field.default === undefined) return []
      return [[name, field.type === 'array' ? field.default : String(field.default)]]
    }),
  )
}

/** The answer to a form. Optional fields that were left empty aren't part of it. */
export function formAnswer(
  { properties, required = [] }: ElicitationForm,
  entries: FormEntries,
): Record<string, UserInputValue> {
  return Object.fromEntries(
    Object.entries(properties).flatMap(([name, field]) => {
      const value = fieldValue(field, entries[name], required.includes(name))
      return value === undefined ? [] : [[name, value]]
    }),
  )
}

function fieldValue(
  field: ElicitationFormField,
  entry: FormEntries[string] | undefined,
  isRequired: boolean,
): UserInputValue | undefined {
  if (field.type === 'array') return entry?.length || isRequired ? [...(entry ?? [])] : undefined
  if (typeof entry !== 'string' || entry === '') {
    // An empty text can be an answer; whether it is one, the field's least length decides.
    return field.type === 'string' && !field.enum && isRequired ? '' : undefined
  }
  if (field.type === 'string') return entry
  return field.type === 'boolean' ? entry === 'true' : Number(entry)
}
