import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import type { BrowserWindow, WebContents, WebContentsView } from 'electron'
import type { OfficeDocumentKind } from '../../shared/file-types.ts'
import { UserError } from '../base/user-error.ts'
import { appFiles } from '../windows/app-page.ts'

/** What the component with the editors offers. It lies beside the application as files of its own, or not at all. */
export interface OfficeEditorsHostApi {
  initialize(editorsDirectory: string, window: BrowserWindow): Promise<void> | void
  onPathChanged(listener: (webContentsId: number, newPath: string) => void): void
  setWindow(window: BrowserWindow): void
  /** A native view whose page edits the file. */
  create(kind: OfficeDocumentKind, filePath: string): Promise<WebContentsView> | WebContentsView
  /** The editor writes to the new path from now on. */
  retarget(
    kind: OfficeDocumentKind,
    page: WebContents,
    oldPath: string,
    newPath: string,
  ): Promise<void> | void
  activate(kind: OfficeDocumentKind, page: WebContents): Promise<void> | void
  /** True when the document was written. */
  save(kind: OfficeDocumentKind, page: WebContents): Promise<boolean>
  /** Asks the user as needed. True when the editor may close. */
  requestClose(kind: OfficeDocumentKind, page: WebContents, window: BrowserWindow): Promise<boolean>
  cancelQuit(): void
  stop(): void
}

/** In the application's own folder alone: a project's folder may come from a stranger. */
function officeEditorsDirectory(): string {
  const { root } = appFiles()
  // What is run can't lie in the packed archive.
  return path.join(root.replace(/\.asar$/, '.asar.unpacked'), '.tessaloom')
}

let loaded: OfficeEditorsHostApi | undefined

export function loadOfficeEditors(): { api: OfficeEditorsHostApi; directory: string } {
  const directory = officeEditorsDirectory()
  const file = path.join(directory, 'main/host.cjs')
  if (!loaded && !existsSync(file)) {
    throw new UserError(
      'The Office editors are missing. Build them into the folder .tessaloom and restart the application.',
      { code: 'OFFICE_EDITORS_MISSING' },
    )
  }
  loaded ??= createRequire(import.meta.url)(file) as OfficeEditorsHostApi
  return { api: loaded, directory }
}
