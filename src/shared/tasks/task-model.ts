import type { z } from 'zod'
import type { AgentDriverId } from '../agent-drivers.ts'
import { displayNameWithoutExtension, fileTypeFromName } from '../file-types.ts'
import type { TerminalLayout } from '../terminal-layout.ts'
import {
  type ClosedDraft,
  ClosedDraftSchema,
  changeClosedTasks,
  type TabKind,
  type TaskGroup,
  TaskGroupSchema,
  terminalSessionIds,
  type WorkspaceFileType,
  type WorkspaceTab,
  WorkspaceTabSchema,
} from '../workspace-record.ts'
import { clampBrowserTitle, hasLogin, parseHttpUrl, webHostName } from './browser-address.ts'
import { isDraftableKind, TASK_KINDS, taskKindForFileType } from './task-kinds.ts'

/**
 * Rules over the list of Tasks. Each answers new values and keeps unchanged Tasks the same objects, so that
 * callers see by comparing whether anything changed.
 */

/** Removes what belongs to other kinds of Task only. */
export function normalizeWorkspaceTab(tab: WorkspaceTab): WorkspaceTab {
  const { terminalLayout, browserPageReadIdentity, browserPageTitle, browserTitleMode, ...common } = tab
  if (tab.kind === 'browser') {
    const browser: WorkspaceTab = { ...common, browserTitleMode: browserTitleMode ?? 'auto' }
    if (browserPageReadIdentity !== undefined) browser.browserPageReadIdentity = browserPageReadIdentity
    if (browserPageTitle !== undefined) browser.browserPageTitle = browserPageTitle
    if (tab.url && hasLogin(tab.url)) browser.url = parseHttpUrl(tab.url) ?? undefined
    return browser
  }
  return tab.kind === 'terminal' && terminalLayout ? { ...common, terminalLayout } : common
}

/**
 * A Task as it may be stored. One that the store refuses would stop every save of the project, so a field that
 * came out wrong (a favicon that is no address, an unreadable date) is left behind instead.
 */
export function storableTab(tab: WorkspaceTab): WorkspaceTab {
  const candidate = withoutRefusedFields(WorkspaceTabSchema, normalizeWorkspaceTab(tab))
  if (typeof candidate.title !== 'string') candidate.title = ''
  return candidate
}

/** The same for a group. */
export function storableGroup(group: TaskGroup): TaskGroup {
  return withoutRefusedFields(TaskGroupSchema, group)
}

/** The same for what was closed. What can't be stored at all is given up: it would take everything else along. */
export function storableClosedDrafts(drafts: readonly ClosedDraft[]): ClosedDraft[] {
  return changeClosedTasks(drafts, tabs => tabs.map(storableTab)).flatMap(draft => {
    const { closedAt, expiresAt, groupSnapshot } = draft
    const storable = withoutRefusedFields(ClosedDraftSchema, {
      ...draft,
      closedAt: isoTime(closedAt),
      expiresAt: isoTime(expiresAt),
      ...(groupSnapshot && { groupSnapshot: storableGroup(groupSnapshot) }),
    })
    return ClosedDraftSchema.safeParse(storable).success ? [storable] : []
  })
}

/** Other versions and programs write times in other forms. */
function isoTime(text: string): string {
  const time = Date.parse(text)
  return Number.isNaN(time) ? text : new Date(time).toISOString()
}

function withoutRefusedFields<Stored extends object>(schema: z.ZodType<Stored>, value: Stored): Stored {
  const refused = schema.safeParse(value).error?.issues.map(issue => issue.path[0]) ?? []
  if (refused.length === 0) return value
  return Object.fromEntries(Object.entries(value).filter(([field]) => !refused.includes(field))) as Stored
}

/** True for a Task whose content lives only in the project's own data, in no file of the user's. */
export function isUnsavedDraftTask(tab: WorkspaceTab): boolean {
  return !tab.filePath && (tab.sessionAsset !== undefined || isDraftableKind(tab.kind))
}

export function canCopyTask(tab: WorkspaceTab): boolean {
  const { copyable } = TASK_KINDS[tab.kind]
  if (copyable === 'imported') return tab.sessionAsset !== undefined
  return copyable === 'always' || (copyable === 'unsaved' && isUnsavedDraftTask(tab))
}

/** A Task of a file is titled by the file's name, which shows without the endings of the application's own types. */
export function shownTaskTitle(tab: Pick<WorkspaceTab, 'filePath' | 'fileType' | 'title'>): string {
  return tab.filePath ? displayNameWithoutExtension(tab.title, tab.fileType) : tab.title
}

/** The file that a Task shows, for its icon and for the chat. */
export function tabFileDescriptor(
  tab: WorkspaceTab,
): { fileName: string; filePath?: string; fileType?: WorkspaceFileType } | undefined {
  if (tab.kind !== 'preview' && !tab.fileType) return undefined
  const fileName = tab.filePath ?? tab.sessionAsset?.fileName ?? tab.title
  return fileName.trim() ? { fileName, filePath: tab.filePath, fileType: tab.fileType } : undefined
}

/** Changes when a Task comes to show something else: surfaces compare it to tell whether to load again. */
export function taskContentKey(tab: WorkspaceTab): string {
  return JSON.stringify([
    tab.kind,
    tab.projectId ?? null,
    tab.id,
    tab.filePath ?? null,
    tab.sessionAsset?.assetRef ?? null,
  ])
}

/** Stays while a Task keeps its kind: a surface keyed by it survives every other change. */
export function taskIdentityKey(tab: WorkspaceTab): string {
  return JSON.stringify([tab.kind, tab.projectId ?? null, tab.id])
}

/** Ids are `<kind>-<milliseconds>-<counter>`, so the time is known also without `createdAt`. */
export const TASK_ID_TIME_PATTERN = /-(\d{10,})-\d+$/u

export function taskCreatedTime(tab: Pick<WorkspaceTab, 'createdAt' | 'id'>): number {
  const created = tab.createdAt ? Date.parse(tab.createdAt) : Number.NaN
  return Number.isFinite(created) ? created : Number(TASK_ID_TIME_PATTERN.exec(tab.id)?.[1] ?? 0)
}

/** Never negative, and 0 when it can't be told. */
export function taskAgeMs(tab: WorkspaceTab, now = Date.now()): number {
  const created = taskCreatedTime(tab)
  return created === 0 ? 0 : Math.max(0, now - created)
}

export function sortTasksNewestFirst(tabs: readonly WorkspaceTab[]): WorkspaceTab[] {
  return tabs.toSorted((a, b) => taskCreatedTime(b) - taskCreatedTime(a))
}

export function findTask(
  tabs: readonly WorkspaceTab[],
  id: string | null | undefined,
): WorkspaceTab | undefined {
  return tabs.find(tab => tab.id === id)
}

export function canvasTaskId(
  tabs: readonly WorkspaceTab[],
  id: string | null | undefined,
): string | undefined {
  const tab = findTask(tabs, id)
  return tab?.kind === 'canvas' ? tab.id : undefined
}

export function removeTask(tabs: readonly WorkspaceTab[], id: string): WorkspaceTab[] {
  return tabs.filter(tab => tab.id !== id)
}

export function belongsToProject(record: { projectId?: string }, projectId: string): boolean {
  return !record.projectId || record.projectId === projectId
}

/** A Task always has the kind of the file that it shows, whatever was stored. */
export function syncTaskKindWithFile(tab: WorkspaceTab, givenType?: WorkspaceFileType): WorkspaceTab {
  if (!tab.filePath) return tab
  const fileType = givenType ?? tab.fileType ?? fileTypeFromName(tab.filePath)
  const kind = taskKindForFileType(fileType)
  if (!kind || (tab.fileType === fileType && tab.kind === kind)) return tab
  const { browserPageReadIdentity, browserPageTitle, browserTitleMode, faviconUrl, url, ...kept } = tab
  return { ...kept, kind, fileType }
}

/** The Tasks of a stored record as the page works with them. */
export function normalizeProjectTasks(
  tabs: readonly WorkspaceTab[] | undefined,
  projectId: string,
): WorkspaceTab[] {
  return (tabs ?? []).map(stored => {
    const tab = syncTaskKindWithFile(stored)
    const browserTitleMode = tab.kind === 'browser' ? (tab.browserTitleMode ?? 'auto') : undefined
    return browserTitleMode ? { ...tab, browserTitleMode, projectId } : { ...tab, projectId }
  })
}

function updateTask(
  tabs: readonly WorkspaceTab[],
  id: string,
  update: (tab: WorkspaceTab) => WorkspaceTab,
): WorkspaceTab[] {
  return tabs.map(tab => (tab.id === id ? update(tab) : tab))
}

/** Turns a Task into one of another kind in place. Only its place and age stay. */
export function convertTask(
  tabs: readonly WorkspaceTab[],
  id: string,
  kind: TabKind,
  values: {
    title: string
    agentDriverId?: AgentDriverId
    agentInitialPrompt?: string
    status?: WorkspaceTab['status']
    url?: string
  },
): WorkspaceTab[] {
  return updateTask(tabs, id, old => {
    const tab: WorkspaceTab = { id, kind, title: values.title }
    if (old.pinned) tab.pinned = true
    if (old.projectId) tab.projectId = old.projectId
    if (old.createdAt) tab.createdAt = old.createdAt
    if (kind === 'agent' && values.agentDriverId) tab.agentDriverId = values.agentDriverId
    if (kind === 'agent' && values.agentInitialPrompt) tab.agentInitialPrompt = values.agentInitialPrompt
    if (values.url) tab.url = values.url
    if (values.status) tab.status = values.status
    return normalizeWorkspaceTab(tab)
  })
}

export interface BrowserPageMetadata {
  browserPageReadIdentity?: string
  faviconUrl?: string
  title?: string
  url?: string
}

/** Takes over what a browser Task's page says about itself. A title that the user gave stays. */
export function applyBrowserPageMetadata(
  tabs: readonly WorkspaceTab[],
  id: string,
  page: BrowserPageMetadata,
): WorkspaceTab[] {
  return updateTask(tabs, id, tab => {
    if (tab.kind !== 'browser') return tab
    const next = { ...tab }
    if (page.browserPageReadIdentity !== undefined)
      next.browserPageReadIdentity = page.browserPageReadIdentity
    const title = clampBrowserTitle(page.title)
    if (title) {
      next.browserPageTitle = title
      if (tab.browserTitleMode !== 'custom') next.title = title
    }
    if (page.url !== undefined) next.url = page.url
    if (page.faviconUrl !== undefined) next.faviconUrl = page.faviconUrl || undefined
    const changed = (Object.keys(next) as (keyof WorkspaceTab)[]).some(field => next[field] !== tab[field])
    return changed ? next : tab
  })
}

/** An empty title gives the naming back to the page. */
export function applyBrowserTitle(tab: WorkspaceTab, title: string): WorkspaceTab {
  const custom = clampBrowserTitle(title)
  const browserTitleMode = custom ? 'custom' : 'auto'
  const shown =
    custom ?? clampBrowserTitle(tab.browserPageTitle) ?? clampBrowserTitle(webHostName(tab.url)) ?? 'Browser'
  if (tab.title === shown && tab.browserTitleMode === browserTitleMode) return tab
  return { ...tab, title: shown, browserTitleMode }
}

export function renameTask(tabs: readonly WorkspaceTab[], id: string, title: string): WorkspaceTab[] {
  return updateTask(tabs, id, tab => {
    if (tab.kind === 'browser') return applyBrowserTitle(tab, title)
    return title.trim() === '' || title === tab.title ? tab : { ...tab, title }
  })
}

/** The title itself, else the first free of "<title> (2)", "<title> (3)" and so on. */
export function uniqueTaskTitle(
  tabs: readonly WorkspaceTab[],
  exceptId: string | undefined,
  title: string,
): string {
  const taken = new Set(tabs.filter(tab => tab.id !== exceptId).map(tab => tab.title.trim()))
  if (!taken.has(title.trim())) return title
  for (let count = 2; ; count += 1) {
    const candidate = `${title} (${count})`
    if (!taken.has(candidate)) return candidate
  }
}

export function setTerminalTaskStatus(
  tabs: readonly WorkspaceTab[],
  id: string,
  status: 'exited' | 'running',
): WorkspaceTab[] {
  return updateTask(tabs, id, tab =>
    tab.kind === 'terminal' && tab.status !== status ? { ...tab, status } : tab,
  )
}

export function setTerminalTaskLayout(
  tabs: readonly WorkspaceTab[],
  id: string,
  terminalLayout: TerminalLayout,
): WorkspaceTab[] {
  return updateTask(tabs, id, tab => {
    const same = JSON.stringify(tab.terminalLayout) === JSON.stringify(terminalLayout)
    return tab.kind === 'terminal' && !same ? { ...tab, terminalLayout } : tab
  })
}

/** The nearest Task that stays open: the first one after, else the first one before. */
export function nextTaskAfterClose(
  tabs: readonly WorkspaceTab[],
  id: string,
  closingIds: ReadonlySet<string>,
): WorkspaceTab | null {
  const index = tabs.findIndex(tab => tab.id === id)
  if (index === -1) return null
  const stays = (tab: WorkspaceTab) => tab.id !== id && !closingIds.has(tab.id)
  return tabs.slice(index + 1).find(stays) ?? tabs.slice(0, index).findLast(stays) ?? null
}

/** Two Tasks with one shell would write into each other: what would bring that about isn't reopened. */
export function hasUniqueTerminalSessionIds(tabs: readonly WorkspaceTab[]): boolean {
  const ids = terminalSessionIds(tabs)
  return new Set(ids).size === ids.length
}

/** True when both lists hold the same records in the same order. */
export function sameRecords<Record>(a: readonly Record[], b: readonly Record[]): boolean {
  return a.length === b.length && a.every((record, index) => record === b[index])
}
