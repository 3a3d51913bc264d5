import { parentPort, workerData } from 'node:worker_threads'
import { buildDocumentDocx } from './document-docx.ts'

/** The thread that a Word file is made on: a long one takes seconds, and everything else would wait for it. */
const [snapshot, images] = workerData as Parameters<typeof buildDocumentDocx>
const content = await buildDocumentDocx(snapshot, images)
parentPort!.postMessage(content, [content.buffer])
