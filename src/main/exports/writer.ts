import { parentPort, workerData } from 'node:worker_threads'
import type { WriterTask } from './write-on-thread.ts'

/** The thread that files for other programs are made on. */
async function write(task: WriterTask): Promise<Uint8Array> {
  if (task[0] === 'docx') {
    const { buildDocumentDocx } = await import('./docx/document-docx.ts')
    const [, { blocks, font }, images] = task
    const text = typeof blocks === 'string' ? blocks : Buffer.from(blocks).toString()
    return buildDocumentDocx({ blocks: JSON.parse(text), font }, images)
  }
  const { buildTableXlsx } = await import('./table-xlsx.ts')
  return buildTableXlsx(JSON.parse(task[1]))
}

// A copy, since a small buffer lies in a memory that others use, too.
const content = Uint8Array.from(await write(workerData as WriterTask))
parentPort!.postMessage(content, [content.buffer])
