/*
 * Checks that a conversation which breaks the input schema reaches the caller as a structured save
 * failure with its reason, stage and issues. The router is called directly, so the middleware, the
 * schema and the store work together as they do in the app.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { call } from '@orpc/server'
import { afterAll, expect, test, vi } from 'vitest'
import { setAppPaths } from '../../base/app-paths.ts'
import { conversationsRouter } from './conversations.ts'

vi.mock('electron', () => ({ app: { getVersion: () => '1.2.3' } }))

const folder = await mkdtemp(path.join(tmpdir(), 'conversations-router-'))
// Has to come before the first call, which makes the store and asks for its log and recovery
// folders.
setAppPaths({ userData: folder, home: folder, documents: folder, temp: folder })
afterAll(() => rm(folder, { recursive: true, force: true }))

test('a conversation that the schema refuses is explained like any other failed save', async () => {
  // Two fields are wrong: 'soon' is no date, and -1 lies below the minimum of 0.
  const conversation = {
    id: 'chat',
    title: 'Chat',
    createdAt: '',
    updatedAt: 'soon',
    messages: [{ role: 'user' as const, content: '', trajectory: { durationMs: -1 } }],
    revision: 1,
    revisionWriterId: 'a',
  }
  await expect(call(conversationsRouter.save, { conversation, projectPath: folder })).rejects.toMatchObject({
    code: 'BAD_REQUEST',
    message: 'The conversation contains data that could not be saved. Keep it open and try again.',
    data: {
      reason: 'validation',
      stage: 'input-validation',
      diagnosticId: expect.stringMatching(/^[0-9a-f-]{36}$/),
      validationIssues: [
        { path: 'conversation.updatedAt', code: 'custom' },
        { path: 'conversation.messages.0.trajectory.durationMs', code: 'too_small', minimum: 0 },
      ],
    },
  })
})
