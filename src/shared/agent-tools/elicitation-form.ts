import { z } from 'zod'

/** The small forms by which an agent, or a tool server that it uses, asks the user during a run. */

const MAX_FORM_LENGTH = 65_536
const MAX_FIELDS = 32
const MAX_TEXT = 4096
const MAX_CHOICES = 100
/** As property names these would reach an object's prototype. */
const UNSAFE_NAMES = ['__proto__', 'constructor', 'prototype']

const text = z.string().max(MAX_TEXT)
const choices = z.array(text).min(1).max(MAX_CHOICES)
const textLength = z.int().min(0).max(MAX_TEXT)
const choiceCount = z.int().min(0).max(MAX_CHOICES)
const label = { title: text.optional(), description: text.optional() }

const FormFieldSchema = z.discriminatedUnion('type', [
  z.object({
    ...label,
    type: z.literal('string'),
    enum: choices.optional(),
    enumNames: choices.optional(),
    minLength: textLength.optional(),
    maxLength: textLength.optional(),
    default: text.optional(),
  }),
  z.object({
    ...label,
    type: z.enum(['number', 'integer']),
    minimum: z.number().optional(),
    maximum: z.number().optional(),
    default: z.number().optional(),
  }),
  z.object({ ...label, type: z.literal('boolean'), default: z.boolean().optional() }),
  z.object({
    ...label,
    type: z.literal('array'),
    items: z.object({ type: z.literal('string'), enum: choices }),
    minItems: choiceCount.optional(),
    maxItems: choiceCount.optional(),
    default: z.array(text).max(MAX_CHOICES).optional(),
  }),
])
export type ElicitationFormField = z.infer<typeof FormFieldSchema>

const fieldName = z
  .string()
  .min(1)
  .max(128)
  .refine(name => !UNSAFE_NAMES.includes(name))

const ElicitationFormSchema = z
  .object({
    type: z.literal('object'),
    ...label,
    properties: z.record(fieldName, FormFieldSchema),
    required: z.array(z.string()).max(MAX_FIELDS).optional(),
    additionalProperties: z.literal(false).optional(),
  })
  .refine(form => Object.keys(form.properties).length <= MAX_FIELDS)
  .refine(form => (form.required ?? []).every(name => Object.hasOwn(form.properties, name)))
export type ElicitationForm = z.infer<typeof ElicitationFormSchema>

export type ElicitationFormCheck = { form: ElicitationForm } | { reason: string }

/** Reads the form that an agent sent. Fields of other kinds are refused, because the user could not answer them. */
export function parseElicitationForm(value: unknown): ElicitationFormCheck {
  const invalid = { reason: 'The form is invalid or exceeds the supported size.' }
  let length: number | undefined
  try {
    length = JSON.stringify(value)?.length
  } catch {
    return invalid
  }
  if (length === undefined || length > MAX_FORM_LENGTH) return invalid
  const parsed = ElicitationFormSchema.safeParse(value)
  if (parsed.success) return { form: parsed.data }
  const inFields = parsed.error.issues.every(issue => issue.path[0] === 'properties' && issue.path.length > 1)
  return inFields ? { reason: 'Unsupported form fields.' } : invalid
}

const AnswerValueSchema = z.union([text, z.number(), z.boolean(), z.array(text).max(MAX_CHOICES)])
export type UserInputValue = z.infer<typeof AnswerValueSchema>

export const UserInputAnswerSchema = z.discriminatedUnion('action', [
  z.strictObject({
    action: z.literal('accept'),
    content: z
      .record(z.string().max(128), AnswerValueSchema)
      .refine(content => Object.keys(content).length <= MAX_FIELDS, 'An answer has at most 32 fields.'),
  }),
  z.strictObject({ action: z.literal('decline') }),
  z.strictObject({ action: z.literal('cancel') }),
])
export type UserInputAnswer = z.infer<typeof UserInputAnswerSchema>

/** Why the answer doesn't fit the form, as the user reads it, or undefined when it fits. */
export function formAnswerIssue(
  form: ElicitationForm,
  content: Record<string, UserInputValue>,
): string | undefined {
  if ((form.required ?? []).some(name => !Object.hasOwn(content, name)))
    return 'Complete all required fields.'
  for (const [name, value] of Object.entries(content)) {
    const field = Object.hasOwn(form.properties, name) ? form.properties[name] : undefined
    if (!field || !matchesFormField(field, value)) return `Check field: ${field?.title ?? name}`
  }
  return undefined
}

export function matchesFormField(field: ElicitationFormField, value: unknown): boolean {
  switch (field.type) {
    case 'string':
      return (
        typeof value === 'string' &&
        value.length >= (field.minLength ?? 0) &&
        value.length <= (field.maxLength ?? MAX_TEXT) &&
        (!field.enum || field.enum.includes(value))
      )
    case 'number':
    case 'integer':
      return (
        typeof value === 'number' &&
        Number.isFinite(value) &&
        (field.type === 'number' || Number.isInteger(value)) &&
        value >= (field.minimum ?? Number.NEGATIVE_INFINITY) &&
        value <= (field.maximum ?? Number.POSITIVE_INFINITY)
      )
    case 'boolean':
      return typeof value === 'boolean'
    case 'array':
      return (
        Array.isArray(value) &&
        new Set(value).size === value.length &&
        value.length >= (field.minItems ?? 0) &&
        value.length <= (field.maxItems ?? MAX_CHOICES) &&
        value.every(item => field.items.enum.includes(item))
      )
  }
}
