import type { DiagnosticEvent } from './renderer-diagnostics.ts'

/** The marks with which the page begins its own reports. */
const PAGE_REPORTS = [
  'renderer-uncaught',
  'renderer-rejection',
  'renderer-startup',
  'renderer-error',
  'renderer-route-error',
]
/** After these the page shows an error screen, which no native view may cover. */
const ERROR_SCREENS = new Set(['renderer-startup', 'renderer-error', 'renderer-route-error'])

const ERROR_TYPE = /\b(?:TypeError|RangeError|ReferenceError|SyntaxError|EvalError|URIError)\b/
const SOURCE_LIMIT = 120

export const showsErrorScreen = (event: DiagnosticEvent): boolean => ERROR_SCREENS.has(event.kind)

/** An error on the page's console without its text, which may hold what the user wrote. */
export function consoleErrorEvent(entry: {
  message: string
  sourceId: string
  lineNumber: number
}): DiagnosticEvent {
  return {
    kind: PAGE_REPORTS.find(kind => entry.message.startsWith(`[${kind}]`)) ?? 'console-error',
    errorType: ERROR_TYPE.exec(entry.message)?.[0],
    source: entry.sourceId
      .replace(/[?#].*$/s, '')
      .split(/[/\\]/)
      .at(-1)
      ?.slice(0, SOURCE_LIMIT),
    line: entry.lineNumber,
  }
}
