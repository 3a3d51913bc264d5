/*
 * Turns the page beside a chat into the binding that a run works with: a session that describes
 * the surface to the agent, and a factory for the executor that carries out its tool calls.
 * bindPage tries a group first, then a Task, a file or the bare scope, and takes ids and the root
 * path as they are at that moment. A Task's editor is instead looked up at the time of a call,
 * through editorOfTask. Where no editor is known, the binding gets a withMessage step that can
 * swap in browser tools.
 */
import {
  isSurfaceSupported,
  type ToolHost,
  type ToolSurface,
} from '../../../shared/agent-tools/tool-surfaces.ts'
import { type ChatScopeKey, parseChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { findTaskGroup, groupProjectId } from '../../../shared/tasks/task-groups.ts'
import { TASK_KINDS } from '../../../shared/tasks/task-kinds.ts'
import { findTask } from '../../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { createBrowserContextToolExecutor, resolveBrowserToolOrigin } from '../../tools/browser-context.ts'
import { createGroupToolExecutor } from '../../tools/group-executor.ts'
import { waitForSurface } from '../../tools/surface-executors.ts'
import { type ToolExecutor, toolFailure } from '../../tools/tool-executor.ts'
import { createWorkspaceToolExecutor, isWorkspaceToolName } from '../../tools/workspace-executor.ts'
import type { AgentBridge } from '../../workspace/agent-bridge.ts'
import { getWorkspaceOf, type OpenWorkspace, wakeTasks } from '../../workspace/workspace-store.ts'
import type { RunBinding } from '../run/run-binding.ts'
import { AGENT_TAB_TOOLS } from '../run/run-tools.ts'

export type RunSession = RunBinding['session']

const OWN_PROFILES = ['blocknote', 'canvas', 'design', 'mindmap', 'multitable'] as const
const EDITOR_WAIT_MS = 10_000
const PROJECT_LEFT = 'The source workspace container is unavailable.'

/** How an agent is told of what it works on. */
export function sessionOf(surface: ToolSurface, host: ToolHost): RunSession {
  // Profile and surface are decided apart: a surface outside OWN_PROFILES gets the agent-tab
  // prompt, and one that the host doesn't support becomes 'none' while its profile stays.
  return {
    promptProfile: OWN_PROFILES.find(profile => profile === surface) ?? 'agent-tab',
    toolHost: host,
    toolSurface: isSurfaceSupported(host, surface) ? surface : 'none',
  }
}

export const WORKSPACE_SESSION = sessionOf('workspace', 'canvas')

/** What the Task's editor does for agents, if it does anything by now. */
export function sessionOfKind({ kind }: Pick<WorkspaceTab, 'kind'>): RunSession | undefined {
  const { tools } = TASK_KINDS[kind]
  // An empty carriedOut list counts like no tools at all, so callers fall back to a session
  // without an editor.
  return tools && tools.carriedOut.length > 0 ? sessionOf(tools.surface, tools.host) : undefined
}

export interface PageOfRun {
  scope: ChatScopeKey
  workspace: Pick<OpenWorkspace, 'activeTabId' | 'groups' | 'projectId' | 'rootPath' | 'tabs'>
  /** What is lent to the chat in view, while that is this one. */
  bridge: AgentBridge | undefined
}

/**
 * What the chat beside a page gives to a run. The run keeps it: the user may look at another page meanwhile, and the
 * page's editor may be mounted anew.
 */
export function bindPage({ bridge, scope, workspace }: PageOfRun): RunBinding {
  const { activeTabId, groups, projectId, rootPath: workspacePath, tabs } = workspace
  const parsed = parseChatScopeKey(scope)
  const common = {
    consumeArtifact: bridge?.createRunArtifactConsumer?.(),
    defersTaskCreation: true,
  }
  const group = parsed?.kind === 'group' ? findTaskGroup(groups, parsed.groupId) : undefined
  // A group of another project falls through. Its scope is neither a tab nor a file, so the scope
  // key itself then becomes the source id.
  if (group && groupProjectId(group, tabs) === projectId) {
    const isMember = activeTabId !== null && group.tabIds.includes(activeTabId)
    // The active tab is the source only if it is a member. With members a and b, a closed and x
    // active, the source is b; with no member left it is the group's own id.
    const sourceTabId = isMember ? activeTabId : (group.tabIds.find(id => findTask(tabs, id)) ?? group.id)
    const origin = { groupId: group.id, projectId, sourceTabId, workspacePath }
    return { ...common, createExecutor: () => createGroupToolExecutor(origin), session: AGENT_TAB_TOOLS }
  }

  const tab = parsed?.kind === 'tab' ? findTask(tabs, parsed.tabId) : undefined
  const sourceTabId = tab?.id ?? (parsed?.kind === 'file' ? `preview:${parsed.path}` : scope)
  const origin = { projectId, sourceTabId, workspacePath }
  // A web page has no editor. What can be read of it is fixed with the message.
  const ofKind = tab && tab.kind !== 'browser' ? sessionOfKind(tab) : undefined
  // A lent bridge describes its own surface and goes before what the Task's kind declares, also
  // for a browser tab.
  const editor = bridge ? sessionOf(bridge.surface, bridge.host) : ofKind
  // Evaluated at each call: the project may have been closed by then, or stand on another root
  // path, and either one must stop the call.
  const isLeft = () => getWorkspaceOf(projectId)?.rootPath !== workspacePath
  const binding: RunBinding = {
    ...common,
    createExecutor: () => {
      // Without a Task, as for a file, the run keeps the one executor that the bridge makes here.
      const callEditor = tab ? editorOfTask(projectId, tab.id) : bridge?.createRunToolExecutor()
      return (toolName, args, options) => {
        if (isLeft()) return toolFailure(PROJECT_LEFT)
        // Workspace tools are sorted out before the editor is looked at, so they work on a page
        // that has none.
        if (isWorkspaceToolName(toolName)) return createWorkspaceToolExecutor(origin)(toolName, args, options)
        // callEditor exists for any Task, hence the second check: a Task whose kind carries out
        // nothing fails at once instead of waiting for a surface.
        return callEditor && editor
          ? callEditor(toolName, args, options)
          : toolFailure('The current Surface is not connected to a tool executor.')
      }
    },
    readsCurrentFile: editor !== undefined,
    session: editor ?? WORKSPACE_SESSION,
  }
  if (editor) return binding
  return {
    ...binding,
    // The origin can only be resolved from the message's context and selections. If they give
    // none, the run keeps the plain binding with its workspace session.
    withMessage: (contextItems, selections) => {
      const browserOrigin = resolveBrowserToolOrigin(contextItems, selections)
      if (!browserOrigin) return binding
      const execute = createBrowserContextToolExecutor({ browserOrigin, workspaceOrigin: origin })
      return {
        ...binding,
        // This replaces the executor above, so the check for a left project has to be repeated.
        createExecutor: () => (toolName, args, options) =>
          isLeft() ? toolFailure(PROJECT_LEFT) : execute(toolName, args, options),
        session: sessionOf('browser', 'canvas'),
      }
    },
  }
}

/** Each call finds the editor that the Task has by then. One editor keeps its executor for the whole run. */
function editorOfTask(projectId: string, tabId: string): ToolExecutor {
  // Keyed by the bridge object: calls that meet the same editor share its executor, and another
  // bridge for the same Task gets its own.
  const executors = new Map<AgentBridge, ToolExecutor>()
  return async (toolName, args, options) => {
    // Comes before the wait, since a Task that isn't awake may have no editor to wait for.
    wakeTasks(projectId, [tabId])
    const bridge = await waitForSurface(projectId, tabId, {
      signal: options.signal,
      timeoutMs: EDITOR_WAIT_MS,
    })
    // No tool has been called at this point, which is what lets the message say that the content
    // is unchanged.
    if (!bridge) {
      return toolFailure('The resource editor did not become ready. Its saved content was not changed.')
    }
    const execute = executors.get(bridge) ?? bridge.createRunToolExecutor()
    executors.set(bridge, execute)
    return execute(toolName, args, options)
  }
}
