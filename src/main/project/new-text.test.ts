/*
 * Checks how a text is rebuilt from a changed piece and the stored bytes around it.
 */
import { expect, it } from 'vitest'
import { newText, wholeText } from './new-text.ts'

it('puts a new piece into the stored text, and refuses another text than the one that was changed', async () => {
  // Of nine bytes, `abc` and `hi` stay and `defg` gives way.
  const text = newText('NEW', { after: 2, before: 3, length: 9 })
  expect(String(await wholeText(text, () => Buffer.from('abcdefghi')))).toBe('abcNEWhi')
  for (const stored of [undefined, Buffer.from('abcdefgh')])
    await expect(wholeText(text, () => stored)).rejects.toMatchObject({ code: 'PRECONDITION_FAILED' })
})
