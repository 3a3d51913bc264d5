import { findTask } from '../../shared/tasks/task-model.ts'
import { keepKeysForNextField } from '../base/early-keys.ts'
import { giveKeyboard, returnKeyboard } from '../base/keyboard.ts'
import { currentCanvasSearch, isWorkspaceShown } from '../workspace/workspace-route.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { focusShownTask } from './focus-task.ts'

/**
 * Kinds of Task, and pages, that offer `focus()`. Who makes another one do so adds it here, and takes out the rules by
 * which it took the keyboard itself. The list goes with the last of them.
 */
const OFFERING: readonly string[] = [
  'agent',
  'browser',
  'canvas',
  'design-system',
  'document',
  'multi-table',
  'new-tab',
  'new-task',
  'preview',
  'scheduled',
  'terminal',
]

/** What the workspace page shows: the id under which it offers to take letters, and its kind. */
function shownPlace(): { id: string; kind: string } | undefined {
  const { canvasTabId, previewFilePath, previewKind, sidebarPage, workspaceTabId } = currentCanvasSearch()
  if (sidebarPage) return { id: sidebarPage, kind: sidebarPage }
  if (previewFilePath) return { id: `preview:${previewFilePath}`, kind: previewKind ?? 'preview' }
  return findTask(getWorkspace()?.tabs ?? [], canvasTabId ?? workspaceTabId)
}

export const NEW_TASK_PAGE = { id: 'new-task', kind: 'new-task' } as const
export const SCHEDULED_PAGE = { id: 'scheduled', kind: 'scheduled' } as const

export function giveKeyboardToTask({ id, kind }: { id: string; kind: string }): void {
  if (OFFERING.includes(kind)) giveKeyboard(id)
}

/** The id that takes letters now. */
export function shownPlaceId(): string | undefined {
  const shown = isWorkspaceShown() ? shownPlace() : undefined
  return shown && OFFERING.includes(shown.kind) ? shown.id : undefined
}

/** For who turns to what is shown without a click in it. `text` is what he has typed for it already. */
export function giveKeyboardToShown(text?: string): void {
  const id = shownPlaceId()
  if (id !== undefined) giveKeyboard(id, text)
  else if (isWorkspaceShown()) focusShownTask()
}

/** Back from another page, a menu or a name: to what had the keyboard before. */
export function returnKeyboardToShown(): void {
  const id = shownPlaceId()
  if (id !== undefined) returnKeyboard(id)
  else keepKeysForNextField()
}
