/*
 * Follows a group's name from the titles it is made of to the moment it is stored. The first test
 * checks what goes into the request, the second takes a snapshot, applies a result to it and then
 * changes the group to see the result refused.
 */
import { expect, test } from 'vitest'
import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import {
  applyGroupNamingResult,
  groupBrowserTitleKey,
  groupNamingInput,
  groupNamingSessions,
  groupNeedsNaming,
  groupResourceIds,
  groupSessionKey,
} from './group-names.ts'

const tab = (id: string, title: string, values: Partial<WorkspaceTab> = {}): WorkspaceTab => ({
  id,
  kind: 'document',
  title,
  ...values,
})
const tabs = [
  tab('chat', 'Launch costs', { kind: 'agent' }),
  tab('note', 'Budget'),
  tab('blank', 'Untitled'),
  tab('page', 'example.com', { kind: 'browser', url: 'https://example.com/a' }),
]
const group: TaskGroup = {
  id: 'g',
  labelState: 'pending',
  tabIds: ['note', 'chat', 'blank'],
  title: 'New Task group',
}

test('a name is made from what tells something', () => {
  const sessions = groupNamingSessions(group, tabs, [{ id: 's', title: 'Prices' }])
  // The chat's title comes in twice, as a session and as a member, and is kept once, at its first
  // place. 'Untitled' and the group's own default title drop out.
  expect(groupNamingInput(group, tabs, 'Plan the **launch**', sessions)).toEqual({
    context: ['Prices', 'Launch costs', 'Budget'],
    prompt: 'Plan the launch',
  })
  expect(groupNamingInput({ ...group, tabIds: ['blank'] }, tabs)).toBeNull()
  const many = Array.from({ length: 9 }, (_, index) => tab(String(index), `Note about ${index}`))
  const context = groupNamingInput({ ...group, tabIds: many.map(({ id }) => id) }, many)!.context
  // Nine titles are one too many: the rounded steps go from index 3 to 5, so 'Note about 4' is
  // left out.
  expect([context.length, context[0], context[7]]).toEqual([8, 'Note about 0', 'Note about 8'])
})

test('a name that was generated is stored only for what it was made from, and renewed when that changes', () => {
  const sessions = groupNamingSessions(group, tabs, [])
  const snapshot = {
    browserTitleKey: groupBrowserTitleKey(group, tabs),
    firstPrompt: '',
    groupId: 'g',
    input: groupNamingInput(group, tabs, '', sessions)!,
    projectId: 'p',
    resourceIds: groupResourceIds(group),
    sessionKey: groupSessionKey(sessions),
    title: group.title,
  }
  // No sessions are passed because the function adds the group's own chat Tasks itself.
  const apply = (groups: TaskGroup[]) =>
    applyGroupNamingResult({ groups, label: { title: 'Launch' }, now: 5, sessions: [], snapshot, tabs })
  const [named] = apply([group])
  expect(named).toMatchObject({ labelCheckedAt: 5, labelState: 'generated', title: 'Launch' })
  expect(groupNeedsNaming(named!, sessions, tabs)).toBe(false)
  expect(groupNeedsNaming({ ...named!, tabIds: [...group.tabIds, 'page'] }, sessions, tabs)).toBe(true)

  // In turn: a name the user chose, other members, another project. The same array must come back,
  // not a copy.
  for (const changed of [
    { ...group, labelState: 'manual', title: 'Mine' } as const,
    { ...group, tabIds: ['note'] },
    { ...group, projectId: 'other' },
  ]) {
    const groups = [changed]
    expect(apply(groups)).toBe(groups)
  }
})
