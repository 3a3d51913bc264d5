import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { describe, expect, test } from 'vitest'
import { testFolder } from '../../testing/test-folder.ts'
import { deleteSessionRecord, digestHistory, readSessionRecord, writeSessionRecord } from './session-index.ts'

const folder = testFolder()

describe('the session index', () => {
  const record = { providerSessionId: 's', fingerprint: 'f', historyDigest: 'd', historyLength: 1 }
  const key = (driverId: 'codex' | 'claude-code', conversationId = 'agent-1') => ({
    workspacePath: folder(),
    driverId,
    conversationId,
  })

  test('keeps one record a driver and conversation, also when many are written at once', async () => {
    await Promise.all([
      writeSessionRecord(key('codex'), record),
      writeSessionRecord(key('claude-code'), { ...record, providerSessionId: 'c' }),
      writeSessionRecord(key('codex', 'agent-2'), record),
      writeSessionRecord(key('codex'), { ...record, providerSessionId: 'newer', toolSet: 't' }),
    ])
    expect(await readSessionRecord(key('codex'))).toMatchObject({ providerSessionId: 'newer', toolSet: 't' })
    expect(await readSessionRecord(key('claude-code'))).toMatchObject({ providerSessionId: 'c' })
    expect(await deleteSessionRecord(key('codex'))).toBe(true)
    expect(await deleteSessionRecord(key('codex'))).toBe(false)
    expect(await readSessionRecord(key('codex', 'agent-2'))).toBeDefined()
  })

  test('starts anew when it is damaged', async () => {
    await mkdir(path.join(folder(), '.corvana', 'sessions'), { recursive: true })
    await writeFile(path.join(folder(), '.corvana', 'sessions', 'index.json'), '{')
    expect(await readSessionRecord(key('codex'))).toBeUndefined()
    await writeSessionRecord(key('codex'), record)
    expect(await readSessionRecord(key('codex'))).toMatchObject(record)
  })

  test('recognises a conversation by what the user wrote', () => {
    const first = { role: 'user', content: 'a' } as const
    const told = digestHistory([first, { role: 'assistant', content: 'b' }])
    expect(digestHistory([first, { role: 'assistant', content: 'b, shown otherwise' }])).toEqual(told)
    expect(digestHistory([first, first])).not.toEqual(told)
  })
})
