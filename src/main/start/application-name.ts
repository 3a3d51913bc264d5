import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { app } from 'electron'

/** "Corvana" and its variants ("Corvana (dev)") keep their data under this longer name. */
export function dataFolderName(applicationName: string): string | undefined {
  const match = /^Corvana( \(.*\))?$/s.exec(applicationName)
  return match ? `Corvana Canvas${match[1] ?? ''}` : undefined
}

/**
 * Moves the user-data folder from the platform's default place to the one under the longer name, unless something
 * chose another folder. The name itself goes back once the platform is ready: windows and menus show the short one.
 */
export function applyApplicationName(): void {
  const chosen = app.commandLine.getSwitchValue('user-data-dir')
  if (chosen) {
    const folder = path.resolve(chosen)
    mkdirSync(folder, { recursive: true })
    app.setPath('userData', folder)
    app.setPath('sessionData', folder)
  }

  const shortName = app.getName()
  const longName = dataFolderName(shortName)
  if (!longName) return
  const platformDefault = path.join(app.getPath('appData'), shortName)
  if (app.getPath('userData') === platformDefault) {
    const sessionFollows = app.getPath('sessionData') === platformDefault
    const folder = path.join(app.getPath('appData'), longName)
    mkdirSync(folder, { recursive: true })
    app.setPath('userData', folder)
    if (sessionFollows) app.setPath('sessionData', folder)
  }
  app.setName(longName)
  app.whenReady().then(() => app.setName(shortName))
}
