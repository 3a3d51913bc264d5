import { giveKeyboard, returnKeyboard } from '../base/keyboard.ts'
import { currentCanvasSearch, isWorkspaceShown } from '../workspace/workspace-route.ts'

/** What the workspace page shows, by the id under which it offers to take letters. */
export function shownPlaceId(search = currentCanvasSearch()): string | undefined {
  if (!isWorkspaceShown()) return undefined
  const { canvasTabId, previewFilePath, sidebarPage, workspaceTabId } = search
  return sidebarPage ?? (previewFilePath ? `preview:${previewFilePath}` : (canvasTabId ?? workspaceTabId))
}

/** For who turns to what is shown without a click in it. `text` is what he has typed for it already. */
export function giveKeyboardToShown(text?: string): void {
  const id = shownPlaceId()
  if (id !== undefined) giveKeyboard(id, text)
}

/** Back from another page, a menu or a name: to what had the keyboard before. */
export function returnKeyboardToShown(): void {
  if (isWorkspaceShown()) returnKeyboard(shownPlaceId())
}
