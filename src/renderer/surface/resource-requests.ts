import { disposeAll } from '../../shared/disposers.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { onWindowEvent, type WindowEvents } from '../base/window-events.ts'
import { LastLeaveQuestion } from '../workspace/leaving.ts'
import {
  type LiveResourceContent,
  type LiveResourceReader,
  registerLiveResourceReader,
} from './live-readers.ts'

export type FileRename = WindowEvents['corvana:workspace-file-renamed']

/** What the rest of the page may ask of an open resource, and what it hears from there. */
export interface ResourceAnswers {
  /** Asked each time: a file is renamed while it is open. */
  tab: () => WorkspaceTab
  awaitWrite: (text: string, runId?: string) => () => Promise<void>
  beginRename: () => Promise<unknown>
  endRename: () => void
  flush: () => Promise<unknown>
  focus: () => void
  followRename: (rename: FileRename) => void
  /** `isOverdue`: a save that hasn't ended by now counts as one that has failed. */
  hasUnsavableChanges: (isOverdue?: boolean) => boolean
  /** Something is on screen alone, also while it is being saved. */
  hasUnsavedChanges: () => boolean
  /** Undefined when it can't tell. */
  isEmpty: () => boolean | undefined
  /** The page goes, or asks whether it may. */
  leave: () => void
  readLive: () => Promise<LiveResourceContent>
  tellAgentFirst: LiveResourceReader['tellFirst']
}

/** Lets an open resource answer the page's events. The answered function ends it. */
export function answerResourceRequests(resource: ResourceAnswers): () => void {
  const { id: tabId, projectId } = resource.tab()
  const filePath = () => resource.tab().filePath
  const owns = (owner: { filePath?: string; tabId?: string }) =>
    owner.tabId === tabId ||
    (owner.filePath !== undefined && owner.filePath === filePath()) ||
    // Everybody is asked.
    (owner.filePath === undefined && owner.tabId === undefined)
  const askToStay = (event: Event) => {
    resource.leave()
    const isHeld =
      event instanceof LastLeaveQuestion
        ? resource.hasUnsavableChanges(event.isOverdue)
        : // The disk may have become full just now: the page goes when it is saved.
          resource.hasUnsavedChanges()
    if (isHeld) event.preventDefault()
  }
  window.addEventListener('pagehide', resource.leave)
  window.addEventListener('beforeunload', askToStay)
  const stops = [
    () => window.removeEventListener('pagehide', resource.leave),
    () => window.removeEventListener('beforeunload', askToStay),
    registerLiveResourceReader({
      awaitWrite: resource.awaitWrite,
      filePath,
      projectId,
      read: resource.readLive,
      tabId,
      tellFirst: resource.tellAgentFirst,
    }),
    onWindowEvent('corvana:workspace-tab-flush-request', request => {
      if (owns(request)) request.flushes.push(resource.flush)
    }),
    onWindowEvent('corvana:workspace-document-title-flush', request => {
      if (request.filePath !== filePath()) return
      request.renameStarts.push(resource.beginRename)
      request.renameEnds.push(resource.endRename)
    }),
    onWindowEvent('corvana:workspace-file-renamed', rename => {
      if (rename.oldPath === filePath()) resource.followRename(rename)
    }),
    onWindowEvent('corvana:workspace-tab-empty-state-request', request => {
      const isEmpty = request.tabId === tabId && !filePath() ? resource.isEmpty() : undefined
      if (isEmpty === undefined) return
      request.handled = true
      request.isEmpty = isEmpty
    }),
    onWindowEvent('corvana:workspace-document-close-guard-request', request => {
      if (owns(request) && resource.hasUnsavableChanges(request.isOverdue)) request.blocked ??= resource.tab()
    }),
    onWindowEvent('corvana:workspace-document-conflict-focus', request => {
      if (owns(request) && resource.hasUnsavableChanges()) requestAnimationFrame(resource.focus)
    }),
  ]
  return () => disposeAll(stops)
}
