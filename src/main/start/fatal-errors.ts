export type FatalErrorKind = 'uncaught_exception' | 'unhandled_rejection'

export interface FatalErrorReport {
  kind: FatalErrorKind
  error: unknown
  message: string
}

const PRESENTED_LIMIT = 3
const MESSAGE_LIMIT = 300
const UNKNOWN_ERROR = 'Unknown error'

/** One short line for whatever was thrown. */
export function fatalErrorMessage(thrown: unknown): string {
  if (typeof thrown === 'string') return shorten(thrown)
  if (typeof thrown === 'object' && thrown !== null) {
    try {
      const { message } = thrown as { message?: unknown }
      if (typeof message === 'string') return shorten(message)
    } catch {
      // A getter that throws; the thrown value itself is logged.
      return UNKNOWN_ERROR
    }
  }
  return `Thrown ${typeof thrown}`
}

function shorten(text: string): string {
  return text.replace(/\s+/g, ' ').trim().slice(0, MESSAGE_LIMIT) || UNKNOWN_ERROR
}

/**
 * Takes every error that nothing else caught: all are observed, and the first few different ones are shown. A
 * failure of either must not come back here as the next fatal error.
 */
export function createFatalErrorReporter(sinks: {
  observe(report: FatalErrorReport): void
  present(report: FatalErrorReport): void
}): (kind: FatalErrorKind, error: unknown) => void {
  const presented = new Set<string>()
  const quietly = (action: () => void) => {
    try {
      action()
    } catch {
      // Reporting is the last resort; there is nowhere left to report to.
    }
  }
  return (kind, error) => {
    const report = { kind, error, message: fatalErrorMessage(error) }
    quietly(() => sinks.observe(report))
    const key = `${kind}\0${report.message}`
    if (presented.size >= PRESENTED_LIMIT || presented.has(key)) return
    presented.add(key)
    setImmediate(() => quietly(() => sinks.present(report)))
  }
}

/** With listeners of our own neither kind ends the process. */
export function installFatalErrorObserver(report: (kind: FatalErrorKind, error: unknown) => void): void {
  process.on('uncaughtException', error => report('uncaught_exception', error))
  process.on('unhandledRejection', reason => report('unhandled_rejection', reason))
}

/** The terminal that started the application may close before it; what we print then has nowhere to go. */
export function ignoreBrokenPipes(): void {
  for (const stream of [process.stdout, process.stderr]) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EPIPE' && error.code !== 'EIO') throw error
    })
  }
}
