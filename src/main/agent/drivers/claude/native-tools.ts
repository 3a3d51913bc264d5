import { isSensitiveToolValue, sanitizeToolValue } from '../../../../shared/agent-tools/redaction.ts'

/** Claude Code's own tools that a run with full access has. The chat shows their calls. */
export const CLAUDE_NATIVE_TOOL_NAMES: readonly string[] = [
  'Read',
  'Write',
  'Edit',
  'NotebookEdit',
  'Glob',
  'Grep',
  'Bash',
  'PowerShell',
  'Monitor',
  'TaskStop',
  'WebFetch',
  'WebSearch',
]

/** What a file is changed to; the chat names the file alone. */
const CONTENT_FIELDS = ['content', 'new_string', 'old_string', 'new_source']

export interface NativeToolCall {
  toolName: string
  input: unknown
  /** Its result may hold secrets that no pattern finds, such as the content of a credential file. */
  isSensitive: boolean
}

export function nativeToolCall(toolName: string, input: unknown): NativeToolCall | undefined {
  if (!CLAUDE_NATIVE_TOOL_NAMES.includes(toolName)) return undefined
  const shown = Object.entries((input ?? {}) as object).filter(([name]) => !CONTENT_FIELDS.includes(name))
  return {
    toolName,
    input: sanitizeToolValue(Object.fromEntries(shown)),
    isSensitive: isSensitiveToolValue(input),
  }
}
