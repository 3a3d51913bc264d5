/*
 * Mounts two surfaces and a side chat in one React tree to check where useSurfaceTools makes their
 * bridges available. A group executor, made for the chat tab, is called with the id of a surface's
 * tab, while the side chat records the bridge that the provider currently lends it. Switching the
 * shown surface must change what the side chat gets and leave the group's access alone.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { AgentBridge } from '../workspace/agent-bridge.ts'
import { useWorkspaceChat, WorkspaceChatProvider } from '../workspace/workspace-chat.tsx'
import { showWorkspace, workspaceFromRecord } from '../workspace/workspace-store.ts'
import { createGroupToolExecutor } from './group-executor.ts'
import { toolSuccess } from './tool-executor.ts'
import { useSurfaceTools } from './use-surface-tools.ts'

// React warns about updates wrapped in act unless the environment sets this flag.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * The projectId is required here: without one the hook registers no executor for the tab.
 */
const note = (id: string): WorkspaceTab => ({ id, kind: 'document', projectId: 'atlas', title: id })
/**
 * Each bridge answers with its own id, so a result tells which surface was reached.
 */
const bridgeOf = (id: string): AgentBridge => ({
  createRunToolExecutor: () => () => toolSuccess(id, 'Read.'),
  host: 'resource-tab',
  surface: 'blocknote',
})
/**
 * Created once, outside the components. The bridge is a dependency of the hook's effects, so a new
 * object on each render would register again, and the test compares bridges by identity.
 */
const plan = { bridge: bridgeOf('plan'), tab: note('plan') }
const costs = { bridge: bridgeOf('costs'), tab: note('costs') }

let lent: AgentBridge | undefined
function SideChat() {
  lent = useWorkspaceChat().agentBridge
  return null
}
function Surface({ active, bridge, tab }: typeof plan & { active: boolean }) {
  useSurfaceTools({ active, tab }, bridge)
  return null
}

// The shown workspace lives in a store outside the React tree, so unmounting does not reset it.
afterEach(() => showWorkspace(null))

test('chats of the group reach every surface that is mounted, the chat beside the page the one that is shown', async () => {
  const tabs: WorkspaceTab[] = [{ id: 'chat', kind: 'agent', title: 'Chat' }, plan.tab, costs.tab]
  const groups = [{ id: 'group', tabIds: ['chat', 'plan', 'costs'], title: 'Launch' }]
  const record = { activeTabId: null, groups, layout: {}, schemaVersion: 1 as const, tabs }
  showWorkspace(workspaceFromRecord('atlas', '/atlas', record))
  const root = createRoot(document.createElement('div'))
  const show = (shown: string | undefined) =>
    act(() =>
      root.render(
        <WorkspaceChatProvider hasDock={false}>
          {[plan, costs].map(surface => (
            <Surface key={surface.tab.id} active={surface.tab.id === shown} {...surface} />
          ))}
          <SideChat />
        </WorkspaceChatProvider>,
      ),
    )
  const execute = createGroupToolExecutor({
    groupId: 'group',
    projectId: 'atlas',
    sourceTabId: 'chat',
    workspacePath: '/atlas',
  })
  const options = { conversationArtifacts: [], signal: new AbortController().signal }
  const read = (workspaceTabId: string) =>
    act(async () => execute('blocknote_get_document', { workspaceTabId }, options))

  show('plan')
  expect(lent).toBe(plan.bridge)
  show('costs')
  expect(lent).toBe(costs.bridge)
  // Costs is the shown surface at this point, so an answer from plan proves that being mounted is
  // enough.
  expect(await read('plan')).toMatchObject({ data: 'plan' })
  expect(await read('costs')).toMatchObject({ data: 'costs' })
  // Both surfaces stay mounted but neither is active, so the effect's cleanup has to take the lent
  // bridge back.
  show(undefined)
  expect(lent).toBeUndefined()
  act(() => root.unmount())
})
