import { lstat, mkdir, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { appPaths } from './app-paths.ts'
import { shortenedFileName } from './atomic-write.ts'
import { inPlaces, type Place } from './entry-changes.ts'
import { isNameTaken, isSameFile, renameExclusively } from './exclusive-copy.ts'
import { fileErrorCode } from './file-errors.ts'

/**
 * Moves one of the project's entries to the trash. The system's own way takes only a path, which may lead elsewhere by then:
 * all that can be done there is to look before and afterwards.
 */
export function moveToTrash(
  workspacePath: string,
  entryPath: string,
  trashItem: (entryPath: string) => Promise<void>,
): Promise<void> {
  return inPlaces(workspacePath, [entryPath], async ([place]) => {
    if (process.platform === 'linux' && (await moveToHomeTrash(place))) return
    const { dev, ino } = await lstat(place.path, { bigint: true })
    await place.folder.assertUnmoved()
    if (!(await isSameFile(place.path, entryPath))) throw new Error(`"${entryPath}" is another entry now.`)
    await trashItem(entryPath)
    await place.folder.assertUnmoved()
    const left = await lstat(place.path, { bigint: true }).catch(() => undefined)
    if (left?.ino === ino && left.dev === dev) throw new Error(`"${entryPath}" is still there.`)
  })
}

/**
 * The trash as file managers on Linux share it (freedesktop.org's trash specification): the entry under `files`, and under
 * `info` a note of the same name that tells where it came from. False when the entry lies on another volume, which has a
 * trash of its own, or when there can be none.
 */
async function moveToHomeTrash({ folder, path: entryPath, realPath }: Place): Promise<boolean> {
  const trash = path.join(process.env.XDG_DATA_HOME || path.join(appPaths().home, '.local/share'), 'Trash')
  try {
    for (const name of ['files', 'info'])
      await mkdir(path.join(trash, name), { mode: 0o700, recursive: true })
  } catch {
    return false
  }
  const now = new Date()
  const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19)
  const origin = realPath.split('/').map(encodeURIComponent).join('/')
  const { ext, name } = path.parse(shortenedFileName(realPath))
  for (let count = 1; ; count++) {
    const target = count === 1 ? `${name}${ext}` : `${name}.${count}${ext}`
    const note = path.join(trash, 'info', `${target}.trashinfo`)
    try {
      // Comes first, because it alone decides who has the name.
      await writeFile(note, `[Trash Info]\nPath=${origin}\nDeletionDate=${localTime}\n`, { flag: 'wx' })
    } catch (error) {
      if (isNameTaken(error)) continue
      await rm(note, { force: true })
      throw error
    }
    try {
      await folder.assertUnmoved()
      await renameExclusively(entryPath, path.join(trash, 'files', target))
      return true
    } catch (error) {
      await rm(note, { force: true })
      if (fileErrorCode(error) === 'EXDEV') return false
      if (!isNameTaken(error)) throw error
    }
  }
}
