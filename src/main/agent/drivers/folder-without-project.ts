import { mkdir } from 'node:fs/promises'
import { userDataPath } from '../../base/app-paths.ts'

/** A run without a project must not find itself in whatever folder the application was started from. */
export async function folderWithoutProject(): Promise<string> {
  const folder = userDataPath('agent-without-project')
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return folder
}
