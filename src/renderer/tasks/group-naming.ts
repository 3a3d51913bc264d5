/*
 * Asks an agent for titles of the open project's groups and writes them into the workspace. Any
 * change of groups, Tasks, chat context or installed agents leads to look, which works out for
 * each group what a name would be made from and turns that into a key. A new key replaces the
 * group's watch and starts its wait again; an unchanged one leaves it running. When the wait is
 * over, the request goes through one serial queue, and store applies the answer unless the watch
 * was cancelled meanwhile.
 */
import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { retryOnce } from '../../shared/retry-once.ts'
import { chatScopeKey } from '../../shared/tasks/chat-scope.ts'
import {
  applyGroupNamingResult,
  type GroupNamingSnapshot,
  groupBrowserTitleKey,
  groupNamingInput,
  groupNamingSessions,
  groupNeedsNaming,
  groupResourceIds,
  groupSessionKey,
} from '../../shared/tasks/group-names.ts'
import type { TaskGroup } from '../../shared/workspace-record.ts'
import { fallbackInstalledDriver, readDefaultAgentDriver } from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { ipc } from '../base/ipc.ts'
import {
  getWorkspace,
  type OpenWorkspace,
  subscribeWorkspace,
  updateWorkspace,
} from '../workspace/workspace-store.ts'
import { groupNamingContext } from './group-naming-context.ts'

/** A new group is left to settle: Tasks often come one after the other. */
const GROUP_NAMING_FIRST_DELAY_MS = 5_000
const GROUP_NAMING_REGENERATE_DELAY_MS = 30_000
/**
 * Counted from labelCheckedAt. For a generated name checked 40 s ago, 80 s remain, which outweighs
 * the 30 s of settling; after 90 s the settling decides.
 */
const MIN_SPACING_MS = 120_000
const MAX_REMEMBERED_ATTEMPTS = 100

interface Attempt {
  driverId: AgentDriverId
  snapshot: GroupNamingSnapshot
}

interface Watch {
  /** What the last attempt was made from. The same is not asked twice. */
  key: string
  cancel: () => void
}

const scopeOf = (group: TaskGroup, projectId: string) => chatScopeKey(group, projectId, '')

/** Everything that a name depends on, or nothing where none is due. */
function attemptFor(workspace: OpenWorkspace, group: TaskGroup): Attempt | undefined {
  const { projectId, tabs } = workspace
  if (!group.title) return undefined
  const { drivers, firstPrompts, titles } = groupNamingContext.get()
  const scope = scopeOf(group, projectId)
  const sessions = groupNamingSessions(group, tabs, titles.get(scope) ?? [])
  if (!groupNeedsNaming(group, sessions, tabs)) return undefined
  const firstPrompt = firstPrompts.get(scope) ?? ''
  const input = groupNamingInput(group, tabs, firstPrompt, sessions)
  if (!input) return undefined
  const chatTask = tabs.find(({ id, kind }) => kind === 'agent' && group.tabIds.includes(id))
  const taskDriver = chatTask && drivers.get(chatScopeKey(undefined, projectId, chatTask.id))
  const chatDriver = drivers.get(scope)
  // A first prompt was reported under the group's own scope, so the driver reported there goes
  // first. Without one, the driver of the chat among the members does. The agent stored with that
  // chat, the default and 'codex' follow in turn.
  const wanted =
    (firstPrompt ? (chatDriver ?? taskDriver) : (taskDriver ?? chatDriver)) ??
    chatTask?.agentDriverId ??
    readDefaultAgentDriver() ??
    'codex'
  return {
    driverId: fallbackInstalledDriver(wanted, agentDirectory.snapshot.get().drivers),
    snapshot: {
      groupId: group.id,
      projectId,
      resourceIds: groupResourceIds(group),
      sessionKey: groupSessionKey(sessions),
      browserTitleKey: groupBrowserTitleKey(group, tabs),
      title: group.title,
      input,
      firstPrompt,
    },
  }
}

function store(snapshot: GroupNamingSnapshot, title: string): void {
  updateWorkspace(snapshot.projectId, ({ groups, renameRequest, tabs }) => {
    // The field that the user types in would show it in place of his own text.
    if (renameRequest?.kind === 'group' && renameRequest.id === snapshot.groupId) return {}
    // The snapshot keeps only the id of the group. The key has to equal the one from scopeOf, or
    // the sessions aren't found.
    const scope = chatScopeKey({ id: snapshot.groupId }, snapshot.projectId, '')
    const sessions = groupNamingContext.get().titles.get(scope) ?? []
    const label = { title }
    return { groups: applyGroupNamingResult({ groups, label, now: Date.now(), sessions, snapshot, tabs }) }
  })
}

/**
 * Names the open project's groups that nobody named: a while after a group has settled, one group after the other.
 * Answers the function that ends it.
 */
export function followGroupNames(): () => void {
  const watches = new Map<string, Watch>()
  // Keys that got an answer, even an empty one. They outlive their watches, so a group that
  // returns to an earlier state isn't asked about again.
  const attempted = new Set<string>()
  const requests = new SerialQueue()
  let seen: Pick<OpenWorkspace, 'groups' | 'projectId' | 'tabs'> | undefined

  const stopWatching = (groupId: string) => {
    watches.get(groupId)?.cancel()
    watches.delete(groupId)
  }

  const schedule = (group: TaskGroup, key: string, { driverId, snapshot }: Attempt) => {
    const settling =
      group.labelState === 'generated' ? GROUP_NAMING_REGENERATE_DELAY_MS : GROUP_NAMING_FIRST_DELAY_MS
    const earliest = group.labelCheckedAt === undefined ? 0 : group.labelCheckedAt + MIN_SPACING_MS
    const request = new AbortController()
    const { signal } = request
    // The signal is checked twice: the group may have changed while this waited in the queue, or
    // while the agent was answering. An aborted attempt isn't remembered and can be made again.
    const ask = async () => {
      if (signal.aborted) return
      const generate = () => ipc.client.groupNaming.generate({ driverId, input: snapshot.input }, { signal })
      const name = await retryOnce(generate, () => !signal.aborted)
      if (signal.aborted) return
      if (attempted.size >= MAX_REMEMBERED_ATTEMPTS) attempted.clear()
      // Remembered before store changes the groups, so that the look which follows already finds
      // the key.
      attempted.add(key)
      if (name) store(snapshot, name.title)
    }
    const timer = setTimeout(() => void requests.run(ask), Math.max(settling, earliest - Date.now()))
    watches.set(group.id, {
      key,
      cancel: () => {
        clearTimeout(timer)
        request.abort()
      },
    })
  }

  const look = () => {
    const workspace = getWorkspace()
    seen = workspace ?? undefined
    const groups = workspace?.groups ?? []
    for (const groupId of [...watches.keys()]) {
      if (!groups.some(({ id }) => id === groupId)) stopWatching(groupId)
    }
    for (const group of groups) {
      const attempt = attemptFor(workspace!, group)
      // The title is left blank, so that a new title alone, such as the one just stored, is no
      // reason to ask again.
      const key = attempt && JSON.stringify([attempt.driverId, { ...attempt.snapshot, title: '' }])
      // Also true where a group has no watch and needs none: both sides are undefined then.
      if (watches.get(group.id)?.key === key) continue
      stopWatching(group.id)
      if (attempt && key && !attempted.has(key)) schedule(group, key, attempt)
    }
  }

  // The workspace changes for much that no name depends on, such as the selection, so look runs
  // only when groups, tabs or project are other objects than last time.
  const stops = [
    subscribeWorkspace(() => {
      const workspace = getWorkspace()
      const isSame =
        workspace?.groups === seen?.groups &&
        workspace?.tabs === seen?.tabs &&
        workspace?.projectId === seen?.projectId
      if (!isSame) look()
    }),
    groupNamingContext.subscribe(look),
    agentDirectory.snapshot.subscribe(look),
  ]
  look()
  return () => {
    // Subscriptions end first, so that no change can start a watch again.
    for (const stop of stops) stop()
    for (const groupId of [...watches.keys()]) stopWatching(groupId)
  }
}
