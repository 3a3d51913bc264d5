import type { JsonSchema } from './schema-check.ts'

/** Hints for agents and their interfaces; `title` repeats the name. */
export interface ToolAnnotations {
  title: string
  readOnlyHint?: boolean
  destructiveHint?: boolean
  idempotentHint?: boolean
  openWorldHint?: boolean
}

export interface AgentToolDefinition {
  name: string
  /** Read by the agent: when to use the tool, and what it leaves to others. */
  description: string
  inputSchema: JsonSchema
  outputSchema: JsonSchema
  annotations: ToolAnnotations
}

export interface ToolSource {
  name: string
  description: string
  input: JsonSchema
  /**
   * The `data` of a successful result. It may hold more than is named here; where a result is condensed for the agent,
   * the named members are what stays.
   */
  result: JsonSchema
  hints?: Omit<ToolAnnotations, 'title'>
}

export const READS: ToolSource['hints'] = { readOnlyHint: true, openWorldHint: false }
export const ADDS: ToolSource['hints'] = { readOnlyHint: false, destructiveHint: false, openWorldHint: false }
export const CHANGES: ToolSource['hints'] = {
  readOnlyHint: false,
  destructiveHint: false,
  idempotentHint: true,
  openWorldHint: false,
}
export const REMOVES: ToolSource['hints'] = {
  readOnlyHint: false,
  destructiveHint: true,
  idempotentHint: true,
  openWorldHint: false,
}

export function defineTool({ name, description, input, result, hints }: ToolSource): AgentToolDefinition {
  const { $defs, ...data } = result
  return {
    name,
    description,
    inputSchema: input,
    outputSchema: {
      ...object(
        {
          data,
          message: text('Human-readable result summary.'),
          resourceId: text('Affected canvas resource ID, when applicable.'),
        },
        ['data'],
      ),
      ...($defs !== undefined && { $defs }),
    },
    annotations: { title: name, ...hints },
  }
}

type Properties = Readonly<Record<string, JsonSchema>>

/** Arguments: what isn't named is refused, so that a misspelt one is noticed. */
export function object(properties: Properties, required: readonly string[] = []): JsonSchema {
  return { type: 'object', properties, required, additionalProperties: false }
}

/** Results: what a surface adds later must not make its tools fail. */
export function record(properties: Properties, required: readonly string[] = []): JsonSchema {
  return { type: 'object', properties, required }
}

export function text(description?: string): JsonSchema {
  return described({ type: 'string' }, description)
}

export function nonBlank(description?: string): JsonSchema {
  return described({ type: 'string', pattern: '\\S' }, description)
}

export function choice(values: readonly string[], description?: string): JsonSchema {
  return described({ type: 'string', enum: values }, description)
}

export function number(description?: string): JsonSchema {
  return described({ type: 'number' }, description)
}

export function integer(
  description?: string,
  range: { minimum?: number; maximum?: number } = {},
): JsonSchema {
  return described({ type: 'integer', ...range }, description)
}

export function boolean(description?: string): JsonSchema {
  return described({ type: 'boolean' }, description)
}

export function list(
  items: JsonSchema,
  description?: string,
  range: { minItems?: number; maxItems?: number } = {},
): JsonSchema {
  return described({ type: 'array', items, ...range }, description)
}

export function texts(description?: string): JsonSchema {
  return list(text(), description)
}

function described(schema: JsonSchema, description: string | undefined): JsonSchema {
  return description === undefined ? schema : { ...schema, description }
}
