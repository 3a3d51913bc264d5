import path from 'node:path'
import { z } from 'zod'
import { rebasePath } from '../../shared/file-paths.ts'
import { changePinnedEntries, rebasePinnedEntries } from '../../shared/pinned-files.ts'
import { CLOSED_DRAFT_HISTORY_LIMIT } from '../../shared/tasks/closed-drafts.ts'
import { isTerminalLayout } from '../../shared/terminal-layout.ts'
import {
  type ClosedDraft,
  changeClosedTasks,
  closedDraftKey,
  closedDraftTabs,
  GroupIconSchema,
  SessionAssetSchema,
  TAB_KINDS,
  type TaskGroup,
  terminalSessionIds,
  WORKSPACE_FILE_TYPES,
  type WorkspaceRecord,
  type WorkspaceTab,
} from '../../shared/workspace-record.ts'
import { InvalidRecordError, NewerRecordError } from '../base/stored-json.ts'
import { projectDataDirectoryOf } from '../base/workspace-paths.ts'
import { readRecordOrCopy, writeRecordAndCopy } from './project-directory.ts'
import type { ProjectLock } from './project-lock.ts'
import { assertTabId } from './tab-data.ts'

/** The workspace record as its file holds it. */
export interface StoredWorkspaceRecord extends WorkspaceRecord {
  /** The folder at the last save: file paths are absolute, and follow the folder when it moves. */
  workspaceRootPath?: string
}

/*
 * The file's own rules. They are looser than those for pages, because a file may come from another version: only what
 * would break the workspace is refused, and unknown fields are kept.
 */

const storedText = z.string().min(1)
const parsableTime = z.string().refine(text => Number.isFinite(Date.parse(text)), 'Expected a time.')

const StoredTabSchema = z
  .looseObject({
    id: storedText,
    kind: z.enum(TAB_KINDS),
    title: z.string(),
    projectId: z.string().optional(),
    filePath: z.string().optional(),
    fileType: z.enum(WORKSPACE_FILE_TYPES).optional(),
    sessionAsset: SessionAssetSchema.extend({ fileName: storedText }).optional(),
    browserPageTitle: z.string().max(320).optional(),
    browserTitleMode: z.enum(['auto', 'custom']).optional(),
    terminalLayout: z.custom(isTerminalLayout, 'Invalid terminal layout.').optional(),
  })
  .refine(
    tab =>
      tab.kind === 'browser' || (tab.browserPageTitle === undefined && tab.browserTitleMode === undefined),
    'Only browser Tasks have a page title.',
  )
  .refine(
    tab => tab.kind === 'terminal' || tab.terminalLayout === undefined,
    'Only terminal Tasks have a terminal layout.',
  )

const StoredGroupSchema = z.looseObject({
  id: storedText,
  title: z.string(),
  tabIds: z.array(storedText),
  projectId: storedText.optional(),
  icon: GroupIconSchema.optional(),
  reservedForAgentTabId: storedText.optional(),
  labelState: z.enum(['pending', 'generated', 'manual']).optional(),
  labelResourceIds: z.array(storedText).optional(),
  labelSessionKey: z.string().optional(),
  labelBrowserTitleKey: z.string().optional(),
  labelCheckedAt: z.number().min(0).optional(),
})

const StoredDraftSchema = z
  .looseObject({
    closedAt: parsableTime,
    expiresAt: parsableTime,
    groupId: z.string().optional(),
    tab: StoredTabSchema.optional(),
    groupSnapshot: StoredGroupSchema.optional(),
    tabs: z.array(StoredTabSchema).optional(),
  })
  .refine(
    draft => draft.tab !== undefined || (draft.groupSnapshot !== undefined && draft.tabs !== undefined),
    'A closed history item must contain a tab or a group snapshot.',
  )

export const StoredWorkspaceSchema = z
  .looseObject({
    schemaVersion: z.literal(1),
    // The Windows rule accepts both forms: a project may come from another kind of machine.
    workspaceRootPath: z.string().refine(path.win32.isAbsolute, 'Expected an absolute path.').optional(),
    activeTabId: z.string().nullable(),
    activeGroupId: storedText.optional(),
    tabs: z.array(StoredTabSchema).optional(),
    groups: z.array(StoredGroupSchema).optional(),
    closedDrafts: z.array(StoredDraftSchema).optional(),
    layout: z.record(z.string(), z.unknown()),
  })
  .refine(
    record => allDifferent(terminalSessionIds((record.tabs ?? []) as WorkspaceTab[])),
    'Terminal session ids must be unique.',
  ) as unknown as z.ZodType<StoredWorkspaceRecord>

function workspaceFile(workspacePath: string): string {
  return path.join(projectDataDirectoryOf(workspacePath), 'workspace.json')
}

export async function readWorkspaceRecord(workspacePath: string): Promise<StoredWorkspaceRecord | undefined> {
  const name = 'This workspace'
  try {
    return await readRecordOrCopy(workspaceFile(workspacePath), StoredWorkspaceSchema, name)
  } catch (error) {
    // Its copy has them as well, or that would have taken its place: no program has written nonsense there.
    throw error instanceof InvalidRecordError && hasOnlyUnknownKinds(error)
      ? new NewerRecordError(name)
      : error
  }
}

/** A newer version may have Tasks of more kinds in a record of the same form. */
function hasOnlyUnknownKinds({ cause }: InvalidRecordError): boolean {
  return cause instanceof z.ZodError && cause.issues.every(({ path: place }) => place.at(-1) === 'kind')
}

/** Refuses a record that could not be read again: one bad save would lock the user out of the project. */
export function assertStorableWorkspace(workspacePath: string, record: StoredWorkspaceRecord): void {
  const { error } = StoredWorkspaceSchema.safeParse(record)
  if (error) throw new InvalidRecordError(workspaceFile(workspacePath), error)
  for (const tab of record.tabs ?? []) assertTabId(tab.id)
}

export async function writeWorkspaceRecord(
  lock: ProjectLock,
  workspacePath: string,
  record: StoredWorkspaceRecord,
): Promise<void> {
  assertStorableWorkspace(workspacePath, record)
  await writeRecordAndCopy(lock, workspacePath, workspaceFile(workspacePath), record)
}

function allDifferent(values: readonly string[]): boolean {
  return new Set(values).size === values.length
}

/** Brings each group's project in line with its Tasks. The same record comes back when nothing changed. */
export function withGroupProjectIds<T extends WorkspaceRecord>(record: T): T {
  const projectOfTab = new Map(record.tabs?.map(tab => [tab.id, tab.projectId]))
  let changed = false
  const groups = record.groups?.map((group): TaskGroup => {
    const projectIds = new Set(
      group.tabIds.map(id => projectOfTab.get(id)).filter(id => id !== undefined && id !== ''),
    )
    const [projectId] = projectIds
    if (projectIds.size !== 1 || group.projectId === projectId) return group
    changed = true
    return { ...group, projectId }
  })
  return changed ? { ...record, groups } : record
}

/** Lets the absolute paths of Tasks and pinned files follow a workspace folder that was moved. */
export function rebaseFilePaths(
  record: StoredWorkspaceRecord,
  registeredRoot: string | undefined,
  newRoot: string,
): StoredWorkspaceRecord {
  const oldRoot = record.workspaceRootPath ?? registeredRoot
  const rebased = { ...record, workspaceRootPath: newRoot }
  if (oldRoot === undefined || oldRoot === newRoot) return rebased
  const rebase = (tab: WorkspaceTab): WorkspaceTab =>
    tab.filePath === undefined ? tab : { ...tab, filePath: rebasePath(tab.filePath, oldRoot, newRoot) }
  return {
    ...rebased,
    layout: changePinnedEntries(record.layout, entries => rebasePinnedEntries(entries, oldRoot, newRoot)),
    ...(record.tabs && { tabs: record.tabs.map(rebase) }),
    ...(record.closedDrafts && {
      closedDrafts: changeClosedTasks(record.closedDrafts, tabs => tabs.map(rebase)),
    }),
  }
}

/** The closed Tasks that stay restorable, newest first. What is not kept here loses its data at the same save. */
export function keptClosedDrafts(
  drafts: readonly ClosedDraft[],
  openTabs: readonly WorkspaceTab[],
  now: Date,
): ClosedDraft[] {
  const openIds = new Set(openTabs.map(tab => tab.id))
  const keys = new Set<string>()
  const sessionIds = new Set(terminalSessionIds(openTabs))
  return drafts
    .filter(
      draft =>
        // An unparsable time is never later than now.
        Date.parse(draft.expiresAt) > now.getTime() &&
        !closedDraftTabs(draft).some(tab => openIds.has(tab.id)),
    )
    .sort((a, b) => (a.closedAt === b.closedAt ? 0 : a.closedAt > b.closedAt ? -1 : 1))
    .filter(draft => {
      const key = closedDraftKey(draft)
      const sessions = terminalSessionIds(closedDraftTabs(draft))
      if (key === undefined || keys.has(key)) return false
      if (!allDifferent(sessions) || sessions.some(id => sessionIds.has(id))) return false
      keys.add(key)
      for (const id of sessions) sessionIds.add(id)
      return true
    })
    .slice(0, CLOSED_DRAFT_HISTORY_LIMIT)
}
