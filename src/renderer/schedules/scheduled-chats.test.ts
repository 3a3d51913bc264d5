/*
 * Checks which chat a task goes on in and which of its other chats may be archived. Both tables
 * use the same four tabs, where order matters: the last one of a task counts as its newest.
 */
import { expect, it } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { extraScheduledTaskTabs, findReusableScheduledTaskTab } from './scheduled-chats.ts'

const chat = (id: string, scheduledTaskId?: string): WorkspaceTab => ({
  id,
  kind: 'agent',
  title: id,
  ...(scheduledTaskId && { scheduledTaskId }),
})
const task = (changes: Partial<ScheduledTaskRecord> = {}) =>
  ({ id: 'summary', newChatEachRun: false, ...changes }) as ScheduledTaskRecord
/**
 * The baseline in which nothing protects a chat. Each case below overrides one part of it.
 */
const unused = { activeTabId: null, groups: [], marked: new Map() }
const tabs = [chat('first', 'summary'), chat('free'), chat('full', 'summary'), chat('last', 'summary')]

// Each row holds the task, the chat it should reuse and the chats that are then left over. Where
// each run begins a new chat, none is left over.
it.each([
  ['the last run’s chat', task({ lastTabId: 'first' }), 'first', ['full', 'last']],
  ['the newest one where that is gone', task({ lastTabId: 'gone' }), 'last', ['first', 'full']],
  ['none where each run begins one', task({ lastTabId: 'first', newChatEachRun: true }), undefined, []],
  [
    'that of a try that failed, where each run begins one',
    task({ lastError: 'It failed.', lastTabId: 'first', newChatEachRun: true }),
    'first',
    [],
  ],
  ['one that only it has written in', task({ id: 'other', lastTabId: 'free' }), 'free', []],
])('a task goes on in %s', (_, task, used, needless) => {
  expect(findReusableScheduledTaskTab(task, tabs)?.id).toBe(used)
  expect(extraScheduledTaskTabs([task], { ...unused, tabs }).map(({ id }) => id)).toEqual(needless)
})

it.each([
  ['is looked at', { activeTabId: 'full' }],
  ['stands in a group', { groups: [{ id: 'reports', tabIds: ['full'], title: 'Reports' }] }],
  ['is pinned', { tabs: tabs.map(tab => (tab.id === 'full' ? { ...tab, pinned: true } : tab)) }],
  ['has an answer that nobody has read', { marked: new Map([['full', 'completed']]) }],
])('leaves a chat that %s', (_, use) => {
  // Without a last chat the task uses "last", which leaves "first" and "full". The use in question
  // protects "full", so "first" remains.
  const needless = extraScheduledTaskTabs([task()], { ...unused, tabs, ...use })
  expect(needless.map(({ id }) => id)).toEqual(['first'])
})
