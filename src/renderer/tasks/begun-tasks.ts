import { fileExtension } from '../../shared/file-types.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { keptValue } from '../base/kept-value.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'

/*
 * Which terminal and browser Tasks and previews of HTML files were begun on this computer. A project's folder may come
 * from a stranger, and its stored Tasks with it: a shell runs what the folder's settings name, a web page learns who looks
 * at it, and an HTML file sends away what lies beside it. Only a Task that was begun here starts by itself when it is shown.
 */

/** Far more than anybody keeps. Those that were started last stay. */
const MOST_TASKS = 2000

const keptIds = keptValue<readonly string[]>(
  'corvana:begun-tasks',
  stored => (Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : undefined),
  [],
)
const begun = new ValueStore(keptIds.read())

/** Remembers that the user began the Task here, or agreed that it starts. */
export function markBegunOnThisComputer(tabId: string): void {
  if (begun.get().at(-1) === tabId) return
  const ids = [...begun.get().filter(id => id !== tabId), tabId].slice(-MOST_TASKS)
  begun.set(ids)
  // Without room the Task asks again after a restart.
  keptIds.write(ids)
}

/** The same for a Task of any kind, since most have nothing to start. */
export function markTaskBegun({ filePath, id, kind, sessionAsset }: WorkspaceTab): void {
  const isPage = kind === 'preview' && fileExtension(filePath ?? sessionAsset?.fileName ?? '') === 'html'
  if (isPage || kind === 'browser' || kind === 'terminal') markBegunOnThisComputer(id)
}

export const isBegunOnThisComputer = (tabId: string): boolean => begun.get().includes(tabId)

/** The same for a component, which is drawn again when the Task is begun. */
export const useBegunOnThisComputer = (tabId: string): boolean =>
  useStoreValue(begun, ids => ids.includes(tabId))
