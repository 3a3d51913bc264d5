/*
 * Checks which saved chats survive when the application is killed in the middle of saving, and
 * when the project folder is moved under an open chat. Both tests save through the RPC client,
 * after opening the project with it. The chats repeat one text in all their messages, so a file
 * that mixes two saves would show. A save counts as confirmed once its call has returned, and a
 * restart must not bring back anything older.
 */
import { rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test } from 'vitest'
import type { ConversationSaveRequest } from '../src/shared/conversation.ts'
import { takeRpcPort } from './support/rpc-client.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

function chat(projectPath: string, id: string, revision: number, text: string): ConversationSaveRequest {
  const time = '2026-01-01T00:00:00.000Z'
  return {
    projectPath,
    conversation: {
      id,
      title: id,
      createdAt: time,
      updatedAt: time,
      messages: Array.from({ length: 20 }, () => ({ role: 'user', content: text })),
      revision,
      revisionWriterId: 'chat',
    },
  }
}

test('the application is killed while three chats save: each has its old or its new text', async () => {
  let { application, folder: project, page } = await shared.open()
  // The highest revision of each chat whose save has been answered; 0 stands for none.
  const confirmed = new Map([
    ['one', 0],
    ['two', 0],
    ['three', 0],
  ])
  let client = await takeRpcPort(page)
  for (let round = 1; round <= 3; round++) {
    await client.canvasStorage.openProject({ rootPath: project })
    // Held apart from client, which is replaced after the restart, so the loops of this round keep
    // calling the application they were started with.
    const { conversations } = client
    const saveForever = async (id: string) => {
      // The loop has no end of its own: it stops when a save fails or is no longer answered. A
      // failure after the wait below is over reaches a settled promise and changes nothing.
      for (let revision = confirmed.get(id)! + 1; ; revision++) {
        await conversations.save(chat(project, id, revision, `${revision} ${'text '.repeat(1000)}`))
        confirmed.set(id, revision)
      }
    }
    // The slowest chat decides: each needs revision 4 confirmed in the first round and 12 in the
    // third.
    const enough = round * 4
    await new Promise<void>((resolve, reject) => {
      for (const id of confirmed.keys()) saveForever(id).catch(reject)
      // Looks every millisecond and leaves the loops running, so that the kill falls among their
      // saves.
      const timer = setInterval(() => {
        if ([...confirmed.values()].some(revision => revision < enough)) return
        clearInterval(timer)
        resolve()
      }, 1)
    })
    await application.kill()

    ;({ application, page } = await shared.startAgain())
    client = await takeRpcPort(page)
    const stored = await client.conversations.list({ projectPath: project })
    expect(stored.map(({ id }) => id).sort()).toEqual(['one', 'three', 'two'])
    for (const { id, messages, revision } of stored) {
      // The space counts: without it, revision 1 would also accept the text of revision 12.
      expect(messages.every(({ content }) => content.startsWith(`${revision} `))).toBe(true)
      // The save that was running may be there, but no older one may have come back.
      expect(revision! - confirmed.get(id)!).toBeOneOf([0, 1])
      // The next round goes on from what was found: with 7 confirmed and 8 stored, it starts at 9.
      confirmed.set(id, revision!)
    }
  }
})

test('what is saved while the folder is away comes back when the project is opened in its new place', async () => {
  const { folder: project, page } = await shared.open()
  const client = await takeRpcPort(page)
  const moved = path.join(project, '../moved')
  await client.canvasStorage.openProject({ rootPath: project })
  await client.conversations.save(chat(project, 'one', 1, 'first'))
  await rename(project, moved)
  await expect(client.conversations.save(chat(project, 'one', 2, 'second'))).rejects.toMatchObject({
    code: 'INTERNAL_SERVER_ERROR',
    message:
      'The workspace folder was moved or is unavailable. Choose its new location with New workspace, or restore the folder and retry. Keep this chat open.',
    data: { reason: 'project-missing', stage: 'project-lookup' },
  })

  // Meanwhile another computer has synchronised its own version.
  const other = chat(project, 'one', 7, 'by another').conversation
  const file = path.join(moved, '.corvana/sessions/conversations/one.json')
  await writeFile(file, JSON.stringify({ ...other, revisionWriterId: 'other' }))
  // Builds on revision 1, while the file now holds 7 from another writer. Neither contains the
  // other, so both are expected in the end, this one as a copy.
  const waiting = { ...chat(project, 'one', 3, 'third'), baseRevision: { revision: 1, writerId: 'chat' } }
  // The outcome of the call is left open; what counts is that the text is there after the project
  // is opened again.
  await client.conversations.save(waiting).catch(() => {})

  await client.canvasStorage.openProject({ rootPath: moved })
  const stored = await client.conversations.list({ projectPath: moved })
  expect(stored.map(({ title, messages }) => [title, messages[0]?.content]).sort()).toEqual([
    ['one (Recovered copy)', 'third'],
    ['one', 'by another'],
  ])
})
