/*
 * Checks the wording of the close confirmation for each kind of request, and with it the warning
 * colour and the name shown. The table covers titles, colour and name; the second test covers
 * descriptions that depend on the tab kind or on file-backed members.
 */
import { expect, test } from 'vitest'
import type { WorkspaceCloseDialogRequest } from '../../shared/window-records.ts'
import { describeWorkspaceCloseRequest } from './close-confirmation.ts'

/**
 * A case must give its kind; the title is filled in by the test.
 */
type Case = [Partial<WorkspaceCloseDialogRequest> & { kind: WorkspaceCloseDialogRequest['kind'] }, string]

/**
 * With a tabKind the noun comes from TASK_KIND_LOOKS, so 'multi-table' reads "database". Without
 * one a draft falls back on "task" and a file on "file". The directory with a count of 2 reads
 * "these 2 files" because the count is looked at before the kind.
 */
const cases: Case[] = [
  [{ kind: 'agent-archive' }, 'Stop and archive this chat?'],
  [{ kind: 'clear-all' }, 'Are you sure you want to clear all tasks?'],
  [{ kind: 'terminal' }, 'Are you sure you want to close this terminal?'],
  [{ kind: 'file-tab' }, 'Are you sure you want to close this Task?'],
  [{ kind: 'session-draft' }, 'Are you sure you want to delete this task?'],
  [{ kind: 'session-draft', tabKind: 'multi-table' }, 'Are you sure you want to delete this database?'],
  [{ kind: 'group' }, 'Are you sure you want to delete this group?'],
  [{ kind: 'directory' }, 'Are you sure you want to delete this folder?'],
  [{ kind: 'directory', count: 2 }, 'Are you sure you want to delete these 2 files?'],
  [{ kind: 'file', tabKind: 'document' }, 'Are you sure you want to delete this note?'],
  [{ kind: 'file' }, 'Are you sure you want to delete this file?'],
]

test.each(cases)('asks about %o', (request, title) => {
  // The spread comes last, so a case could bring a title of its own.
  const confirmation = describeWorkspaceCloseRequest({ title: 'Plan', ...request })
  expect(confirmation.title).toBe(title)
  // Only a file that stays in the project is closed without a warning colour.
  expect(confirmation.destructive).toBe(request.kind !== 'file-tab')
  // Clearing everything and deleting several files are about no single thing, so no name may
  // appear.
  const namesOne = request.kind !== 'clear-all' && request.count === undefined
  expect(confirmation.targetName).toBe(namesOne ? 'Plan' : undefined)
})

test('says what happens to the content', () => {
  const describe = (request: Case[0]) => describeWorkspaceCloseRequest({ title: '', ...request })
  expect(describe({ kind: 'file', tabKind: 'multi-table' }).description).toBe(
    'This database will be moved to the Trash.',
  )
  expect(describe({ kind: 'group' }).description).toBe('Its Tasks can be reopened for 30 days.')
  expect(describe({ kind: 'group', hasFileBackedMembers: true }).description).toBe(
    'Its files are kept; Tasks can be reopened.',
  )
  expect(describe({ kind: 'file' }).targetName).toBeUndefined()
})
