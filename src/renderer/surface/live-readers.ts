import { isSamePath } from '../../shared/file-paths.ts'

/** The editors that are open: they know more than what is saved. */

export interface LiveResourceContent {
  content: string
  format: 'json' | 'markdown' | 'text'
  /** To be called for an agent that is given this, or as much of its beginning. */
  noteRead: (runId: string | undefined, end?: number) => void
}

export interface LiveResourceReader {
  projectId: string | undefined
  tabId: string
  /** Asked each time: a file is renamed while it is open. */
  filePath: () => string | undefined
  /** Throws while the editor isn't ready. */
  read: () => LiveResourceContent | Promise<LiveResourceContent>
  /** An agent is about to write this text. To be called when it has, the answered function brings that into the editor. */
  awaitWrite: (text: string, runId?: string) => () => Promise<void>
  /** What stands there, for an agent that is about to write over it and has something else in mind. */
  tellFirst: (runId?: string) => Promise<string | undefined>
}

const readers = new Set<LiveResourceReader>()

/** Returns the function that takes the editor out again. */
export function registerLiveResourceReader(reader: LiveResourceReader): () => void {
  readers.add(reader)
  return () => readers.delete(reader)
}

const openEditorsOf = (filePath: string) =>
  [...readers].filter(reader => isSamePath(reader.filePath() ?? '', filePath))

/** What stands in an open file that an agent doesn't know. Undefined when it may write there. */
export async function unknownToAgent(filePath: string, runId?: string): Promise<string | undefined> {
  for (const reader of openEditorsOf(filePath)) {
    const text = await reader.tellFirst(runId)
    if (text !== undefined) return text
  }
  return undefined
}

/** To be called before an agent writes a file, and the answered function afterwards: what its user has written stays. */
export function beginAgentWrite(filePath: string, text: string, runId?: string): () => Promise<void> {
  const ends = openEditorsOf(filePath).map(reader => reader.awaitWrite(text, runId))
  return async () => void (await Promise.all(ends.map(end => end())))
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
