/*
 * Builds one list out of the tabs of the open workspace and an index of its folder, and reads the
 * text of single entries. Searches and reads both check the asking Task first and once more before
 * they answer, as the workspace may change while they wait. A read turns the id into a tab or a
 * path, passes the readable flag and the check of the real path, and only then opens the file or
 * asks the store. A file that is open in a tab can appear twice, under both kinds of id.
 */
import { constants } from 'node:fs'
import { open, realpath } from 'node:fs/promises'
import path from 'node:path'
import { nameCompareKey } from '../../shared/entry-names.ts'
import { normalizeGlobalSearchText } from '../../shared/file-search.ts'
import { fileExtension, fileTypeFromName, previewKindForFile } from '../../shared/file-types.ts'
import { isDraftableKind, TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { TabKind, TaskGroup, WorkspaceFileType, WorkspaceTab } from '../../shared/workspace-record.ts'
import { entryFailure } from '../base/entry-failure.ts'
import { buildFileSearchIndex } from '../base/file-search-index.ts'
import { UserError } from '../base/user-error.ts'
import { resolveWorkspaceEntryPath } from '../base/workspace-paths.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectStore } from '../project/project-store.ts'
import { tabDataKindOf } from '../project/tab-data.ts'

/*
 * What an agent may find and read: the project's Tasks and files, as one list of resources. Each request names the
 * Task that asks, and fails once that Task or its project is no longer open.
 */

export interface ResourceOrigin {
  projectId: string
  /** The Task whose agent asks. */
  sourceTabId: string
  /**
   * Has to be the same folder as the current root, or the request is refused.
   */
  workspacePath: string
}

export interface WorkspaceResource {
  /** "task:" and a Task's id, or "file:" and a path in the project. */
  id: string
  name: string
  kind: TabKind | WorkspaceFileType | 'file'
  /** In the project's folder, with "/" on every platform. */
  path?: string
  /**
   * For a file, the Tasks that have it open, which may be none. For a Task, just its own id.
   */
  taskIds: string[]
  groupIds: string[]
  /**
   * Judged by kind, name and path without opening anything, so a read can still fail on size,
   * encoding or a symbolic link.
   */
  readable: boolean
}

export interface ResourceSearch {
  query?: string
  groupId?: string
  /**
   * Counts matches in sorted order. The nextOffset of one page is the offset of the next.
   */
  offset?: number
  limit?: number
}

export const MAX_RESOURCE_BYTES = 1024 * 1024
const DEFAULT_SEARCH_LIMIT = 30
const FILE_INDEX_SCOPE =
  'Bounded product file index; hidden entries, symlinks and build/dependency directories are excluded. Task and file IDs can refer to the same resource.'
const TOO_LARGE = 'Resource exceeds the 1 MiB text limit.'

const TASK_ID_PREFIX = 'task:'
const FILE_ID_PREFIX = 'file:'
/** Beside those that are shown as code. */
const TEXT_EXTENSIONS = new Set(
  'md txt csv tsv json yaml yml xml html css js jsx ts tsx py sh sql toml log canvas table'.split(' '),
)
/**
 * These decide the format of an answer only. Whether a file can be read depends on the set above.
 */
const JSON_EXTENSIONS = ['canvas', 'json', 'table']

interface ResourceSpace {
  root: string
  tabs: WorkspaceTab[]
  groups: TaskGroup[]
}

/** The open project with the Task that asks. */
async function requireOrigin({
  projectId,
  sourceTabId,
  workspacePath,
}: ResourceOrigin): Promise<ResourceSpace> {
  const root = await readCurrentWorkspaceRoot()
  // The relative path is empty for two spellings of one folder, such as with and without a slash
  // at the end. The id is checked as well, since the folder alone doesn't tell which project is in
  // it.
  const isOpen =
    root !== undefined &&
    path.relative(root, workspacePath) === '' &&
    (await projectStore().isProjectAtWorkspace(projectId, root))
  if (!isOpen) throw new UserError('The workspace changed. Reopen the originating Chat.')
  const record = await projectStore().readWorkspace(projectId)
  // An entry that names no project counts as part of the one whose record it is in.
  const isOwn = (item: { projectId?: string }) => item.projectId === undefined || item.projectId === projectId
  const tabs = record?.tabs?.filter(isOwn) ?? []
  if (!tabs.some(tab => tab.id === sourceTabId))
    throw new UserError('The originating Task is no longer available.')
  return { groups: record?.groups?.filter(isOwn) ?? [], root: path.resolve(root), tabs }
}

/** The path of a file as an agent may see it. Undefined outside of the project and for hidden files. */
function visiblePath(root: string, filePath: string): string | undefined {
  // From "/p" the file "/p/a/b.md" gives "a/b.md", while "/q" gives "../q". Since ".." starts with
  // a dot, the test for hidden names below also turns away what lies outside. On Windows a path on
  // another drive stays absolute and needs its own test.
  const relative = path.relative(root, filePath)
  if (relative === '' || path.isAbsolute(relative)) return undefined
  const parts = relative.split(path.sep)
  return parts.some(part => part.startsWith('.')) ? undefined : parts.join('/')
}

function isTextFile(name: string): boolean {
  return TEXT_EXTENSIONS.has(fileExtension(name)) || previewKindForFile(name) === 'code'
}

function isReadableTask(tab: WorkspaceTab): boolean {
  if (tab.kind !== 'preview') return isDraftableKind(tab.kind)
  if (tab.filePath) return isTextFile(tab.filePath)
  return tab.sessionAsset?.kind === 'file' && isTextFile(tab.sessionAsset.fileName)
}

function groupIdsOf({ groups }: ResourceSpace, taskIds: readonly string[]): string[] {
  return groups.filter(group => taskIds.some(id => group.tabIds.includes(id))).map(group => group.id)
}

function taskResource(space: ResourceSpace, tab: WorkspaceTab): WorkspaceResource {
  // A Task whose file is hidden or outside of the project is still listed by its title, but
  // without a path and as not readable.
  const shownPath = tab.filePath && visiblePath(space.root, tab.filePath)
  const taskIds = [tab.id]
  return {
    groupIds: groupIdsOf(space, taskIds),
    id: TASK_ID_PREFIX + tab.id,
    kind: tab.kind,
    name: tab.title,
    ...(shownPath && { path: shownPath }),
    readable: isReadableTask(tab) && !(tab.filePath && !shownPath),
    taskIds,
  }
}

function fileResource(
  space: ResourceSpace,
  tasksByPath: ReadonlyMap<string, string[]>,
  shownPath: string,
): WorkspaceResource {
  const name = path.posix.basename(shownPath)
  // The join brings back the platform's separators, so that the key has the form that
  // taskIdsByPath gives it.
  const taskIds = tasksByPath.get(path.join(space.root, shownPath)) ?? []
  return {
    groupIds: taskIds.length > 0 ? groupIdsOf(space, taskIds) : [],
    id: FILE_ID_PREFIX + shownPath,
    kind: fileTypeFromName(name) ?? 'file',
    name,
    path: shownPath,
    readable: isTextFile(name),
    taskIds,
  }
}

/**
 * Several Tasks can show the same file, so each path holds a list of ids in the order of the tabs.
 */
function taskIdsByPath(tabs: readonly WorkspaceTab[]): Map<string, string[]> {
  const ids = new Map<string, string[]>()
  for (const { filePath, id } of tabs) {
    if (!filePath) continue
    // Pages join paths with a slash on every platform.
    const file = path.normalize(filePath)
    ids.set(file, [...(ids.get(file) ?? []), id])
  }
  return ids
}

/** Finds resources by name and path. Nothing of them is read. */
export async function searchResources(origin: ResourceOrigin, search: ResourceSearch) {
  const { groupId, limit = DEFAULT_SEARCH_LIMIT, offset = 0 } = search
  const space = await requireOrigin(origin)
  if (groupId !== undefined && !space.groups.some(group => group.id === groupId))
    throw new UserError('The group is no longer available.')
  const resources = space.tabs.map(tab => taskResource(space, tab))
  // The folder is not indexed for a search within a group, which covers Tasks alone.
  if (groupId === undefined) {
    const tasksByPath = taskIdsByPath(space.tabs)
    for (const file of await buildFileSearchIndex(space.root)) {
      const shownPath = visiblePath(space.root, file.path)
      if (shownPath) resources.push(fileResource(space, tasksByPath, shownPath))
    }
  }
  const query = normalizeGlobalSearchText(search.query ?? '').trim()
  const isWanted = ({ groupIds, name, path: shownPath = '' }: WorkspaceResource) =>
    (groupId === undefined || groupIds.includes(groupId)) &&
    (query === '' || normalizeGlobalSearchText(`${name}\n${shownPath}`).includes(query))
  const { compare } = new Intl.Collator()
  // Pages are cut from a list that is built anew for each request. Sorting by id keeps them in
  // line with each other as long as nothing changes in between.
  const matches = resources.filter(isWanted).sort((a, b) => compare(a.id, b.id))
  // With 7 matches, offset 2 and limit 2 the page has two entries, nextOffset is 4 and hasMore is
  // true. An offset past the end gives an empty page and no more.
  const page = matches.slice(offset, offset + limit)
  // Indexing takes time. If the project was switched or the Task closed meanwhile, this throws
  // instead of answering with what is outdated.
  await requireOrigin(origin)
  return {
    fileIndexScope: FILE_INDEX_SCOPE,
    hasMore: offset + page.length < matches.length,
    nextOffset: offset + page.length,
    resources: page,
  }
}

/** The resource that an id names, and the file that holds it. */
async function findResource(origin: ResourceOrigin, resourceId: string) {
  const space = await requireOrigin(origin)
  // An id without the prefix is tried as a Task's id too. Tabs come first, and only an id that
  // fits none of them is taken for a file.
  const taskId = resourceId.startsWith(TASK_ID_PREFIX) ? resourceId.slice(TASK_ID_PREFIX.length) : resourceId
  const tab = space.tabs.find(({ id }) => id === taskId)
  if (tab) return { filePath: tab.filePath, resource: taskResource(space, tab), root: space.root, tab }
  if (!resourceId.startsWith(FILE_ID_PREFIX))
    throw new UserError('The resource is no longer available. Search again.')
  const shownPath = resourceId.slice(FILE_ID_PREFIX.length)
  // Resolving removes ".." and doubled slashes. "notes//Plan.md" becomes "notes/Plan.md", which
  // differs from what was asked, and is refused.
  const filePath = path.resolve(space.root, shownPath)
  // One spelling a file, so that an id can't climb out or reach what is hidden.
  if (shownPath === '' || visiblePath(space.root, filePath) !== shownPath)
    throw new UserError('Invalid resource ID.')
  const resource = fileResource(space, taskIdsByPath(space.tabs), shownPath)
  return { filePath, resource, root: space.root, tab: undefined }
}

async function resolveResource(origin: ResourceOrigin, resourceId: string) {
  const { filePath, resource, root, tab } = await findResource(origin, resourceId)
  if (!resource.readable) {
    throw new UserError(
      'This resource does not support text reads. Browser pages, terminals, conversations and binary media need their own tools.',
    )
  }
  // Such a Task has its text in the store, so there is no path to check.
  if (filePath === undefined) return { filePath, resource, tab }
  try {
    const { canonicalPath } = await resolveWorkspaceEntryPath(root, filePath, {
      boundaryErrorMessage: 'Resource is outside the current workspace.',
    })
    // Each side is relative to its own form of the root, so a project folder that is itself
    // reached through a link does no harm. A link below it makes the two differ: "linked/Plan.md"
    // is really "notes/Plan.md".
    const [real, named] = [
      path.relative(await realpath(root), canonicalPath),
      path.relative(root, path.resolve(filePath)),
    ]
    // Where the file system takes several spellings for one name, the real path has that of the disk.
    if (nameCompareKey(real) !== nameCompareKey(named))
      throw new UserError('Symbolic-link resources are not supported.')
    return { filePath: canonicalPath, resource, tab }
  } catch (error) {
    throw entryFailure(error)
  }
}

/**
 * Answers where the text is without reading it. The filePath is left out for a Task that has no
 * file.
 */
export async function resolveResourceRead(origin: ResourceOrigin, resourceId: string) {
  const { filePath, resource } = await resolveResource(origin, resourceId)
  return { resource, ...(filePath !== undefined && { filePath }) }
}

export async function readResourceContent(origin: ResourceOrigin, resourceId: string) {
  const { filePath, tab } = await resolveResource(origin, resourceId)
  const content = filePath !== undefined ? await readTextFile(filePath) : await readSavedTask(origin, tab)
  // Everything is checked a second time after the read, so a Task closed or a path changed
  // meanwhile leads to an error and not to the content. The resource in the answer is the one
  // found now.
  const { resource } = await resolveResource(origin, resourceId)
  // Files were held to the limit while they were read. This is for drafts, whose size is known
  // only once they are turned into text.
  if (Buffer.byteLength(content) > MAX_RESOURCE_BYTES) throw new UserError(TOO_LARGE)
  const extension = fileExtension(filePath ?? tab?.sessionAsset?.fileName ?? '')
  return {
    content,
    format: formatOf(tab?.kind, extension),
    resource,
    source: filePath !== undefined ? ('file' as const) : ('saved-task' as const),
  }
}

/**
 * Markdown is decided first, by extension or by the kind of Task. A resource found by its path has
 * no kind, so its extension alone counts.
 */
function formatOf(kind: TabKind | undefined, extension: string): 'json' | 'markdown' | 'text' {
  if (extension === 'md' || (kind && TASK_KINDS[kind].storedAs === 'document')) return 'markdown'
  return JSON_EXTENSIONS.includes(extension) || (kind && isDraftableKind(kind)) ? 'json' : 'text'
}

async function readSavedTask({ projectId }: ResourceOrigin, tab: WorkspaceTab | undefined): Promise<string> {
  if (!tab) throw new UserError('Task is no longer available.')
  // An imported file is read from the project's assets and under the same rules as a file in the
  // folder.
  if (tab.sessionAsset) {
    const asset = await projectStore().resolveAsset(projectId, tab.sessionAsset.assetRef)
    if (!asset) throw new UserError('The imported text resource is no longer available.')
    return readTextFile(asset.filePath)
  }
  const store = projectStore()
  const isDocument = tabDataKindOf(tab) === 'document'
  const stored = isDocument
    ? await store.readNote(projectId, tab.id)
    : await store.readTabText(projectId, tab.id)
  // As it is stored it may have more blanks in it than the text that is answered.
  if (stored && stored.text.length > 4 * MAX_RESOURCE_BYTES) throw new UserError(TOO_LARGE)
  const text = stored?.text.toString()
  if (isDocument && text !== undefined) return text
  // A Task without saved data is parsed as "null" and gets the same error as one that has stored
  // null. Other data is written out again without the blanks it was stored with, and a stored
  // string is answered bare, without its quotes.
  const data: unknown = JSON.parse(text ?? 'null')
  if (data === null) throw new UserError('Resource has no saved content yet.')
  return typeof data === 'string' ? data : JSON.stringify(data)
}

/** Reads at most the limit, also from a file that grows meanwhile. */
async function readTextFile(filePath: string): Promise<string> {
  // Refuses a symbolic link that took the file's place after its path was checked. Windows has no
  // such flag, hence the 0.
  const file = await open(filePath, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)).catch(error => {
    throw entryFailure(error)
  })
  try {
    // Asked of the open file and not of its path, so it is about the very file that is read below.
    const status = await file.stat()
    if (!status.isFile() || status.size > MAX_RESOURCE_BYTES)
      throw new UserError('Resource must be a regular text file of at most 1 MiB.')
    // The one byte above the limit shows whether a file has grown since its size was taken: if it
    // gets filled, the text is too long.
    const buffer = Buffer.alloc(MAX_RESOURCE_BYTES + 1)
    let length = 0
    while (length < buffer.length) {
      // A read may return fewer bytes than asked for, so it goes on until the buffer is full or 0
      // marks the end.
      const { bytesRead } = await file.read(buffer, length, buffer.length - length, length)
      if (bytesRead === 0) break
      length += bytesRead
    }
    if (length > MAX_RESOURCE_BYTES) throw new UserError(TOO_LARGE)
    return decodeText(buffer.subarray(0, length))
  } finally {
    await file.close()
  }
}

function decodeText(bytes: Uint8Array): string {
  let text: string
  try {
    // With fatal set, invalid bytes throw instead of turning into replacement characters. A byte
    // order mark at the start is dropped.
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch (cause) {
    throw new UserError('The file is not valid UTF-8 text.', { cause })
  }
  // A zero byte is valid UTF-8, so the decoder lets it through and it has to be looked for here.
  if (text.includes('\0')) throw new UserError('Binary resources are not supported.')
  return text
}
