import { expect, test } from 'vitest'
import type { AgentRunEvent } from '../../shared/agent-tools/agent-run.ts'
import { RunReader } from './run-reader.ts'

test('what is written in many small pieces goes on in few, in its order, and nothing of it is lost', async () => {
  const text = 'A sentence that comes letter by letter.'
  const reader = new RunReader(
    (async function* (): AsyncGenerator<AgentRunEvent> {
      for (const letter of text) yield { text: letter, type: 'text-delta' }
      yield { text: 'Now what?', type: 'reasoning-delta' }
      yield { text: 'The end.', type: 'text-delta' }
      throw new Error('Gone.')
    })(),
    new AbortController().signal,
  )
  const read: string[] = []
  const readAll = async () => {
    for (let event = await reader.next(); event; event = await reader.next())
      read.push('text' in event ? event.text : event.type)
  }
  await expect(readAll()).rejects.toThrow('Gone.')
  expect(read.join('|').replace('|', '')).toBe(`${text}|Now what?|The end.`)
})
