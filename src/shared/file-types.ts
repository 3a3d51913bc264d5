import { TASK_KINDS } from './tasks/task-kinds.ts'
import type { WorkspaceFileType, WorkspaceTab } from './workspace-record.ts'

/** What a project file is, and how it opens as a Task, told from its name alone. */

export const FILE_TYPE_EXTENSIONS = Object.fromEntries(
  Object.values(TASK_KINDS).flatMap(({ file }) => (file ? [[file.type, file.extension]] : [])),
) as Record<WorkspaceFileType, string>
const TYPE_OF_EXTENSION = new Map(
  (Object.keys(FILE_TYPE_EXTENSIONS) as WorkspaceFileType[]).map(type => [FILE_TYPE_EXTENSIONS[type], type]),
)

export function fileTypeExtension(type: WorkspaceFileType): string {
  return FILE_TYPE_EXTENSIONS[type]
}

export function fileTypeFromName(name: string): WorkspaceFileType | undefined {
  const dot = name.lastIndexOf('.')
  return dot === -1 ? undefined : TYPE_OF_EXTENSION.get(name.slice(dot).toLowerCase())
}

/** Files of the application's own types are shown without their extension; others keep theirs. */
export function displayNameWithoutExtension(name: string, type = fileTypeFromName(name)): string {
  if (!type) return name
  const extension = FILE_TYPE_EXTENSIONS[type]
  return name.toLowerCase().endsWith(extension) ? name.slice(0, -extension.length) : name
}

/** Lower-cased and without the dot; empty when the name has no dot. `.gitignore` has the extension `gitignore`. */
export function fileExtension(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot === -1 ? '' : name.slice(dot + 1).toLowerCase()
}

export type OfficeDocumentKind = 'docs' | 'sheets' | 'slides'
const OFFICE_KINDS = new Map<string, OfficeDocumentKind>([
  ['docx', 'docs'],
  ['xlsx', 'sheets'],
  ['pptx', 'slides'],
])

export function officeDocumentKind(path: string): OfficeDocumentKind | null {
  return OFFICE_KINDS.get(fileExtension(path)) ?? null
}

export function isOfficeTask(tab: WorkspaceTab): boolean {
  return officeDocumentKind(tab.filePath ?? tab.sessionAsset?.fileName ?? '') !== null
}

const EXTENSIONS_BY_LANGUAGE = {
  c: 'c',
  cpp: 'cc cpp h hpp',
  csharp: 'cs',
  css: 'css',
  dart: 'dart',
  go: 'go',
  html: 'html vue',
  java: 'java',
  javascript: 'js jsx mjs',
  json: 'json jsonc',
  kotlin: 'kt',
  less: 'less',
  lua: 'lua',
  markdown: 'md',
  php: 'php',
  plaintext: 'txt',
  python: 'py',
  ruby: 'rb',
  rust: 'rs',
  scss: 'scss',
  shell: 'sh',
  sql: 'sql',
  swift: 'swift',
  typescript: 'cts mts ts tsx',
  xml: 'xml',
  yaml: 'yaml yml',
}
const CODE_LANGUAGE_BY_EXTENSION = new Map(
  Object.entries(EXTENSIONS_BY_LANGUAGE).flatMap(([language, extensions]) =>
    extensions.split(' ').map(extension => [extension, language] as const),
  ),
)

/** The language that a file's text is highlighted in. */
export function codeLanguageForFile(name: string): string {
  return CODE_LANGUAGE_BY_EXTENSION.get(fileExtension(name)) ?? 'plaintext'
}

export type PreviewKind = 'audio' | 'code' | 'image' | 'office' | 'pdf' | 'unknown' | 'video'

/** An ending may stand in two rows (`ogg`): the first one counts. */
const PREVIEW_MEDIA_EXTENSIONS: [PreviewKind, Set<string>][] = [
  ['image', new Set(['apng', 'avif', 'gif', 'jpg', 'jpeg', 'png', 'svg', 'webp'])],
  ['video', new Set(['m4v', 'mov', 'mp4', 'ogg', 'ogv', 'webm'])],
  ['audio', new Set(['aac', 'flac', 'm4a', 'mp3', 'oga', 'ogg', 'opus', 'wav', 'weba'])],
  ['pdf', new Set(['pdf'])],
]

export function previewKindForFile(name: string): PreviewKind {
  if (officeDocumentKind(name)) return 'office'
  const extension = fileExtension(name)
  if (CODE_LANGUAGE_BY_EXTENSION.has(extension)) return 'code'
  return PREVIEW_MEDIA_EXTENSIONS.find(([, extensions]) => extensions.has(extension))?.[0] ?? 'unknown'
}

export type FileOpenTarget =
  | { kind: 'native'; fileType: WorkspaceFileType }
  | { kind: 'preview'; previewKind: Exclude<PreviewKind, 'unknown'> }

/** How a file opens as a Task, or null when it can't. A known type wins over the name. */
export function fileOpenTarget(entry: {
  fileName: string
  fileType?: WorkspaceFileType
  kind: 'directory' | 'file'
}): FileOpenTarget | null {
  if (entry.kind !== 'file') return null
  const fileType = entry.fileType ?? fileTypeFromName(entry.fileName)
  if (fileType) return { kind: 'native', fileType }
  const previewKind = previewKindForFile(entry.fileName)
  return previewKind === 'unknown' ? null : { kind: 'preview', previewKind }
}

export function canOpenFile(entry: Parameters<typeof fileOpenTarget>[0]): boolean {
  return fileOpenTarget(entry) !== null
}
