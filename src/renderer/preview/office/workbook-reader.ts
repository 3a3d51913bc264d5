import { ValueStore } from '../../base/value-store.ts'
import { OfficeFileError } from './office-file.ts'
import type { SheetOutline, ShownCell, WorkbookReply, WorkbookRequest } from './workbook.ts'

/** Asked for together: scrolling then rarely meets rows that aren't there yet. */
const BLOCK = 100

/** Reads a workbook beside the page, which never holds more than what somebody has looked at. */
export class WorkbookReader {
  /** Changes whenever rows have come. */
  readonly arrived = new ValueStore(0)
  readonly #worker: Worker
  readonly #blocks = new Map<string, ShownCell[][] | undefined>()
  #settle: ((outlines: SheetOutline[]) => void) | undefined
  #fail: ((error: Error) => void) | undefined

  private constructor() {
    this.#worker = new Worker(new URL('./workbook.worker.ts', import.meta.url), { type: 'module' })
    this.#worker.onmessage = ({ data }: MessageEvent<WorkbookReply>) => this.#take(data)
    this.#worker.onerror = event =>
      this.#fail?.(new Error(event.message || 'The workbook could not be read.'))
  }

  static async open(
    content: ArrayBuffer,
    signal: AbortSignal,
  ): Promise<{ reader: WorkbookReader; sheets: SheetOutline[] }> {
    const reader = new WorkbookReader()
    const opened = new Promise<SheetOutline[]>((resolve, reject) => {
      reader.#settle = resolve
      reader.#fail = reject
      signal.addEventListener('abort', () => reject(signal.reason))
    })
    reader.#ask({ content, type: 'open' }, [content])
    try {
      return { reader, sheets: await opened }
    } catch (error) {
      reader.close()
      throw error
    }
  }

  /** Nothing until it has come; `arrived` tells. */
  row(sheet: number, row: number): ShownCell[] | undefined {
    const first = row - (row % BLOCK)
    const key = `${sheet}:${first}`
    if (!this.#blocks.has(key)) {
      this.#blocks.set(key, undefined)
      this.#ask({ first, last: first + BLOCK - 1, sheet, type: 'rows' })
    }
    return this.#blocks.get(key)?.[row - first]
  }

  close(): void {
    this.#worker.terminate()
  }

  #ask(request: WorkbookRequest, transfer: Transferable[] = []): void {
    this.#worker.postMessage(request, transfer)
  }

  #take(reply: WorkbookReply): void {
    if (reply.type === 'failed') this.#fail?.(new OfficeFileError(reply.problem, { cause: reply.message }))
    else if (reply.type === 'opened') this.#settle?.(reply.sheets)
    else {
      this.#blocks.set(`${reply.sheet}:${reply.first}`, reply.rows)
      this.arrived.set(this.arrived.get() + 1)
    }
  }
}
