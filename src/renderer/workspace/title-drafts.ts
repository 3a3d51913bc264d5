import { useEffect } from 'react'
import { shownTaskTitle } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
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

type TitleDrafts = ReadonlyMap<string, TitleDraft>

const store = new ValueStore<TitleDrafts>(new Map())

export const subscribeTitleDrafts = store.subscribe

function change(edit: (drafts: Map<string, TitleDraft>) => void): void {
  const next = new Map(store.get())
  edit(next)
  store.set(next)
}

function draftOf(target: TitleTarget): TitleDraft | undefined {
  return store.get().get(titleDraftKey(target))
}

export function titleTargetOf(tab: Pick<WorkspaceTab, 'filePath' | 'id'>): TitleTarget {
  return tab.filePath ? { kind: 'file', filePath: tab.filePath } : { kind: 'tab', id: tab.id }
}

export function titleDraftKey(target: TitleTarget): string {
  return target.kind === 'file' ? `file:${target.filePath}` : `${target.kind}:${target.id}`
}

export function recordTitleDraft(target: TitleTarget, title: string, operationId?: number): void {
  change(drafts => drafts.set(titleDraftKey(target), { title, operationId }))
}

export function clearTitleDraft(target: TitleTarget): void {
  if (draftOf(target)) change(drafts => drafts.delete(titleDraftKey(target)))
}

/** Ends the draft of a title that was stored, unless something else was typed since. */
export function settleTitleDraft(target: TitleTarget, storedTitle: string): void {
  if (draftOf(target)?.title.trim() === storedTitle.trim()) clearTitleDraft(target)
}

/** False when the draft belongs to another edit than the one named. */
export function cancelTitleDraft(target: TitleTarget, operationId?: number): boolean {
  const draft = draftOf(target)
  if (draft && operationId !== undefined && draft.operationId !== operationId) return false
  clearTitleDraft(target)
  return true
}

/** A renamed file keeps the text that is being typed for it. */
export function moveTitleDraft(from: TitleTarget, to: TitleTarget): void {
  const draft = draftOf(from)
  if (!draft || titleDraftKey(from) === titleDraftKey(to)) return
  change(drafts => {
    drafts.delete(titleDraftKey(from))
    drafts.set(titleDraftKey(to), draft)
  })
}

/** What is being typed for it, unless that is empty and so no title. */
export function typedTitle(target: TitleTarget): string | undefined {
  return draftOf(target)?.title.trim() || undefined
}

/** A Task's title as the user sees it: what is being typed, else what is stored. */
export function titleOnScreen(tab: WorkspaceTab): string {
  return typedTitle(titleTargetOf(tab)) ?? shownTaskTitle(tab)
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
export function titleInView(target: TitleTarget, committedTitle: string): string {
  return draftOf(target)?.title ?? committedTitle
}

/**
 * Ends the draft that the stored title has caught up with. Only for when the stored title has changed: the user may also
 * type the old title again.
 */
export function endCaughtUpDraft(target: TitleTarget, committedTitle: string): void {
  if (draftOf(target)?.title === committedTitle) clearTitleDraft(target)
}

/** `titleInView`, followed. */
export function useTitleDraft(target: TitleTarget | undefined, committedTitle: string): string {
  const title = useStoreValue(store, () => (target ? titleInView(target, committedTitle) : committedTitle))
  const key = target && titleDraftKey(target)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a target is made anew with every drawing, its key is not.
  useEffect(() => {
    if (target) endCaughtUpDraft(target, committedTitle)
  }, [key, committedTitle])
  return title
}
