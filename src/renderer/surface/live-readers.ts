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
  read: (runId?: string) => LiveResourceContent | Promise<LiveResourceContent>
  /** An agent is about to write this text. To be called when it has, the answered function brings that into the editor. */
  awaitWrite: (text: string, runId?: string) => () => Promise<void>
}

const readers = new Set<LiveResourceReader>()

/** Returns the function that takes the editor out again. */
export function registerLiveResourceReader(reader: LiveResourceReader): () => void {
  readers.add(reader)
  return () => readers.delete(reader)
}

/** To be called before an agent writes a file, and the answered function afterwards: what its user has written stays. */
export function beginAgentWrite(filePath: string, text: string, runId?: string): () => Promise<void> {
  const isOwner = ({ filePath: openPath }: LiveResourceReader) => isSamePath(openPath() ?? '', filePath)
  const ends = [...readers].filter(isOwner).map(reader => reader.awaitWrite(text, runId))
  return async () => void (await Promise.all(ends.map(end => end())))
}

/** What the open editors of a resource hold now, for an agent's run. Undefined when there are none, a failure when they differ. */
export async function readFromLiveEditor(
  projectId: string,
  taskIds: readonly string[],
  filePath: string | undefined,
  runId?: string,
): Promise<LiveResourceContent | undefined> {
  const isOwner = (reader: LiveResourceReader) => {
    if (reader.projectId !== projectId) return false
    const openPath = reader.filePath()
    const hasFile = filePath !== undefined && openPath !== undefined && isSamePath(openPath, filePath)
    return hasFile || taskIds.includes(reader.tabId)
  }
  // A file that was looked at keeps its editor, unseen, beside that of its Task.
  const owners = [...readers].filter(isOwner)
  const [first, ...others] = await Promise.all(owners.map(reader => reader.read(runId)))
  if (others.some(({ content }) => content !== first!.content))
    throw new Error('Multiple editors own this resource; close duplicate editors before reading.')
  if (!owners.every(reader => readers.has(reader)))
    throw new Error('The resource editor changed during the read. Retry.')
  return first
}
