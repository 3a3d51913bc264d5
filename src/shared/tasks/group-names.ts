/*
 * Builds the request for a group's name and decides whether the answer may be stored.
 * groupNamingSessions gathers the chats first, since both groupNeedsNaming and groupNamingInput
 * take its result. Whoever asks keeps a GroupNamingSnapshot, and applyGroupNamingResult computes
 * the same values again and writes the name only if they still match. The snapshot's keys are then
 * stored in the group, where groupNeedsNaming later compares them with the present state.
 */
import { z } from 'zod'
import { AGENT_DRIVER_IDS } from '../agent-drivers.ts'
import { cleanTitleText } from '../title-text.ts'
import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import { webHostName } from './browser-address.ts'
import { isDefaultGroupTitle, isDefaultTabTitle } from './default-titles.ts'

/** How a group that nobody named gets a name: what it is made from, when it is due, and whether it still fits. */

export const MAX_GROUP_NAME_LENGTH = 24
const MAX_CONTEXT = 8
const MAX_CONTEXT_LENGTH = 160
export const MAX_FIRST_PROMPT_LENGTH = 400

/**
 * Trimming comes before the length checks, so a text of blanks is refused.
 */
const contextText = z.string().trim().min(1).max(MAX_CONTEXT_LENGTH)

export const GROUP_NAMING_INPUT_SCHEMA = z
  .object({
    currentTitle: contextText.optional(),
    context: z.array(contextText).max(MAX_CONTEXT),
    prompt: z.string().trim().max(MAX_FIRST_PROMPT_LENGTH),
  })
  .refine(({ context, prompt }) => context.length > 0 || prompt !== '', {
    message: 'A group is named from its request or from what it holds.',
  })
export type GroupNamingInput = z.infer<typeof GROUP_NAMING_INPUT_SCHEMA>

export const GroupNamingRequestSchema = z.object({
  input: GROUP_NAMING_INPUT_SCHEMA,
  driverId: z.enum(AGENT_DRIVER_IDS),
})

/**
 * Length is counted in code points, so an emoji outside the basic plane counts as one and not as
 * two. Control characters such as a line break inside the title are refused.
 */
export const GroupNameSchema = z.object({
  title: z
    .string()
    .trim()
    .min(1)
    .refine(title => [...title].length <= MAX_GROUP_NAME_LENGTH && !/[\0-\x1f]/.test(title)),
})
export type GroupName = z.infer<typeof GroupNameSchema>

/** A chat that has a title of its own. */
export interface NamedSession {
  id: string
  title: string
}

const clamp = (text: string, length: number) => cleanTitleText(text).slice(0, length)

/**
 * Follows the order of tabIds, not that of the tabs. An id without a tab is skipped.
 */
const membersOf = (group: TaskGroup, tabs: readonly WorkspaceTab[]) =>
  group.tabIds.flatMap(id => tabs.find(tab => tab.id === id) ?? [])

/** The chats beside the group's pages, and its own chat Tasks. */
export function groupNamingSessions(
  group: TaskGroup,
  tabs: readonly WorkspaceTab[],
  sessions: readonly NamedSession[],
): NamedSession[] {
  const tasks = membersOf(group, tabs).filter(({ kind, title }) => {
    return kind === 'agent' && title.trim() !== '' && !isDefaultTabTitle(title)
  })
  // The prefix keeps a Task's id from being taken for the id of a session in the same list.
  return [...sessions, ...tasks.map(({ id, title }) => ({ id: `agent-tab:${id}`, title }))]
}

/**
 * Sorted and without duplicates, so moving Tasks about within the group doesn't make its name due
 * again.
 */
export function groupResourceIds({ tabIds }: TaskGroup): string[] {
  return [...new Set(tabIds)].sort()
}

export function groupSessionKey(sessions: readonly NamedSession[]): string {
  // Sorting a copy by id makes the key independent of the order of the chats, while a new title
  // for one of them changes it.
  const byId = sessions.toSorted((a, b) => (a.id < b.id ? -1 : 1))
  return JSON.stringify(byId.map(({ id, title }) => [id, title]))
}

/** What the group's web pages call themselves. A page that only has an address says nothing. */
export function groupBrowserTitleKey(group: TaskGroup, tabs: readonly WorkspaceTab[]): string {
  const titles = membersOf(group, tabs).flatMap(({ id, kind, title, url }) => {
    const name = cleanTitleText(title)
    // A page whose title is only its host name is left out, so the key changes once the real title
    // arrives.
    const isTelling =
      kind === 'browser' && name !== '' && !isDefaultTabTitle(name) && name !== webHostName(url)
    return isTelling ? [[id, name]] : []
  })
  return JSON.stringify(titles.sort(([a], [b]) => (a! < b! ? -1 : 1)))
}

export function groupNeedsNaming(
  group: TaskGroup,
  sessions: readonly NamedSession[],
  tabs: readonly WorkspaceTab[],
): boolean {
  if (group.labelState === 'pending') return true
  // Groups without a label state are due only while they carry a default title; any other title is
  // taken as chosen.
  if (group.labelState === undefined) return isDefaultGroupTitle(group.title)
  if (group.labelState === 'manual') return false
  // Only generated names get here. A missing key counts as '[]', which is what an empty list
  // gives, so a group without chats or telling pages isn't due for lack of a key.
  return (
    JSON.stringify(group.labelResourceIds ?? []) !== JSON.stringify(groupResourceIds(group)) ||
    (group.labelSessionKey ?? '[]') !== groupSessionKey(sessions) ||
    (group.labelBrowserTitleKey ?? '[]') !== groupBrowserTitleKey(group, tabs)
  )
}

/** Null while nothing in the group tells what it is about. */
export function groupNamingInput(
  group: TaskGroup,
  tabs: readonly WorkspaceTab[],
  firstPrompt = '',
  sessions: readonly NamedSession[] = [],
): GroupNamingInput | null {
  const members = membersOf(group, tabs)
  const isGenerated = group.labelState === 'generated'
  // The group's title counts as content only if somebody chose it. A generated one would otherwise
  // feed its own successor; it goes into currentTitle instead. The order matters, since the first
  // of equal titles keeps its place.
  const titles = [
    ...(isGenerated || isDefaultGroupTitle(group.title) ? [] : [group.title]),
    ...sessions.map(({ title }) => title),
    ...members.filter(({ kind }) => kind !== 'new-tab' && kind !== 'terminal').map(({ title }) => title),
  ]
  // Cutting at the limit can leave a blank at the end, hence the second trim.
  const telling = titles
    .map(title => clamp(title, MAX_CONTEXT_LENGTH).trim())
    .filter(title => title !== '' && !isDefaultTabTitle(title))
  const context = spread([...new Set(telling)])
  // A renewed name rests on what the group holds now, so the first prompt is left out, and without
  // telling titles there is no request.
  if (isGenerated) {
    const currentTitle = group.title.trim().slice(0, MAX_CONTEXT_LENGTH)
    return context.length > 0 ? { context, prompt: '', ...(currentTitle && { currentTitle }) } : null
  }
  // An empty firstPrompt falls through to the prompt of the first member. A prompt alone is enough
  // for a first name.
  const prompt = clamp(firstPrompt || members[0]?.agentInitialPrompt || '', MAX_FIRST_PROMPT_LENGTH).trim()
  return context.length > 0 || prompt !== '' ? { context, prompt } : null
}

/** At most eight, from the first to the last. */
function spread(titles: readonly string[]): string[] {
  if (titles.length <= MAX_CONTEXT) return [...titles]
  // Both ends are kept and the rest is evenly spaced: 15 titles give the indexes 0, 2, 4 and so on
  // up to 14.
  return Array.from(
    { length: MAX_CONTEXT },
    (_, index) => titles[Math.round((index * (titles.length - 1)) / (MAX_CONTEXT - 1))]!,
  )
}

/** What a name was asked for with. */
export interface GroupNamingSnapshot {
  groupId: string
  projectId: string
  resourceIds: string[]
  /**
   * Made from the result of groupNamingSessions, which includes the group's own chat Tasks;
   * without them it wouldn't match on applying.
   */
  sessionKey: string
  browserTitleKey: string
  title: string
  input: GroupNamingInput
  /**
   * Kept because the input can't be built again from the group and its tabs alone.
   */
  firstPrompt: string
}

/** The groups with the new name, or the same list if the group is no longer what was named. */
export function applyGroupNamingResult({
  groups,
  label,
  now,
  sessions,
  snapshot,
  tabs,
}: {
  groups: TaskGroup[]
  label: GroupName
  now: number
  /** The chats beside the group's pages, as they are by now. */
  sessions: readonly NamedSession[]
  snapshot: GroupNamingSnapshot
  tabs: readonly WorkspaceTab[]
}): TaskGroup[] {
  const group = groups.find(({ id }) => id === snapshot.groupId)
  // A group without a project is accepted for the project of the snapshot.
  if (!group || (group.projectId !== undefined && group.projectId !== snapshot.projectId)) return groups
  const named = groupNamingSessions(group, tabs, sessions)
  const input = groupNamingInput(group, tabs, snapshot.firstPrompt, named)
  // Asking takes time, in which the user may have named the group or changed its members.
  // groupNeedsNaming turns down a manual name. Comparing the inputs as JSON works because one
  // function builds both, with their keys in the same order.
  const isSame =
    groupNeedsNaming(group, named, tabs) &&
    group.title === snapshot.title &&
    groupBrowserTitleKey(group, tabs) === snapshot.browserTitleKey &&
    groupSessionKey(named) === snapshot.sessionKey &&
    JSON.stringify(groupResourceIds(group)) === JSON.stringify(snapshot.resourceIds) &&
    JSON.stringify(input) === JSON.stringify(snapshot.input)
  if (!isSame) return groups
  const next: TaskGroup = {
    ...group,
    title: label.title,
    labelState: 'generated',
    labelResourceIds: snapshot.resourceIds,
    labelBrowserTitleKey: snapshot.browserTitleKey,
    labelSessionKey: snapshot.sessionKey,
    labelCheckedAt: now,
  }
  // Other groups keep their identity.
  return groups.map(other => (other === group ? next : other))
}
