const KNOWN_NAMES = [
  'Error',
  'TypeError',
  'RangeError',
  'ReferenceError',
  'SyntaxError',
  'URIError',
  'EvalError',
  'AggregateError',
  'AbortError',
  'TimeoutError',
  'CodexSessionBusyError',
  'CodexSessionCapacityError',
  'ClaudeAgentSessionBusyError',
  'ClaudeAgentSessionCapacityError',
]

/** Names a failure without its text, which may hold what the user wrote. */
export function errorKindOf(error: unknown): string {
  if (!(error instanceof Error)) return typeof error
  try {
    const code = 'code' in error ? error.code : undefined
    if (typeof code === 'string' && /^[A-Z][A-Z0-9_]{1,63}$/.test(code)) return code
    if (typeof code === 'number' && Number.isFinite(code)) return String(code)
    return KNOWN_NAMES.includes(error.name) ? error.name : 'Error'
  } catch {
    return 'Error'
  }
}
