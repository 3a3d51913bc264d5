import { expect, test, vi } from 'vitest'
import { workspaceCloseDialogRequestSchema } from '../../shared/window-records.ts'
import { confirmed } from './confirm-close.ts'

test('a note that begins with a long paragraph can be deleted, too', async () => {
  // The main process answers "cancel" to a question that it doesn't understand.
  const openWorkspaceCloseDialog = async (request: unknown) =>
    workspaceCloseDialogRequestSchema.safeParse(request).success ? 'delete' : 'cancel'
  vi.stubGlobal('browser', { openWorkspaceCloseDialog })
  expect(await confirmed({ kind: 'session-draft', title: 'All that we know. '.repeat(50) })).toBe(true)
})
