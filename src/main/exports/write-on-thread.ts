import { Worker } from 'node:worker_threads'
import { appFiles } from '../windows/app-page.ts'
import type { DocumentFont } from './docx/document-docx.ts'
import type { LoadedImages } from './docx/pictures.ts'

/** Documents and tables go along as text: to copy their many small parts would take longer. */
export type WriterTask =
  | ['docx', document: { blocks: string | Uint8Array; font: DocumentFont }, images: LoadedImages]
  | ['xlsx', table: string]

/** Makes a file on a thread of its own. A long one takes seconds, and everything else would wait for it. */
export function writeOnThread(task: WriterTask, signal: AbortSignal): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const worker = new Worker(appFiles().exportWriter, {
      // Without the application's own start arguments, which the thread would act on, too.
      execArgv: [],
      // With less, clearing up after a long document takes as long as writing it.
      resourceLimits: { maxYoungGenerationSizeMb: 256 },
      workerData: task,
    })
    worker.once('message', resolve).once('error', reject)
    signal.addEventListener('abort', () => void worker.terminate(), { once: true })
    worker.once('exit', () => reject(new Error('The file could not be made.')))
  })
}
