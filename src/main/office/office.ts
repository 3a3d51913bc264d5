/*
 * Creates one office host at import and, once the install function runs, hooks it into project
 * services, the main window and quitting. Project code then reaches open documents through the
 * callbacks assigned here.
 */
import { app } from 'electron'
import { projectServices } from '../project/project-services.ts'
import { attachToMainWindow } from '../windows/main-window-parts.ts'
import { holdQuitWhile } from '../windows/quit.ts'
import { loadOfficeEditors } from './editors-api.ts'
import { OfficeHost } from './office-host.ts'

export const officeHost = new OfficeHost({ loadEditors: loadOfficeEditors, quit: () => app.quit() })

/** Open documents take part when files move, when the window closes and when the application ends. */
export function installOfficeEditors(): void {
  // Only undefined closes everything; an empty string would still go to closePath.
  projectServices.closeOfficeEditors = entryPath =>
    entryPath === undefined ? officeHost.closeAll() : officeHost.closePath(entryPath)
  projectServices.moveWithOfficeEditors = (source, target, move) => officeHost.movePath(source, target, move)
  projectServices.saveOfficeDraft = task => officeHost.saveSessionDraft(task)
  attachToMainWindow({ created: window => officeHost.attachWindow(window) })
  holdQuitWhile(() => officeHost.beforeQuit())
}
