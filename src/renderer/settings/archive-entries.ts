/*
 * Turns flat lists of archived chats and closed Tasks into what the archive shows: groups by
 * project, counts, expiry texts and the wording of delete confirmations. groupArchive filters by
 * title first and groups afterwards, so the order and the counts reflect the matches alone. The
 * functions work on the data passed to them and neither load nor change anything.
 */
import type { SavedConversation } from '../../shared/conversation.ts'
import { normalizeGlobalSearchText } from '../../shared/file-search.ts'
import type { RestorableDraftRow } from '../../shared/tasks/closed-drafts.ts'
import type { TabKind } from '../../shared/workspace-record.ts'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'

/** What the Archive page lists: archived chats and closed Tasks that still hold content, by project. */

interface ArchiveOrigin {
  projectId: string
  projectPath: string
  projectTitle: string
}
export type ArchivedChat = ArchiveOrigin & { conversation: SavedConversation }
export type ClosedTask = ArchiveOrigin & RestorableDraftRow

export interface ArchiveLists {
  chats: readonly ArchivedChat[]
  tasks: readonly ClosedTask[]
}

/**
 * Holds the matching entries of one project, and at least one of them: a project without a match
 * gets no group.
 */
export interface ArchiveGroup extends ArchiveLists {
  projectId: string
  projectTitle: string
}

/** The kinds that have another name here. */
const ARCHIVED_NAMES: { readonly [Kind in TabKind]?: string } = {
  'design-system': 'Design system',
  'multi-table': 'Table',
  'new-tab': 'Task',
  preview: 'Imported file',
}

/**
 * The names above win; a kind without one there uses its general name.
 */
export function archivedKindName(kind: TabKind): string {
  return ARCHIVED_NAMES[kind] ?? TASK_KIND_LOOKS[kind].name
}

/**
 * Falls back to the last update where no archive time is recorded.
 */
export function archivedAt({ conversation }: ArchivedChat): string {
  return conversation.archivedAt ?? conversation.updatedAt
}

/** The project that was archived from last comes first. */
export function groupArchive({ chats, tasks }: ArchiveLists, query: string): ArchiveGroup[] {
  // Query and titles are normalized alike so that they can be compared. An empty query becomes an
  // empty string, which is part of every title, so nothing is filtered out.
  const search = normalizeGlobalSearchText(query).trim()
  const fits = (title: string) => normalizeGlobalSearchText(title).includes(search)
  const found = {
    chats: chats.filter(({ conversation }) => fits(conversation.title)),
    tasks: tasks.filter(({ title }) => fits(title)),
  }
  // Date.parse gives NaN for an unreadable time, and one NaN would make Math.max and the sort
  // below useless. Zero makes such an entry the oldest instead.
  const timeOf = (text: string) => Date.parse(text) || 0
  // The set keeps one id per project, in the order of first appearance. As sorting is stable,
  // projects with equal times stay in that order.
  return [...new Set([...found.chats, ...found.tasks].map(entry => entry.projectId))]
    .map(projectId => {
      const isOwn = (entry: ArchiveOrigin) => entry.projectId === projectId
      const own = { chats: found.chats.filter(isOwn), tasks: found.tasks.filter(isOwn) }
      const times = [...own.chats.map(archivedAt), ...own.tasks.map(task => task.closedAt)].map(timeOf)
      // The id was taken from a found entry, so at least one of the two lists has a first element.
      const { projectTitle } = (own.chats[0] ?? own.tasks[0])!
      return { group: { ...own, projectId, projectTitle }, latest: Math.max(...times) }
    })
    .sort((a, b) => b.latest - a.latest)
    .map(({ group }) => group)
}

/**
 * Zero gives an empty array, which flat removes: 2 chats and 0 Tasks read “2 chats”, with no
 * separator left over.
 */
const counted = (count: number, noun: string) =>
  count === 0 ? [] : `${count} ${noun}${count === 1 ? '' : 's'}`

export function archiveGroupCounts({ chats, tasks }: ArchiveLists): string {
  return [counted(chats.length, 'chat'), counted(tasks.length, 'Task')].flat().join(' · ')
}

const DAY_MS = 24 * 60 * 60 * 1000

export function expiryText(expiresAt: string, now = Date.now()): string {
  // Rounds up, so 30 minutes give 1 day and 49 hours give 3. A time that has passed is held at 0
  // and reads “Expires today”.
  const days = Math.max(0, Math.ceil((Date.parse(expiresAt) - now) / DAY_MS))
  return days === 0 ? 'Expires today' : `Expires in ${days} day${days === 1 ? '' : 's'}`
}

/** What has to be confirmed before it is gone for good. */
export type ArchiveDeletion =
  { kind: 'all'; count: number } | { kind: 'entry'; chat: ArchivedChat } | { kind: 'task'; task: ClosedTask }

/**
 * Picks the wording by what is deleted: all chats, one chat, or one Task. A chat archived with its
 * workspace is called an agent session in the description.
 */
export function deletionTexts(deletion: ArchiveDeletion): {
  action: string
  description: string
  title: string
} {
  if (deletion.kind === 'all') {
    const { count } = deletion
    return {
      action: 'Delete all chats',
      description: `This will permanently delete ${count} archived chats across all projects, including their saved Corvana history. This action cannot be undone.`,
      title: `Permanently delete ${count} archived chats?`,
    }
  }
  if (deletion.kind === 'entry') {
    const what = deletion.chat.conversation.archivedWorkspace ? 'agent session' : 'chat'
    return {
      action: 'Delete chat',
      description: `This will permanently delete the archived ${what} and its saved Corvana history. This action cannot be undone.`,
      title: 'Permanently delete archived chat?',
    }
  }
  const { kind, memberCount } = deletion.task
  // A closed entry with several members is described as a group; a single one is called by the
  // name of its kind.
  return memberCount > 1
    ? {
        action: 'Delete group',
        description: 'This deletes the saved content of every Task in the group, and it cannot be undone.',
        title: 'Permanently delete this group?',
      }
    : {
        action: 'Delete Task',
        description: 'This deletes the content the closed Task still holds, and it cannot be undone.',
        title: `Permanently delete this ${archivedKindName(kind).toLowerCase()}?`,
      }
}
