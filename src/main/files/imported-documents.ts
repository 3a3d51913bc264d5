import { isNewCanvas, unwrapCanvasFile } from '../../shared/canvas/snapshot.ts'
import { type MultiTableDocument, readMultiTableDocument } from '../../shared/multi-table/index.ts'
import { UserError } from '../base/user-error.ts'
import { assetReferencesIn } from '../project/asset-references.ts'
import { projectStore } from '../project/project-store.ts'

/** A file of the application's own types, read from outside, as the data of a Task. */

// No bracket inside the first pair: a file full of opening ones would be read once for each of them.
const IMAGE_TARGETS = /!\[[^[\]]*\]\(\s*([^\s)]*)/g

/** The file's text may show pictures that this project doesn't have, or that only lie beside the file. */
async function assertMediaIsAtHand(projectId: string, text: string): Promise<void> {
  for (const id of await assetReferencesIn(text)) {
    if (await projectStore().resolveAsset(projectId, id)) continue
    throw new UserError(`The imported file references unavailable asset ${id}.`)
  }
  for (const [, address = ''] of text.matchAll(IMAGE_TARGETS)) {
    const target = address.replace(/^<|>$/g, '')
    if (target === '' || /^(https?|data|asset):/i.test(target)) continue
    throw new UserError(
      `The imported file references local media “${target}”. Save that media to Files first, then retry.`,
    )
  }
}

export async function readImportedNote(projectId: string, text: string): Promise<string> {
  await assertMediaIsAtHand(projectId, text)
  return text
}

export async function readImportedTable(
  projectId: string,
  text: string,
): Promise<{ document: MultiTableDocument }> {
  await assertMediaIsAtHand(projectId, text)
  const file = parseJson(text)
  // A `.table` file wraps its document; older ones are the document itself.
  const isWrapped = typeof file === 'object' && file !== null && 'document' in file
  const read = readMultiTableDocument(isWrapped ? file.document : file)
  if (read.kind === 'invalid') throw new UserError('Unsupported multi-table document.')
  return { document: read.document }
}

export async function readImportedCanvas(projectId: string, text: string): Promise<unknown> {
  await assertMediaIsAtHand(projectId, text)
  const file = parseJson(text)
  if (isNewCanvas(file)) return {}
  // The kit's records take a moment to load, which only this needs.
  const canvases = await import('../../shared/canvas/imported-canvas.ts')
  const canvas = canvases.readImportedCanvas(unwrapCanvasFile(file))
  if (canvas === undefined) throw new UserError('The imported canvas is not a valid tldraw snapshot.')
  return canvas
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
