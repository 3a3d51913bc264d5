import { expect, test, vi } from 'vitest'
import type { ChatClient } from '../chat/messages/chat-client.ts'
import { saveInNextRevision } from './next-revision.ts'

const content = { createdAt: '2026-01-01T00:00:00.000Z', id: 'agent-1', messages: [], title: 'Plan' }

test.each([
  ['one that was never revised', {}, 0, undefined, 1],
  ['its own last save', { revision: 4, revisionWriterId: 'me' }, 0, { revision: 4, writerId: 'me' }, 5],
  ['a save that is under way', { revision: 4 }, 6, { revision: 4 }, 7],
])('a conversation follows %s', async (_, base, sent, baseRevision, revision) => {
  const save = vi.fn(async () => content)
  const client = { save } as unknown as ChatClient['conversations']
  await saveInNextRevision(content, { base, projectPath: '/atlas', sent, writerId: 'me' }, client)
  expect(save).toHaveBeenCalledWith(
    expect.objectContaining({ baseRevision, conversation: expect.objectContaining({ revision }) }),
  )
})
