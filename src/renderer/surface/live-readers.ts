import { isSamePath } from '../../shared/file-paths.ts'

/** The editors that are open: they know more than what is saved. */

export interface LiveResourceContent {
  content: string
  format: 'json' | 'markdown' | 'text'
}

export interface LiveResourceReader {
  projectId: string | undefined
  tabId: string
  /** Asked each time: a file is renamed while it is open. */
  filePath: () => string | undefined
  /** Throws while the editor isn't ready. */
  read: () => LiveResourceContent | Promise<LiveResourceContent>
}

const readers = new Set<LiveResourceReader>()

/** Returns the function that takes the editor out again. */
export function registerLiveResourceReader(reader: LiveResourceReader): () => void {
  readers.add(reader)
  return () => readers.delete(reader)
}

/** What the open editors of a resource hold now. Undefined when there are none, a failure when they differ. */
export async function readFromLiveEditor(
  projectId: string,
  taskIds: readonly string[],
  filePath: string | undefined,
): Promise<LiveResourceContent | undefined> {
  const isOwner = (reader: LiveResourceReader) => {
    if (reader.projectId !== projectId) return false
    const openPath = reader.filePath()
    const hasFile = filePath !== undefined && openPath !== undefined && isSamePath(openPath, filePath)
    return hasFile || taskIds.includes(reader.tabId)
  }
  // A file that was looked at keeps its editor, unseen, beside that of its Task.
  const owners = [...readers].filter(isOwner)
  const [first, ...others] = await Promise.all(owners.map(reader => reader.read()))
  if (others.some(({ content }) => content !== first!.content))
    throw new Error('Multiple editors own this resource; close duplicate editors before reading.')
  if (!owners.every(reader => readers.has(reader)))
    throw new Error('The resource editor changed during the read. Retry.')
  return first
}
