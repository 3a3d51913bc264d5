import { chmodSync, mkdirSync } from 'node:fs'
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
  chooseDataFolder()
  keepPrivate(app.getPath('userData'))
}

/** Chats, sign-ins and what pages have stored lie there. The platform leaves it open to whoever else uses the machine. */
function keepPrivate(folder: string): void {
  mkdirSync(folder, { mode: 0o700, recursive: true })
  try {
    chmodSync(folder, 0o700)
  } catch (error) {
    // On a disk that knows no rights there is nothing to keep.
    console.warn(`${folder} may be read by other users of this machine.`, error)
  }
}

function chooseDataFolder(): void {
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
