/*
 * Checks the rules over lists of Tasks together with those for page addresses, groups and chat
 * scopes, by passing in small records and comparing what comes back. The `tab` and `group` helpers
 * fill in the required fields, so a case spells out just what matters to it. On objects `toBe`
 * checks identity, because callers tell by it whether anything changed, while `toEqual` treats a
 * field set to undefined like a missing one. No case changes what another one reads, so their
 * order doesn't matter.
 */
import { describe, expect, it } from 'vitest'
import type { TerminalPane } from '../terminal-layout.ts'
import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import { WorkspaceTabSchema } from '../workspace-record.ts'
import {
  clampBrowserTitle,
  contextPageLocation,
  normalizeFaviconUrl,
  parseTabUrl,
} from './browser-address.ts'
import { chatScopeKeyForTask, isSameChatScope, parseChatScopeKey } from './chat-scope.ts'
import { moveTaskToGroup, normalizeTaskGroups } from './task-groups.ts'
import {
  applyBrowserPageMetadata,
  convertTask,
  hasUniqueTerminalSessionIds,
  normalizeProjectTasks,
  renameTask,
  storableClosedDrafts,
  storableGroup,
  storableTab,
  taskCreatedTime,
  uniqueTaskTitle,
} from './task-model.ts'

const tab = (id: string, more: Partial<WorkspaceTab> = {}): WorkspaceTab => ({
  id,
  kind: 'document',
  title: id,
  ...more,
})

describe('a Task', () => {
  it('takes the kind of the file that it shows', () => {
    // The file name decides: `x.table` gives the type `table`, which replaces the default kind
    // `document` by `multi-table`, and `url` goes because it describes a web page. The second Task
    // has no file, so it keeps its kind and gains the title mode.
    const stored = [tab('a', { filePath: '/p/x.table', url: 'https://a.b' }), tab('b', { kind: 'browser' })]
    expect(normalizeProjectTasks(stored, 'p')).toEqual([
      { id: 'a', title: 'a', kind: 'multi-table', fileType: 'table', filePath: '/p/x.table', projectId: 'p' },
      { id: 'b', title: 'b', kind: 'browser', browserTitleMode: 'auto', projectId: 'p' },
    ])
  })

  it('is stored without the fields that the store would refuse', () => {
    // The layout goes first, since the kind is `document` and not `terminal`. The schema then
    // refuses the date, the favicon and the title, and the title comes back as an empty string
    // because a Task can't be stored without one.
    const broken = tab('a', {
      createdAt: 'yesterday',
      faviconUrl: 'not an address',
      terminalLayout: { version: 1 } as never,
      title: undefined as never,
      pinned: true,
    })
    expect(storableTab(broken)).toEqual({ id: 'a', kind: 'document', pinned: true, title: '' })
    expect(WorkspaceTabSchema.safeParse(storableTab(broken)).success).toBe(true)
  })

  it('is stored, closed or in a group, whatever another version has written there', () => {
    const group = { createdAt: 'yesterday', id: 'g', pinned: 'yes' as never, tabIds: ['a'], title: 'Group' }
    // A date without a time is read as UTC and the other text names UTC itself, so the expected
    // ISO times hold in whatever time zone the test runs.
    const closed = { closedAt: '2026-01-01', expiresAt: 'Feb 1, 2026 00:00 UTC' }
    // The first two drafts lose just their refused fields. The third has a `closedAt` that can't
    // be parsed: without that field the draft still fails the schema, so it is left out and the
    // others survive.
    const drafts = storableClosedDrafts([
      { ...closed, groupId: 7 as never, tab: tab('a', { createdAt: 'yesterday' }) },
      { ...closed, groupSnapshot: group, tabs: [tab('b')] },
      { ...closed, closedAt: 'yesterday', tab: tab('c') },
    ])
    const times = { closedAt: '2026-01-01T00:00:00.000Z', expiresAt: '2026-02-01T00:00:00.000Z' }
    const groupSnapshot = { id: 'g', tabIds: ['a'], title: 'Group' }
    expect(drafts).toEqual([
      { ...times, tab: tab('a') },
      { ...times, groupSnapshot, tabs: [tab('b')] },
    ])
    expect(storableGroup(group)).toEqual(groupSnapshot)
  })

  // The time in an id needs at least ten digits, so the nine of the second row give 0. A readable
  // `createdAt` decides in the third row, and an unreadable one falls back to the id in the
  // fourth.
  it.each([
    [tab('agent-1712345678901-3'), 1712345678901],
    [tab('agent-171234567-3'), 0],
    [tab('x', { createdAt: '2026-01-01T00:00:00Z' }), Date.UTC(2026, 0, 1)],
    [tab('agent-1712345678901-3', { createdAt: 'never' }), 1712345678901],
  ])('tells when it was created', (task, time) => expect(taskCreatedTime(task)).toBe(time))

  it('keeps only place and age when it turns into another kind', () => {
    const old = tab('a', {
      kind: 'new-tab',
      pinned: true,
      projectId: 'p',
      createdAt: 'x',
      url: 'https://old',
    })
    expect(convertTask([old], 'a', 'terminal', { title: 'New Terminal 1', status: 'running' })).toEqual([
      {
        id: 'a',
        kind: 'terminal',
        title: 'New Terminal 1',
        pinned: true,
        projectId: 'p',
        createdAt: 'x',
        status: 'running',
      },
    ])
  })

  it('gets the first free number for a taken title', () => {
    // Taken titles are compared trimmed, so `Note (2) ` with its trailing space blocks number 2
    // and the search ends at 3.
    const tabs = [tab('a', { title: 'Note' }), tab('b', { title: 'Note (2) ' })]
    expect(uniqueTaskTitle(tabs, undefined, 'Note')).toBe('Note (3)')
    // The Task being named doesn't stand in its own way.
    expect(uniqueTaskTitle(tabs, 'a', 'Note')).toBe('Note')
  })

  it('never shares a shell with another', () => {
    const shell = tab('t', { kind: 'terminal' })
    const pane: TerminalPane = { type: 'terminal', id: 'pane', tabs: ['t', 'u'], activeTabId: 't' }
    // The layout of `x` lists `t`, which is also the id of the Task `shell`, so one session would
    // be counted twice.
    const other = tab('x', {
      kind: 'terminal',
      terminalLayout: { version: 1, activePaneId: 'pane', root: pane },
    })
    expect(hasUniqueTerminalSessionIds([shell, tab('y', { kind: 'terminal' })])).toBe(true)
    expect(hasUniqueTerminalSessionIds([shell, other])).toBe(false)
  })
})

describe('a browser Task', () => {
  const page = tab('b', {
    kind: 'browser',
    title: 'Old',
    url: 'https://site.org/x',
    browserTitleMode: 'auto',
  })

  it('follows its page until the user names it, and again after the name is emptied', () => {
    const [read] = applyBrowserPageMetadata([page], 'b', { title: ' Page ', faviconUrl: 'https://i' })
    expect(read).toMatchObject({ title: 'Page', browserPageTitle: 'Page', faviconUrl: 'https://i' })
    const [named] = renameTask([read!], 'b', 'Mine')
    // In custom mode the page's title is still remembered in `browserPageTitle`, though it isn't
    // shown. The emptied name below falls back to it. An empty favicon address clears the icon.
    const [kept] = applyBrowserPageMetadata([named!], 'b', { title: 'Next', faviconUrl: '' })
    expect(kept).toMatchObject({ title: 'Mine', browserPageTitle: 'Next', faviconUrl: undefined })
    expect(renameTask([kept!], 'b', '')[0]).toMatchObject({ title: 'Next', browserTitleMode: 'auto' })
    // With no remembered page title the host name steps in, and without an address the fixed word
    // `Browser`.
    expect(renameTask([page], 'b', ' ')[0]!.title).toBe('site.org')
    expect(renameTask([{ ...page, url: undefined }], 'b', '')[0]!.title).toBe('Browser')
  })

  it('stays the same object when nothing changed', () => {
    // A blank title counts as none and the address is the same, so no field differs and the copy
    // is thrown away.
    expect(applyBrowserPageMetadata([page], 'b', { url: page.url, title: '  ' })[0]).toBe(page)
  })

  it('keeps titles and addresses within their limits', () => {
    expect(clampBrowserTitle('   ')).toBeUndefined()
    // Spreading counts whole characters. Each emoji takes two UTF-16 units, so `length` on the
    // string itself would give 320.
    expect([...clampBrowserTitle('😀'.repeat(400))!]).toHaveLength(160)
    expect(parseTabUrl('ftp://a.b/')).toBeNull()
    expect(parseTabUrl(`https://a.b/${'x'.repeat(2048)}`)).toBeNull()
    expect(contextPageLocation('https://a.b/c?token=1#x')).toBe('https://a.b/c')
    expect(normalizeFaviconUrl('HTTPS://A.B')).toBe('https://a.b/')
    // Escaping makes it longer than what may be fetched.
    expect(normalizeFaviconUrl(`https://a.b/${'é'.repeat(2000)}`)).toBeNull()
  })
})

describe('groups', () => {
  const group = (id: string, tabIds: string[], more: Partial<TaskGroup> = {}): TaskGroup => ({
    id,
    title: id,
    tabIds,
    ...more,
  })

  it('keep existing members once, and a project only when they share one', () => {
    const tabs = [tab('a', { projectId: 'p' }), tab('b', { projectId: 'q' }), tab('c')]
    // `gone` has no Task and the second `a` is a repeat. `b` stays with `g`, the first group that
    // lists it, so `h` keeps only `c`. The members of `g` come from `p` and `q`, which costs it
    // its project.
    const groups = [
      group('g', ['a', 'gone', 'a', 'b'], { projectId: 'p' }),
      group('h', ['b', 'c'], { projectId: 'p' }),
    ]
    expect(normalizeTaskGroups(tabs, groups)).toMatchObject([
      { tabIds: ['a', 'b'], projectId: undefined },
      { tabIds: ['c'], projectId: 'p' },
    ])
  })

  it('take a Task before a member, else at the end, and end its reservation', () => {
    const groups = [group('g', ['a', 'b']), group('h', ['c'], { reservedForAgentTabId: 'c' })]
    expect(moveTaskToGroup(groups, 'c', 'g', 'b')).toEqual([group('g', ['a', 'c', 'b']), group('h', [])])
    // `x` is no member of `g`, so the Task goes to the end.
    expect(moveTaskToGroup(groups, 'c', 'g', 'x')[0]!.tabIds).toEqual(['a', 'b', 'c'])
    // Moving a Task into the group that it is in already ends the reservation too.
    expect(moveTaskToGroup(groups, 'c', 'h')[1]).toEqual(group('h', ['c']))
    // Placing a Task before itself changes nothing, and the very same list comes back.
    expect(moveTaskToGroup(groups, 'a', 'h', 'a')).toBe(groups)
  })

  it('share one chat, whatever is known of their project', () => {
    const member = tab('a', { projectId: 'p' })
    const key = chatScopeKeyForTask(member, [group('g', ['a'])])
    expect(key).toBe('["group","p","g"]')
    // For a group an unknown project matches a known one. For a single Task, as the next line
    // shows, it doesn't.
    expect(isSameChatScope(key, '["group",null,"g"]')).toBe(true)
    expect(isSameChatScope('["tab","p","a"]', '["tab",null,"a"]')).toBe(false)
    expect(['["file"]', '["tab","p"]', '{}', 'x', '["x","p","a"]'].map(parseChatScopeKey)).toEqual([
      null,
      null,
      null,
      null,
      null,
    ])
  })
})
