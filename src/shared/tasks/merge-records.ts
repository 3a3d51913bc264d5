import { isEqual, mergeLists, mergeMembers, mergeOrder, type Versions } from '../merge-lists.ts'
import { type PinnedFileEntry, readPinnedEntries, writePinnedEntries } from '../pinned-files.ts'
import {
  type ClosedDraft,
  changeClosedTasks,
  closedDraftKey,
  closedDraftTabs,
  type TaskGroup,
  type WorkspaceRecord,
  type WorkspaceTab,
} from '../workspace-record.ts'
import {
  hasTaskSidebarOrder,
  LOOSE_TAB_ORDER_KEY,
  readLooseTabOrder,
  readTaskSidebarOrder,
  type WorkspaceLayout,
  withTaskSidebarOrder,
} from './sidebar-order.ts'
import { groupOfTask } from './task-groups.ts'
import { hasUniqueTerminalSessionIds } from './task-model.ts'

type TaskLists = Pick<WorkspaceRecord, 'closedDrafts' | 'groups' | 'layout' | 'tabs'>

/**
 * Two applications, or two machines through a synchronised folder, may work on one project. This brings together what
 * both have made of the Tasks since `base`: of each Task its place, its name and whatever else is known of it by itself.
 * Answers `mine` when nothing of theirs is new.
 */
export function mergeRecords<Record extends TaskLists>(
  base: TaskLists,
  mine: Record,
  theirs: TaskLists,
): Record {
  const versions = { base, mine, theirs }
  const tasks = mergedTasks(versions)
  const isOpen = (id: string) => tasks.get(id)?.draft === undefined && tasks.has(id)
  const groups = mergedGroups(versions, isOpen)
  const open = mergeOrder(each(versions, ({ tabs = [] }) => tabs)).filter(({ id }) => isOpen(id))
  const merged = {
    closedDrafts: mergedDrafts(versions, tasks),
    groups,
    layout: mergedLayout(versions),
    tabs: withoutTwins(
      open.map(({ id }) => tasks.get(id)!.tab),
      groups,
      mine.tabs ?? [],
    ),
  }
  const changes = Object.entries(merged).filter(([list, value]) => {
    const before = mine[list as keyof TaskLists]
    return !isEqual(value, before ?? [])
  })
  return changes.length === 0 ? mine : { ...mine, ...Object.fromEntries(changes) }
}

function each<From, To>(versions: Versions<From>, read: (version: From) => To): Versions<To> {
  return { base: read(versions.base), mine: read(versions.mine), theirs: read(versions.theirs) }
}

/** A Task, and what it was closed with unless it is open. */
interface PlacedTask {
  tab: WorkspaceTab
  draft?: ClosedDraft
}

function placedTasks({ closedDrafts = [], tabs = [] }: TaskLists): Map<string, PlacedTask> {
  const closed = closedDrafts.flatMap(draft => closedDraftTabs(draft).map(tab => ({ draft, tab })))
  return new Map([...closed.reverse(), ...tabs.map(tab => ({ tab }))].map(task => [task.tab.id, task]))
}

function nameOfDraft(draft: ClosedDraft): string {
  return JSON.stringify([closedDraftKey(draft), draft.closedAt, draft.expiresAt])
}

function placeOf(task: PlacedTask | undefined): string | undefined {
  return task?.draft ? nameOfDraft(task.draft) : task && 'open'
}

/** Whoever closed, reopened or deleted a Task decides. Where both did, it stays where it can be found best. */
function mergedTasks(versions: Versions<TaskLists>): Map<string, PlacedTask> {
  const { base, mine, theirs } = each(versions, placedTasks)
  const merged = new Map<string, PlacedTask>()
  for (const id of new Set([...mine.keys(), ...theirs.keys()])) {
    const [before, own, other] = [base.get(id), mine.get(id), theirs.get(id)]
    const [placeBefore, ownPlace, otherPlace] = [before, own, other].map(placeOf)
    const opened = [own, other].find(task => task && !task.draft)
    const both = opened ?? own ?? other
    const placed = ownPlace === placeBefore ? other : otherPlace === placeBefore ? own : both
    if (!placed) continue
    const tab =
      own && other
        ? mergeMembers({ base: before?.tab ?? other.tab, mine: own.tab, theirs: other.tab })
        : placed.tab
    merged.set(id, placed.draft ? { draft: placed.draft, tab } : { tab })
  }
  return merged
}

function mergedDrafts(versions: Versions<TaskLists>, tasks: ReadonlyMap<string, PlacedTask>): ClosedDraft[] {
  const named = each(versions, ({ closedDrafts = [] }) =>
    closedDrafts.map(draft => ({ draft, id: nameOfDraft(draft) })),
  )
  const drafts = mergeOrder(named).flatMap(({ draft, id }) =>
    changeClosedTasks([draft], tabs =>
      tabs.flatMap(tab => {
        const task = tasks.get(tab.id)
        return placeOf(task) === id ? task!.tab : []
      }),
    ),
  )
  return drafts.filter(draft => closedDraftTabs(draft).length > 0)
}

function mergedGroups(versions: Versions<TaskLists>, isOpen: (tabId: string) => boolean): TaskGroup[] {
  const lists = each(versions, ({ groups = [] }) => groups)
  const isDeleted = ({ id }: TaskGroup) =>
    [lists.mine, lists.theirs].some(groups => !groups.some(group => group.id === id)) &&
    lists.base.some(group => group.id === id)
  const merged = mergeLists(lists, group => ({
    ...mergeMembers(group),
    tabIds: mergeIds(each(group, ({ tabIds }) => tabIds)),
  }))
  // Both may have moved a Task, each into another group.
  const grouped = new Set<string>()
  const isFree = (id: string) => isOpen(id) && !grouped.has(id) && grouped.add(id)
  return merged
    .map(group => ({ ...group, tabIds: group.tabIds.filter(isFree) }))
    .filter(group => group.tabIds.length > 0 || !isDeleted(group))
}

function mergeIds(versions: Versions<readonly string[]>): string[] {
  const items = each(versions, ids => ids.map(id => ({ id })))
  return mergeLists(items, ({ mine }) => mine).map(({ id }) => id)
}

/** What else stands there, such as the section of the sidebar, belongs to the window. */
function mergedLayout(versions: Versions<TaskLists>): WorkspaceLayout {
  const layouts = each(versions, ({ layout }) => layout)
  const { mine, theirs } = layouts
  let merged = { ...theirs, ...mine }
  if (hasTaskSidebarOrder(merged)) {
    const orders = each(layouts, layout => readTaskSidebarOrder(layout) ?? { pinned: [], regular: [] })
    merged = withTaskSidebarOrder(merged, {
      pinned: mergeIds(each(orders, order => order.pinned)),
      regular: mergeIds(each(orders, order => order.regular)),
    })
  }
  if (LOOSE_TAB_ORDER_KEY in merged) merged[LOOSE_TAB_ORDER_KEY] = mergeIds(each(layouts, readLooseTabOrder))
  const pinned = each(layouts, layout =>
    readPinnedEntries(layout).map((entry): PinnedFileEntry & { id: string } => ({
      ...entry,
      id: entry.path,
    })),
  )
  const entries = mergeLists(pinned, mergeMembers)
  return isEqual(entries, pinned.mine) ? merged : writePinnedEntries(merged, entries)
}

/**
 * Leaves out their second Task of a file that I have open in the same place, and their terminals where two Tasks would
 * have one shell, which makes a record that can't be stored.
 */
function withoutTwins(
  tabs: readonly WorkspaceTab[],
  groups: readonly TaskGroup[],
  own: readonly WorkspaceTab[],
): WorkspaceTab[] {
  const ownTabs = new Map(own.map(tab => [tab.id, tab]))
  if (tabs.every(tab => ownTabs.has(tab.id)) && hasUniqueTerminalSessionIds(tabs)) return [...tabs]
  const placeOfFile = ({ filePath, id }: WorkspaceTab) =>
    JSON.stringify([filePath, groupOfTask(groups, id)?.id])
  const ownFiles = new Set(tabs.filter(({ filePath, id }) => filePath && ownTabs.has(id)).map(placeOfFile))
  const single = tabs.filter(tab => ownTabs.has(tab.id) || !ownFiles.has(placeOfFile(tab)))
  if (hasUniqueTerminalSessionIds(single)) return single
  return single.flatMap(tab => (tab.kind === 'terminal' ? (ownTabs.get(tab.id) ?? []) : tab))
}
