import { type OutputUnit, type Schema, Validator } from '@cfworker/json-schema'

/** Plain JSON Schema, as it goes out to the agents. */
export type JsonSchema = { readonly [keyword: string]: unknown }

export interface SchemaIssue {
  path: string[]
  message: string
}

const MAX_ISSUES = 8
const MAX_TEXT_LENGTH = 2048

const validators = new WeakMap<JsonSchema, Validator>()

function validatorOf(schema: JsonSchema): Validator {
  let validator = validators.get(schema)
  if (!validator) {
    validator = new Validator(schema as Schema, '2020-12', false)
    validators.set(schema, validator)
  }
  return validator
}

/** What is wrong with the value, none when it fits. Runs in pages too, where code can't be made from text. */
export function schemaIssues(schema: JsonSchema, value: unknown): SchemaIssue[] {
  let errors: OutputUnit[]
  try {
    errors = validatorOf(schema).validate(value).errors
  } catch {
    // Something that JSON has no word for, such as an undefined member.
    return [{ path: [], message: 'The value is not JSON data.' }]
  }
  return (
    withoutOtherAlternatives(namePropertiesNotAllowed(errors))
      // Every level above a fault is reported as well, each right before the level below it.
      .filter((error, index, all) => !all[index + 1]?.keywordLocation.startsWith(`${error.keywordLocation}/`))
      .map(error => ({
        path: error.instanceLocation.split('/').slice(1).map(decodePointer),
        message: error.error,
      }))
  )
}

/** The validator reports such a property as a fault of its parent, followed by one without a place in the schema. */
function namePropertiesNotAllowed(errors: OutputUnit[]): OutputUnit[] {
  return errors.flatMap((error, index) => {
    if (error.keyword === 'false') return []
    const next = errors[index + 1]
    if (next?.keyword !== 'false') return [error]
    return [{ ...error, instanceLocation: next.instanceLocation, error: 'This property is not allowed.' }]
  })
}

/**
 * Of alternatives that are told apart by a constant, only the one that was meant is worth reading: an agent that gets
 * a weekly schedule wrong has no use for what a yearly one would need.
 */
function withoutOtherAlternatives(errors: OutputUnit[]): OutputUnit[] {
  const alternativeOf = (error: OutputUnit) => /^.*?\/(?:anyOf|oneOf)\/\d+/.exec(error.keywordLocation)?.[0]
  const notMeant = new Set(errors.filter(({ keyword }) => keyword === 'const').map(alternativeOf))
  if (notMeant.size === 0) return errors
  return errors.filter(error => {
    const alternative = alternativeOf(error)
    return alternative === undefined || !notMeant.has(alternative)
  })
}

function decodePointer(part: string): string {
  return part.replaceAll('~1', '/').replaceAll('~0', '~')
}

/** The issues as one line that an agent can act on. */
export function describeIssues(issues: readonly SchemaIssue[]): string {
  const lines = issues
    .slice(0, MAX_ISSUES)
    .map(({ path, message }) => `${path.length > 0 ? path.join('.') : 'value'}: ${message}`)
  const omitted = issues.length - MAX_ISSUES
  if (omitted > 0) lines.push(`${omitted} additional validation issues omitted.`)
  return lines.join('; ').slice(0, MAX_TEXT_LENGTH)
}
