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
import { type HeldFolder, holdFolder } from './held-folder.ts'
import { processName } from './living-process.ts'
import { readFileText } from './read-file.ts'
import { UserError } from './user-error.ts'
import {
  projectDataDirectoryOf,
  resolveWorkspaceEntryPath,
  WorkspacePathBoundaryError,
} from './workspace-paths.ts'

/*
 * Creating, moving and copying the user's files. Each takes several steps on the disk, so that the project's data directory
 * notes what is going on: if the process ends in between, the next open of the project finishes or undoes it.
 */

/** An entry in a folder that is held, so that it stays the one that was checked. It may still be missing. */
export interface Place {
  /** The way that its changes take. */
  path: string
  /** How it is called, for the notes. */
  realPath: string
  folder: HeldFolder
}

/** Checks where each of the project's entries really lies, and holds its folder while it is changed. */
export async function inPlaces<const Paths extends readonly string[]>(
  workspacePath: string,
  entryPaths: Paths,
  work: (places: { [Index in keyof Paths]: Place }) => Promise<void>,
): Promise<void> {
  const places: Place[] = []
  try {
    for (const entryPath of entryPaths) {
      const { canonicalPath: realFolder } = await resolveWorkspaceEntryPath(
        workspacePath,
        path.dirname(entryPath),
        { allowWorkspaceRoot: true },
      )
      const folder = await holdFolder(realFolder)
      const name = path.basename(entryPath)
      places.push({ folder, path: path.join(folder.path, name), realPath: path.join(realFolder, name) })
    }
    await work(places as { [Index in keyof Paths]: Place })
  } finally {
    for (const { folder } of places) await folder.release()
  }
}

/** Moves or renames a file or folder. Fails when the name is taken, as `isNameTaken` tells. */
export function moveEntry(workspacePath: string, source: string, target: string): Promise<void> {
  return inPlaces(workspacePath, [source, target], async ([from, to]) => {
    const entry = await lstat(from.path)
    if (!entry.isFile() && !entry.isDirectory()) throw new UserError('Only files and folders can be moved.')
    // Where the file system takes both spellings for one name, the entry itself stands in its own way.
    const isOtherSpelling =
      path.dirname(from.realPath) === path.dirname(to.realPath) &&
      nameCompareKey(path.basename(source)) === nameCompareKey(path.basename(target))
    if (isOtherSpelling && (await isSameFile(from.path, to.path))) return renameWhenFree(from.path, to.path)
    try {
      await noted(workspacePath, from.realPath, to, async () => {
        await from.folder.assertUnmoved()
        await renameExclusively(from.path, to.path)
      })
    } catch (error) {
      if (fileErrorCode(error) !== 'EXDEV') throw error
      await moveToOtherVolume(workspacePath, from, to)
    }
  })
}

/** Creates a file with its content. Fails when the name is taken. */
export function createFile(workspacePath: string, filePath: string, content: string): Promise<void> {
  return inPlaces(workspacePath, [filePath], async ([place]) => {
    const unfinished = unfinishedPathFor(place.path)
    await noted(workspacePath, besides(place, unfinished), place, () =>
      createFileExclusively(place.path, content, unfinished, place.folder.assertUnmoved),
    )
  })
}

/** Creates an empty folder. Fails when the name is taken. */
export function createFolder(workspacePath: string, folder: string): Promise<void> {
  return inPlaces(workspacePath, [folder], async ([place]) => {
    await mkdir(place.path)
  })
}

/** Copies a file or folder of the project. */
export function copyEntry(workspacePath: string, source: string, target: string): Promise<void> {
  return inPlaces(workspacePath, [source, target], ([from, to]) =>
    copyTo(workspacePath, from.path, to, from.folder.assertUnmoved),
  )
}

/** Copies a file or folder from anywhere. `accept` sees each path before it is copied, and may refuse by throwing. */
export function importEntry(
  workspacePath: string,
  source: string,
  target: string,
  accept?: (source: string) => Promise<void>,
): Promise<void> {
  return inPlaces(workspacePath, [target], ([place]) => copyTo(workspacePath, source, place, accept))
}

async function copyTo(
  workspacePath: string,
  source: string,
  place: Place,
  accept?: (source: string) => Promise<void>,
): Promise<void> {
  const unfinished = unfinishedPathFor(place.path)
  await noted(workspacePath, besides(place, unfinished), place, () =>
    copyExclusively(source, place.path, unfinished, accept, place.folder.assertUnmoved),
  )
}

/** How another entry of the same folder is called. */
function besides({ realPath }: Place, entryPath: string): string {
  return path.join(path.dirname(realPath), path.basename(entryPath))
}

/** The source goes only after the copy is whole and on the disk. What was written to it meanwhile stays where it is. */
async function moveToOtherVolume(workspacePath: string, from: Place, to: Place): Promise<void> {
  const copied = new Map<string, string>()
  await copyTo(workspacePath, from.path, to, async entryPath => {
    copied.set(entryPath, await entryVersion(entryPath))
  })
  // The innermost entries were copied last.
  for (const [entryPath, version] of [...copied].reverse()) {
    const entry = await lstat(entryPath).catch(() => undefined)
    if (entry?.isDirectory()) {
      // Stays when there is something new in it.
      await rmdir(entryPath).catch(() => {})
    } else if (entry && (await entryVersion(entryPath)) === version) {
      if (entry.isFile()) await flush(path.join(to.path, path.relative(from.path, entryPath)))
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
  from: string,
  to: Place,
  work: () => Promise<void>,
): Promise<void> {
  // An empty entry under a noted name will be taken for one that was made to hold it, so it can't be the user's.
  if (await lstat(to.path).catch(() => undefined)) throw nameTakenError(to.realPath)
  const noteFile = path.join(notesFolder(workspacePath), `${randomUUID()}.json`)
  const root = await realpath(workspacePath)
  const note: Note = {
    by: processName(),
    from: path.relative(root, from),
    to: path.relative(root, to.realPath),
  }
  openNotes.add(noteFile)
  try {
    await mkdir(path.dirname(noteFile)).catch(() => {
      // It is there already, or the folder is no project yet.
    })
    await writeFile(noteFile, JSON.stringify(note)).catch(() => {
      // On a full disk the user may be moving files to make room. Only a crash in these moments would need the note.
    })
    await to.folder.assertUnmoved()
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
