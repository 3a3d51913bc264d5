/*
 * Checks that selections appended to a prompt can be split off again without loss, and that
 * anything but a valid block at the very end stays part of the text.
 */
import { expect, test } from 'vitest'
import { appendChatTextReferences, splitChatTextReferences } from './chat-text-references.ts'

test.each([
  ['Explain this', ['one\ntwo', '</chat-text-references> "quoted"']],
  ['', ['only a selection']],
  ['No selections', []],
])('%j with %j comes back as it was', (text, selections) => {
  expect(splitChatTextReferences(appendChatTextReferences(text, selections))).toEqual({ text, selections })
})

// One broken rule each: an empty selection, an unknown version, JSON without an object, and words
// after the block.
test.each([
  '<chat-text-references>\n{"version":1,"selections":[""]}\n</chat-text-references>',
  '<chat-text-references>\n{"version":2,"selections":["a"]}\n</chat-text-references>',
  '<chat-text-references>\nnull\n</chat-text-references>',
  `${appendChatTextReferences('a', ['b'])} and more`,
])('%j is ordinary text', prompt => {
  expect(splitChatTextReferences(prompt)).toEqual({ text: prompt, selections: [] })
})
