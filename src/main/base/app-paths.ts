import path from 'node:path'

/** The folders that the platform gives the application. Start-up sets them once, so that no store asks Electron. */
export interface AppPaths {
  /** The application's per-user data. */
  userData: string
  home: string
  documents: string
  temp: string
}

let current: AppPaths | undefined

export function setAppPaths(paths: AppPaths): void {
  current = paths
}

export function appPaths(): AppPaths {
  if (!current) throw new Error('The application paths are not set yet.')
  return current
}

export function userDataPath(...segments: string[]): string {
  return path.join(appPaths().userData, ...segments)
}
