import { randomUUID } from 'node:crypto'
import { lstat, mkdir, open, readdir, realpath, rm, rmdir, unlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { nameCompareKey } from '../../shared/entry-names.ts'
import { isAbandoned, renameWhenFree } from './atomic-write.ts'
import {
  copyExclusively,
  createFileExclusively,
  isSameFile,
  isUnfinishedPath,
  nameTakenError,
  releaseName,
  renameExclusively,
  unfinishedPathFor,
} from './exclusive-copy.ts'
import { fileErrorCode, isNotFound } from './file-errors.ts'
import { entryVersion } from './file-version.ts'
import { processName } from './living-process.ts'
import { readFileText } from './read-file.ts'
import { UserError } from './user-error.ts'
import {
  isPathInside,
  projectDataDirectoryOf,
  resolveWorkspaceEntryPath,
  WorkspacePathBoundaryError,
} from './workspace-paths.ts'

/*
 * Creating, moving and copying the user's files. Each takes several steps on the disk, so that the project's data directory
 * notes what is going on: if the process ends in between, the next open of the project finishes or undoes it.
 */

/** Moves or renames a file or folder. Fails when the name is taken, as `isNameTaken` tells. */
export async function moveEntry(workspacePath: string, source: string, target: string): Promise<void> {
  const entry = await lstat(source)
  if (!entry.isFile() && !entry.isDirectory()) throw new UserError('Only files and folders can be moved.')
  // Where the file system takes both spellings for one name, the entry itself stands in its own way.
  const isOtherSpelling =
    path.dirname(source) === path.dirname(target) &&
    nameCompareKey(path.basename(source)) === nameCompareKey(path.basename(target))
  if (isOtherSpelling && (await isSameFile(source, target))) return renameWhenFree(source, target)
  try {
    await noted(workspacePath, { from: source, to: target }, () => renameExclusively(source, target))
  } catch (error) {
    if (fileErrorCode(error) !== 'EXDEV') throw error
    await moveToOtherVolume(workspacePath, source, target)
  }
}

/** Creates a file with its content. Fails when the name is taken. */
export async function createFile(workspacePath: string, filePath: string, content: string): Promise<void> {
  const unfinished = unfinishedPathFor(filePath)
  await noted(workspacePath, { from: unfinished, to: filePath }, () =>
    createFileExclusively(filePath, content, unfinished),
  )
}

/** Copies a file or folder. `accept` sees each path before it is copied, and may refuse by throwing. */
export async function copyEntry(
  workspacePath: string,
  source: string,
  target: string,
  accept?: (source: string) => Promise<void>,
): Promise<void> {
  const unfinished = unfinishedPathFor(target)
  await noted(workspacePath, { from: unfinished, to: target }, () =>
    copyExclusively(source, target, unfinished, accept),
  )
}

/** The source goes only after the copy is whole and on the disk. What was written to it meanwhile stays where it is. */
async function moveToOtherVolume(workspacePath: string, source: string, target: string): Promise<void> {
  const copied = new Map<string, string>()
  await copyEntry(workspacePath, source, target, async entryPath => {
    copied.set(entryPath, await entryVersion(entryPath))
  })
  // The innermost entries were copied last.
  for (const [entryPath, version] of [...copied].reverse()) {
    const entry = await lstat(entryPath).catch(() => undefined)
    if (entry?.isDirectory()) {
      // Stays when there is something new in it.
      await rmdir(entryPath).catch(() => {})
    } else if (entry && (await entryVersion(entryPath)) === version) {
      if (entry.isFile()) await flush(path.join(target, path.relative(source, entryPath)))
      await unlink(entryPath)
    }
  }
}

async function flush(filePath: string): Promise<void> {
  // Windows flushes only what is open for writing, which other systems refuse for a file that may only be read.
  const file = await open(filePath, process.platform === 'win32' ? 'r+' : 'r')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

/** One entry on its way to a new name. The paths are relative, because the project's folder may move before it is read. */
const NoteSchema = z.object({
  from: z.string().min(1),
  to: z.string().min(1),
  /** The process that is working on it. */
  by: z.string().optional(),
})
type Note = z.infer<typeof NoteSchema>

/** What this process is still working on. */
const openNotes = new Set<string>()

function notesFolder(workspacePath: string): string {
  return path.join(projectDataDirectoryOf(workspacePath), 'entry-changes')
}

async function noted(
  workspacePath: string,
  { from, to }: Omit<Note, 'by'>,
  work: () => Promise<void>,
): Promise<void> {
  // An empty entry under a noted name will be taken for one that was made to hold it, so it can't be the user's.
  if (await lstat(to).catch(() => undefined)) throw nameTakenError(to)
  const noteFile = path.join(notesFolder(workspacePath), `${randomUUID()}.json`)
  // Callers come with the paths as the page has them, or with the real ones.
  const root = isPathInside(workspacePath, to) ? workspacePath : await realpath(workspacePath)
  const note: Note = { by: processName(), from: path.relative(root, from), to: path.relative(root, to) }
  openNotes.add(noteFile)
  try {
    await mkdir(path.dirname(noteFile)).catch(() => {
      // It is there already, or the folder is no project yet.
    })
    await writeFile(noteFile, JSON.stringify(note)).catch(() => {
      // On a full disk the user may be moving files to make room. Only a crash in these moments would need the note.
    })
    await work()
  } finally {
    await rm(noteFile, { force: true }).catch(() => {
      // An old note finds nothing to do.
    })
    openNotes.delete(noteFile)
  }
}

/** Brings to an end what an earlier run began in this project. Never fails: the project opens all the same. */
export async function finishEntryChanges(workspacePath: string): Promise<void> {
  const folder = notesFolder(workspacePath)
  const names = await readdir(folder).catch(() => [])
  for (const noteFile of names.map(name => path.join(folder, name))) {
    if (openNotes.has(noteFile)) continue
    try {
      const note = NoteSchema.safeParse(parseNote(await readFileText(noteFile)))
      if (note.data?.by !== undefined && !(await isAbandoned(note.data.by, noteFile))) continue
      if (note.success) await finishChange(workspacePath, note.data)
      await rm(noteFile, { force: true })
    } catch (error) {
      if (error instanceof WorkspacePathBoundaryError) await rm(noteFile, { force: true })
      else if (!isNotFound(error))
        console.warn(`[corvana] Could not finish what ${noteFile} tells of:`, error)
    }
  }
}

async function finishChange(workspacePath: string, note: Note): Promise<void> {
  const from = path.resolve(workspacePath, note.from)
  const to = path.resolve(workspacePath, note.to)
  // The project may come from a stranger, so its notes are not trusted with other places.
  for (const entryPath of [from, to])
    await resolveWorkspaceEntryPath(workspacePath, entryPath, { allowMissing: true })
  if (!(await lstat(from).catch(() => undefined))) return
  if (await isSameFile(from, to)) {
    const { nlink } = await lstat(from)
    // Two names of one file, unless a link on the way makes one name look like two.
    if (nlink > 1) await unlink(from)
  } else {
    await releaseName(to)
  }
  if (isUnfinishedPath(from)) await rm(from, { force: true, recursive: true })
}

function parseNote(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Cut off by a power cut: nothing had begun.
    return undefined
  }
}
