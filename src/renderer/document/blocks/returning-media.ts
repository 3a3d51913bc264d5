import type { WorkspaceSyncEvent } from '../../../shared/workspace-tree.ts'
import { onWindowEvent } from '../../base/window-events.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { findMedia, wasFound } from './media-address.ts'
import { watchNear } from './near-view.ts'

/**
 * Calls when it is worth trying again to show what couldn't be shown: its file has come or is another one now, or somebody
 * returns to the document. `element` stands in its place.
 */
export function whenMediaReturn(
  element: Element,
  editor: DocumentEditor,
  url: string,
  retry: () => void,
): () => void {
  let isStopped = false
  const tell = () => {
    if (!isStopped) retry()
  }
  // What is there but damaged isn't tried again each time that something beside it changes.
  let length = wasFound(editor, url) ? lengthOf(editor, url) : Promise.resolve(undefined)
  const stopListening = onWindowEvent('corvana:workspace-sync', async event => {
    if (!names(event, url)) return
    const before = length
    length = lengthOf(editor, url)
    const now = await length
    if (now !== undefined && now !== (await before)) tell()
  })
  let wasAway = false
  const stopWatching = watchNear(element, isNear => {
    if (isNear && wasAway) findMedia(editor, url).then(tell, () => undefined)
    wasAway = !isNear
  })
  return () => {
    isStopped = true
    stopListening()
    stopWatching()
  }
}

/** Of the file; undefined when there is none, and for what isn't in the project. */
async function lengthOf(editor: DocumentEditor, url: string): Promise<string | undefined> {
  try {
    const address = await findMedia(editor, url)
    if (!address.startsWith('corvana-file:')) return undefined
    const { headers } = await fetch(address, { headers: { range: 'bytes=0-0' } })
    return headers.get('content-range') ?? undefined
  } catch {
    return undefined
  }
}

/** Whether a folder that looks different now has a file of that name. */
function names({ refreshes, requiresFullRefresh }: WorkspaceSyncEvent, url: string): boolean {
  if (requiresFullRefresh) return true
  const path = url.replace(/[?#].*$/s, '')
  return refreshes.some(({ children }) =>
    children.some(({ name }) => path.endsWith(name) || path.endsWith(encodeURIComponent(name))),
  )
}
