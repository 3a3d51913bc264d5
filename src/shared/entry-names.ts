import { FILE_TYPE_EXTENSIONS } from './file-types.ts'
import { utf8ByteLength } from './utf8.ts'
import type { WorkspaceFileType } from './workspace-record.ts'

/** The rules for names of project files and folders. Pages check before they ask; the main process checks again. */

const MAX_NAME_BYTES = 255
const TOO_LONG = 'File or folder name is too long.'
const INVALID = 'File or folder name is invalid.'
export const NAME_EXISTS_MESSAGE = 'A file or folder with that name already exists.'

/** Answers the name as it will be stored, or throws a sentence for the user. */
export function validateEntryName(name: string): string {
  const trimmed = name.trim()
  if (utf8ByteLength(trimmed) > MAX_NAME_BYTES) throw new Error(TOO_LONG)
  if (trimmed === '' || trimmed === '.' || trimmed === '..' || /[\0/\\]/.test(trimmed)) {
    throw new Error(INVALID)
  }
  return trimmed
}

/**
 * Names that the programs of Windows can neither open nor delete, though it lets us create them. What follows a colon
 * would even be written into another file, where nobody sees it.
 */
export function isRefusedByWindows(name: string): boolean {
  return /[\0-\x1f<>:"|?*]|[. ]$|^(?:aux|con|nul|prn|(?:com|lpt)[1-9¹²³]) *(?:\.|$)/i.test(name)
}

/** Git's folder, or the file that leads to it, as any disk may spell it: some ignore cases, unseen letters or the end. */
export function isGitName(name: string): boolean {
  return /^\.git(?:[. ]*|:.*)$/i.test(name.replace(/\p{Default_Ignorable_Code_Point}/gu, ''))
}

const DOCUMENT_SUFFIX = '.document'

/** The name on disk of a file of one of the application's own types. */
export function fileNameWithTypeExtension(type: WorkspaceFileType, name: string): string {
  const valid = validateEntryName(name)
  const extension = FILE_TYPE_EXTENSIONS[type]
  const lower = valid.toLowerCase()
  let fileName = valid
  if (type === 'document' && lower.endsWith(DOCUMENT_SUFFIX)) {
    fileName = valid.slice(0, -DOCUMENT_SUFFIX.length) + extension
  } else if (!lower.endsWith(extension)) {
    fileName += extension
  }
  if (utf8ByteLength(fileName) > MAX_NAME_BYTES) throw new Error(TOO_LONG)
  return fileName
}

export function validateNameForType(type: WorkspaceFileType | undefined, value: string): string {
  return type ? fileNameWithTypeExtension(type, value) : validateEntryName(value)
}

/** Names with equal keys can't stand in one folder on every file system, so they don't on any. */
export function nameCompareKey(name: string): string {
  return name.normalize('NFC').toLowerCase()
}

export interface EntryNameConflict {
  candidateName: string
  existingName: string
  reason: 'existing-entry'
  targetDirectoryPath: string
}

export type FileNameCheck =
  | { kind: 'invalid'; message: string }
  | { kind: 'unchanged'; candidateName: string }
  | { kind: 'conflict'; candidateName: string; conflict: EntryNameConflict }
  | { kind: 'available'; candidateName: string }

/** Judges what was typed as the new name of an entry (or, without `currentName`, of a new one). */
export function checkEntryName(entry: {
  currentName?: string
  fileType?: WorkspaceFileType
  siblingNames: Iterable<string>
  targetDirectoryPath: string
  value: string
}): FileNameCheck {
  let candidateName: string
  try {
    candidateName = validateNameForType(entry.fileType, entry.value)
  } catch (error) {
    return { kind: 'invalid', message: error instanceof Error ? error.message : INVALID }
  }
  if (candidateName === entry.currentName) return { kind: 'unchanged', candidateName }
  const key = nameCompareKey(candidateName)
  for (const existingName of entry.siblingNames) {
    if (existingName === entry.currentName || nameCompareKey(existingName) !== key) continue
    const { targetDirectoryPath } = entry
    const conflict = { candidateName, existingName, reason: 'existing-entry', targetDirectoryPath } as const
    return { kind: 'conflict', candidateName, conflict }
  }
  return { kind: 'available', candidateName }
}

const DEFAULT_NAMES = { canvas: 'New Canvas', document: 'New Note', table: 'New Database' }

/** The first free default name of a new entry, without extension. */
export function uniqueNewEntryName(
  siblings: readonly { name: string }[],
  kind: 'directory' | 'file',
  fileType?: WorkspaceFileType,
): string {
  const base = kind === 'directory' ? 'New Folder' : fileType ? DEFAULT_NAMES[fileType] : 'New File'
  const taken = new Set(siblings.map(sibling => sibling.name.toLocaleLowerCase()))
  for (let count = 1; ; count += 1) {
    const name = count === 1 ? base : `${base} (${count})`
    const onDisk = kind === 'file' && fileType ? fileNameWithTypeExtension(fileType, name) : name
    if (!taken.has(onDisk.toLocaleLowerCase())) return name
  }
}

const MOST_COPIES = 10_000

/** What a copy is called: "report copy.pdf", then "report copy 2.pdf". Undefined when thousands are taken. */
export function copyNameOf(name: string, siblingNames: Iterable<string>): string | undefined {
  const dot = name.lastIndexOf('.')
  const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  const taken = new Set(Array.from(siblingNames, nameCompareKey))
  for (let count = 1; count <= MOST_COPIES; count += 1) {
    const candidate = `${stem} copy${count === 1 ? '' : ` ${count}`}${extension}`
    if (!taken.has(nameCompareKey(candidate))) return candidate
  }
  return undefined
}

const { compare: compareNames } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
type Sortable = { kind: 'directory' | 'file'; name: string }

/** Folders first, then by name as people count: "File 2" before "File 10". */
export function compareTreeEntries(a: Sortable, b: Sortable): number {
  return a.kind === b.kind ? compareNames(a.name, b.name) : a.kind === 'directory' ? -1 : 1
}

export function sortTreeEntries<Entry extends Sortable>(entries: readonly Entry[]): Entry[] {
  return entries.toSorted(compareTreeEntries)
}
