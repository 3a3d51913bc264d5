import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { shownTaskTitle } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { sendWindowEvent, type TitleTarget, type WindowEvents } from '../base/window-events.ts'

/**
 * Titles as they are being typed. One title may be on screen in a sidebar row, in the Task's header and in the
 * document itself: while the user types in one of them, the others show the same text.
 */

interface TitleDraft {
  title: string
  /** The edit that the text belongs to, so that the late cancel of an earlier edit can't remove it. */
  operationId?: number
}

const drafts = new Map<string, TitleDraft>()
const subscribers = new Set<() => void>()

function changed(): void {
  for (const subscriber of subscribers) subscriber()
}

function subscribe(subscriber: () => void): () => void {
  subscribers.add(subscriber)
  return () => subscribers.delete(subscriber)
}

export function titleTargetOf(tab: Pick<WorkspaceTab, 'filePath' | 'id'>): TitleTarget {
  return tab.filePath ? { kind: 'file', filePath: tab.filePath } : { kind: 'tab', id: tab.id }
}

export function titleDraftKey(target: TitleTarget): string {
  return target.kind === 'file' ? `file:${target.filePath}` : `${target.kind}:${target.id}`
}

export function recordTitleDraft(target: TitleTarget, title: string, operationId?: number): void {
  drafts.set(titleDraftKey(target), { title, operationId })
  changed()
}

export function clearTitleDraft(target: TitleTarget): void {
  if (drafts.delete(titleDraftKey(target))) changed()
}

/** Ends the draft of a title that was stored, unless something else was typed since. */
export function settleTitleDraft(target: TitleTarget, storedTitle: string): void {
  if (drafts.get(titleDraftKey(target))?.title.trim() === storedTitle.trim()) clearTitleDraft(target)
}

/** False when the draft belongs to another edit than the one named. */
export function cancelTitleDraft(target: TitleTarget, operationId?: number): boolean {
  const draft = drafts.get(titleDraftKey(target))
  if (draft && operationId !== undefined && draft.operationId !== operationId) return false
  clearTitleDraft(target)
  return true
}

/** A renamed file keeps the text that is being typed for it. */
export function moveTitleDraft(from: TitleTarget, to: TitleTarget): void {
  const draft = drafts.get(titleDraftKey(from))
  if (!draft || titleDraftKey(from) === titleDraftKey(to)) return
  drafts.delete(titleDraftKey(from))
  drafts.set(titleDraftKey(to), draft)
  changed()
}

/** A Task's title as the user sees it: what is being typed, else what is stored. */
export function titleOnScreen(tab: WorkspaceTab): string {
  return drafts.get(titleDraftKey(titleTargetOf(tab)))?.title.trim() || shownTaskTitle(tab)
}

type TitleEvent =
  'corvana:workspace-title-cancel' | 'corvana:workspace-title-commit' | 'corvana:workspace-title-draft'

/** Every editor of a title sends its events through here: listeners then find the drafts in step with the event. */
export function dispatchTitleDraftEvent<Name extends TitleEvent>(
  name: Name,
  detail: WindowEvents[Name],
): void {
  if (name === 'corvana:workspace-title-draft') {
    const draft = detail as WindowEvents['corvana:workspace-title-draft']
    recordTitleDraft(draft.target, draft.title, draft.operationId)
  } else if (name === 'corvana:workspace-title-cancel') {
    cancelTitleDraft(detail.target, detail.operationId)
  }
  sendWindowEvent<TitleEvent>(name, detail)
}

/** The title to show: what is being typed for the target, else the stored title. */
export function useTitleDraft(target: TitleTarget | undefined, committedTitle: string): string {
  const key = target && titleDraftKey(target)
  const read = useCallback(() => (key === undefined ? undefined : drafts.get(key)?.title), [key])
  const draft = useSyncExternalStore(subscribe, read)
  useEffect(() => {
    // The stored title caught up. Only then: the user may also type the old title again.
    if (key !== undefined && drafts.get(key)?.title === committedTitle && drafts.delete(key)) changed()
  }, [key, committedTitle])
  return draft ?? committedTitle
}
