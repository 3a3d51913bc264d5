/*
 * Holds withForeignTasks to two rules by merging a window's record with a stored one that somebody
 * else has changed. The third argument lists the ids that the window has ever had.
 */
import { expect, it } from 'vitest'
import type { ClosedDraft, WorkspaceRecord, WorkspaceTab } from '../workspace-record.ts'
import { withForeignTasks } from './foreign-tasks.ts'

const task = (id: string, filePath?: string): WorkspaceTab => ({ filePath, id, kind: 'canvas', title: id })
const record = (tabs: WorkspaceTab[], more: Partial<WorkspaceRecord> = {}): WorkspaceRecord => ({
  activeTabId: null,
  layout: {},
  schemaVersion: 1,
  tabs,
  ...more,
})

it('takes no second Task for a file that is open in the same place', () => {
  const groups = [{ id: 'g', tabIds: ['grouped'], title: 'g' }]
  const stored = record([task('second', '/a.md'), task('grouped', '/a.md'), task('other', '/b.md')], {
    groups,
  })
  // 'second' has the path and the place of 'own', outside any group, so it is dropped. 'grouped'
  // has that path too but stands in g, which makes it another place.
  const merged = withForeignTasks(record([task('own', '/a.md')]), stored, new Set(['own']))
  expect(merged.tabs?.map(({ id }) => id)).toEqual(['own', 'grouped', 'other'])
  expect(merged.groups).toEqual(groups)
})

it('keeps what only a closed group still holds', () => {
  const tabs = [task('shown'), task('foreign')]
  const draft: ClosedDraft = {
    closedAt: '2026-01-01T00:00:00Z',
    expiresAt: '2026-01-31T00:00:00Z',
    groupSnapshot: { id: 'g', tabIds: ['shown', 'foreign'], title: 'g' },
    tabs,
  }
  const saved = record([task('shown')])
  // 'shown' is still open in the window, so the draft keeps only 'foreign'.
  const merged = withForeignTasks(saved, record([], { closedDrafts: [draft] }), new Set(['shown']))
  expect(merged.tabs).toEqual(saved.tabs)
  expect(merged.closedDrafts).toEqual([{ ...draft, tabs: [tabs[1]] }])
})
