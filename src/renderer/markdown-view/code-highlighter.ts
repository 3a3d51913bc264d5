/** One piece of a line of code, with the styles of its colours. */
export interface CodeToken {
  content: string
  style?: Record<string, string>
}

export type CodeLines = readonly (readonly CodeToken[])[]

/** Some lines of code that is being written. What was read of it before is kept under its name. */
export interface CodePart {
  block: string
  /** The first line, and the one after the last. */
  from: number
  to: number
}

export interface HighlightRequest {
  code: string
  id: number
  language: string
  part?: CodePart
}

export type HighlightReply = { id: number } & ({ lines: CodeLines } | { error: string })

const MAX_CACHED = 128
const TAG = '[code-highlighter]'

/** Colours code away from the page's thread, once for each piece of code. */
export class CodeHighlighter {
  /** The oldest first. */
  readonly #cache = new Map<string, CodeLines>()
  readonly #underWay = new Map<string, Promise<CodeLines | undefined>>()
  readonly #answers = new Map<number, (reply?: HighlightReply) => void>()
  #lastId = 0
  #worker: Worker | undefined
  #isAvailable = true

  constructor(private readonly createWorker: () => Worker) {}

  known(code: string, language: string): CodeLines | undefined {
    const key = keyOf(code, language)
    const lines = this.#cache.get(key)
    if (lines) this.#remember(key, lines)
    return lines
  }

  /** Undefined where there are no colours to be had: the code stays readable without them. */
  highlight(code: string, language: string): Promise<CodeLines | undefined> {
    const key = keyOf(code, language)
    const known = this.known(code, language)
    if (known) return Promise.resolve(known)
    const underWay =
      this.#underWay.get(key) ??
      this.#ask(code, language).then(reply => {
        this.#underWay.delete(key)
        if (!reply) return undefined
        if ('error' in reply) {
          console.error(TAG, `Worker failed to highlight code: ${reply.error}`)
          return undefined
        }
        this.#remember(key, reply.lines)
        return reply.lines
      })
    this.#underWay.set(key, underWay)
    return underWay
  }

  /** The colours of some lines. Only those that have changed since the last time are read again. */
  async highlightPart(code: string, language: string, part: CodePart): Promise<CodeLines | undefined> {
    const reply = await this.#ask(code, language, part)
    return reply && 'lines' in reply ? reply.lines : undefined
  }

  #ask(code: string, language: string, part?: CodePart): Promise<HighlightReply | undefined> {
    const worker = this.#startedWorker()
    if (!worker) return Promise.resolve(undefined)
    this.#lastId += 1
    const id = this.#lastId
    worker.postMessage({ code, id, language, part } satisfies HighlightRequest)
    return new Promise(resolve => this.#answers.set(id, resolve))
  }

  #startedWorker(): Worker | undefined {
    if (this.#worker || !this.#isAvailable) return this.#worker
    try {
      const worker = this.createWorker()
      worker.addEventListener('message', ({ data }: MessageEvent<HighlightReply>) => {
        this.#answers.get(data.id)?.(data)
        this.#answers.delete(data.id)
      })
      worker.addEventListener('error', event => this.#fail(worker, event.message))
      worker.addEventListener('messageerror', () => this.#fail(worker, 'unreadable message'))
      this.#worker = worker
    } catch (error) {
      this.#isAvailable = false
      console.error(TAG, 'Failed to start highlight worker:', error)
    }
    return this.#worker
  }

  /** The next request starts a new worker. */
  #fail(worker: Worker, error: string): void {
    if (this.#worker !== worker) return
    console.error(TAG, 'Highlight worker failed:', error)
    worker.terminate()
    this.#worker = undefined
    for (const answer of this.#answers.values()) answer()
    this.#answers.clear()
  }

  #remember(key: string, lines: CodeLines): void {
    this.#cache.delete(key)
    this.#cache.set(key, lines)
    const [oldest] = this.#cache.keys()
    if (this.#cache.size > MAX_CACHED && oldest !== undefined) this.#cache.delete(oldest)
  }
}

function keyOf(code: string, language: string): string {
  return `${language.trim().toLowerCase()}\0${code}`
}

/** One for the page: the same code often stands in several places. */
export const codeHighlighter = new CodeHighlighter(
  () =>
    new Worker(new URL('./code-highlighter.worker.ts', import.meta.url), {
      name: 'corvana-code-highlighter',
      type: 'module',
    }),
)
