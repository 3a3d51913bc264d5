/*
 * Drives the session marks through window events and project switches. Both projects hold chats
 * with the same ids, so only the project id in a report or a kept mark tells them apart.
 */
import { beforeEach, expect, it } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { type AgentSessionStatus, sendWindowEvent } from '../base/window-events.ts'
import { agentStatuses, followAgentStatuses } from './agent-statuses.ts'
import { showWorkspace, workspaceFromRecord } from './workspace-store.ts'

const chats: WorkspaceTab[] = ['one', 'two', 'three'].map(id => ({ id, kind: 'agent', title: id }))
const open = (projectId: string, activeTabId = 'one') =>
  showWorkspace(
    workspaceFromRecord(projectId, `/${projectId}`, {
      activeTabId,
      layout: {},
      schemaVersion: 1,
      tabs: chats,
    }),
  )
const tell = (projectId: string, tabId: string, status: AgentSessionStatus) =>
  sendWindowEvent('corvana:workspace-agent-session-status-change', { projectId, status, tabId })
const marks = () => Object.fromEntries(agentStatuses.get().sessions)

beforeEach(() => localStorage.clear())

it('unread answers are still marked on return, and so are runs that were cut off as the project was left', () => {
  const stop = followAgentStatuses()
  open('atlas')
  // Chat one is the active Task, so its answer counts as seen and leaves no mark.
  tell('atlas', 'one', 'completed')
  tell('atlas', 'two', 'failed')
  tell('atlas', 'three', 'running')
  expect(marks()).toEqual({ three: 'running', two: 'failed' })

  open('copy of atlas')
  expect(marks()).toEqual({})
  tell('copy of atlas', 'two', 'running')
  // The chat that was left tells so when another one of this name is at work.
  tell('atlas', 'two', 'stopped')
  expect(marks()).toEqual({ two: 'running' })

  open('atlas')
  // A running chat is kept as failed, so three comes back as cut off.
  expect(marks()).toEqual({ three: 'failed', two: 'failed' })
  open('copy of atlas')
  // Opening on chat two shows its failure, which also clears the kept mark: it stays gone when the
  // project next opens on one.
  open('atlas', 'two')
  expect(marks()).toEqual({ three: 'failed' })
  open('copy of atlas')
  open('atlas')
  expect(marks()).toEqual({ three: 'failed' })
  stop()
})
