/**
 * The last things that happened to the main window's page, kept so that a user can send them with a report. A page
 * that only loads and answers leaves no file.
 */

const EVENT_LIMIT = 50
const SAMPLE_LIMIT = 10
const WRITE_DELAY_MS = 500

export type DiagnosticEvent = { kind: string } & Record<string, unknown>
export interface ProcessSample {
  pid: number
  type: string
  memory: unknown
}

interface DiagnosticsOptions {
  version: string
  platform: string
  write(content: string): Promise<void>
  now?: () => Date
}

export class RendererDiagnostics {
  private events: unknown[] = []
  private samples: unknown[] = []
  private somethingWentWrong = false
  private pendingWrite: NodeJS.Timeout | undefined
  private writing = Promise.resolve()

  constructor(private readonly options: DiagnosticsOptions) {}

  record({ kind, ...fields }: DiagnosticEvent): void {
    this.events = [...this.events, { time: this.time(), kind, ...fields }].slice(-EVENT_LIMIT)
    if (kind !== 'loaded' && kind !== 'responsive') this.somethingWentWrong = true
    if (!this.somethingWentWrong || this.pendingWrite) return
    this.pendingWrite = setTimeout(() => this.flush(), WRITE_DELAY_MS)
    this.pendingWrite.unref()
  }

  sample(processes: ProcessSample[]): void {
    this.samples = [...this.samples, { time: this.time(), processes }].slice(-SAMPLE_LIMIT)
  }

  /** Writes now what a timer was waiting to write. Writes follow one another, so the file ends with the latest. */
  flush(): Promise<void> {
    if (!this.pendingWrite) return this.writing
    clearTimeout(this.pendingWrite)
    this.pendingWrite = undefined
    this.writing = this.writing.then(() => this.options.write(this.content())).catch(() => undefined)
    return this.writing
  }

  private content(): string {
    const { version, platform } = this.options
    return JSON.stringify({ version, platform, events: this.events, samples: this.samples }, null, 2)
  }

  private time(): string {
    return (this.options.now?.() ?? new Date()).toISOString()
  }
}
