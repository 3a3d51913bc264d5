/*
 * Checks which pictures `userMessage` sends as image blocks and which it leaves to be opened by
 * their path, using files written to a test folder.
 */
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../../../testing/test-folder.ts'
import { userMessage } from './prompt.ts'

const folder = testFolder()

/**
 * Only the start of a picture: 16 fixed bytes, then width and height. The rest stays zero and just
 * sets the file's size.
 */
function png(width: number, height: number, bytes = 100): Buffer {
  const picture = Buffer.alloc(bytes)
  picture.write('89504e470d0a1a0a0000000d49484452', 'hex')
  picture.writeUInt32BE(width, 16)
  picture.writeUInt32BE(height, 20)
  return picture
}

// 12,000 pixels exceed the side limit of 8000; 5,000,000 bytes become 6,666,668 base64 characters,
// above 5,242,880.
test.each([
  ['a screenshot', png(2880, 1800), ['image', 'text']],
  ['a panorama', png(12_000, 900), ['text']],
  ['a picture of five megabytes', png(2880, 1800, 5_000_000), ['text']],
  ['something else that is called a picture', Buffer.from('Not a picture.'), ['text']],
])('%s reaches Claude in a way that the provider takes', async (_, content, types) => {
  const file = path.join(folder(), 'picture.png')
  await writeFile(file, content)
  const { message } = await userMessage('Look', { imagePaths: [file] }, randomUUID())
  const parts = message.content as { type: string; text?: string }[]
  expect(parts.map(({ type }) => type)).toEqual(types)
  // Whatever it wasn't shown, it can open.
  expect(parts.at(-1)?.text).toContain(file)
})
