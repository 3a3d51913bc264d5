import { promises as fs } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'

/**
 * Moves a file or folder into the user's trash as the freedesktop rules have it: the item under `files`, and under
 * `info` a note of the same name that tells where it came from.
 */
export async function moveToTrash(item: string): Promise<void> {
  const source = path.resolve(item)
  await fs.lstat(source)
  const trash = path.join(process.env.XDG_DATA_HOME || path.join(homedir(), '.local/share'), 'Trash')
  await fs.mkdir(path.join(trash, 'files'), { recursive: true, mode: 0o700 })
  await fs.mkdir(path.join(trash, 'info'), { recursive: true, mode: 0o700 })
  const deleted = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19)
  const note = `[Trash Info]\nPath=${source.split('/').map(encodeURIComponent).join('/')}\nDeletionDate=${deleted}\n`
  const { name, ext } = path.parse(source)
  for (let count = 1; ; count++) {
    const target = count === 1 ? `${name}${ext}` : `${name}.${count}${ext}`
    const noteFile = path.join(trash, 'info', `${target}.trashinfo`)
    try {
      // The note comes first and alone decides who has the name.
      await fs.writeFile(noteFile, note, { flag: 'wx' })
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue
      throw error
    }
    try {
      await move(source, path.join(trash, 'files', target))
      return
    } catch (error) {
      await fs.rm(noteFile, { force: true })
      throw error
    }
  }
}

async function move(from: string, to: string): Promise<void> {
  try {
    await fs.rename(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    try {
      await fs.cp(from, to, { recursive: true, preserveTimestamps: true, verbatimSymlinks: true })
    } catch (failure) {
      await fs.rm(to, { recursive: true, force: true })
      throw failure
    }
    await fs.rm(from, { recursive: true })
  }
}
