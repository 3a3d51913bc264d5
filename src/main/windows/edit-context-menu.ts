import {
  type BrowserWindow,
  type ContextMenuParams,
  Menu,
  type MenuItemConstructorOptions,
  type WebContents,
} from 'electron'

/** Empty where there is nothing to edit or copy: then no menu opens. */
export function editMenuTemplate(
  request: Pick<ContextMenuParams, 'isEditable' | 'selectionText' | 'editFlags'>,
): MenuItemConstructorOptions[] {
  const { editFlags } = request
  if (request.isEditable) {
    return [
      { role: 'undo', enabled: editFlags.canUndo },
      { role: 'redo', enabled: editFlags.canRedo },
      { type: 'separator' },
      { role: 'cut', enabled: editFlags.canCut },
      { role: 'copy', enabled: editFlags.canCopy },
      { role: 'paste', enabled: editFlags.canPaste },
      { type: 'separator' },
      { role: 'selectAll', enabled: editFlags.canSelectAll },
    ]
  }
  return request.selectionText.trim() ? [{ role: 'copy', enabled: editFlags.canCopy }] : []
}

/** The page's own menus prevent the event, so this one opens only where they leave it alone. */
export function installEditContextMenu(window: BrowserWindow, page: WebContents): void {
  page.on('context-menu', (event, params) => {
    if (event.defaultPrevented || window.isDestroyed()) return
    const template = editMenuTemplate(params)
    if (template.length === 0) return
    // The roles act on the focused page.
    page.focus()
    Menu.buildFromTemplate(template).popup({ window, frame: params.frame ?? undefined })
  })
}
