/*
 * Drives a ComposerDraft without any UI and mostly reads it back as the single prompt string with
 * the selections folded in. The steps inside a test build on each other, because a draft remembers
 * between calls which prompt is shown and which drafts were left.
 */
import { expect, test } from 'vitest'
import { appendChatTextReferences } from '../messages/chat-text-references.ts'
import { ComposerDraft, promptOf } from './composer-draft.ts'

const shown = (draft: ComposerDraft) => promptOf(draft.content.get())

test('the arrow keys walk through what was sent and back to the draft', () => {
  const draft = new ComposerDraft()
  const quoting = appendChatTextReferences('Why?', ['a <b>'])
  draft.setText('Half')
  const sent = ['One', quoting]
  const walk = (step: 'showEarlier' | 'showLater') => {
    draft[step](sent)
    return shown(draft)
  }
  // Two prompts were sent, so the index goes from 2 to 1, then 0, and stays there.
  expect([walk('showEarlier'), walk('showEarlier'), walk('showEarlier')]).toEqual([quoting, 'One', 'One'])
  // The second step ends the recall; the third returns false and changes nothing.
  expect([walk('showLater'), walk('showLater'), walk('showLater')]).toEqual([quoting, 'Half', 'Half'])

  walk('showEarlier')
  // Ends the recall: "Half" is set aside as left after two sent prompts, while the new text keeps
  // the recalled prompt's selection.
  draft.setText('Why not?')
  expect(draft.showLater(sent)).toBe(false)
  // What was left for the earlier prompt isn't gone.
  expect([walk('showEarlier'), walk('showLater')]).toEqual([
    'Half',
    appendChatTextReferences('Why not?', ['a <b>']),
  ])
  // What was sent since comes first.
  draft.take().letGo()
  // "Half" is spliced in at index 2, so the walk starts from One, the quoting prompt, Half, Why
  // not?.
  sent.push('Why not?')
  expect([walk('showEarlier'), walk('showEarlier')]).toEqual(['Why not?', 'Half'])
})

test('a kept draft is the same again, without what was only looked at', () => {
  const draft = new ComposerDraft()
  expect(draft.toKeep()).toBeUndefined()
  const file = {
    assetRef: 'sha256-0',
    filename: 'a.png',
    mediaType: 'image/png',
    type: 'file',
    url: 'x',
  } as const
  // Has to come before setText, since picking a skill clears the text.
  draft.pickSkill('review', 'codex')
  draft.setText('Half')
  draft.addSelection('quoted')
  draft.addStoredFiles([file])
  draft.showEarlier(['One'])
  // The clone shares no objects with the first draft, and would throw on anything that isn't plain
  // data, such as a function.
  const again = new ComposerDraft(structuredClone(draft.toKeep()))
  expect(again.content.get()).toMatchObject({
    files: [{ stored: file }],
    selections: [{ text: 'quoted' }],
    skills: [{ name: 'review' }],
    text: 'Half',
  })
})

test('a refused message comes back in front of what was written since', () => {
  const draft = new ComposerDraft()
  draft.setText('Plan')
  draft.addSelection('quoted')
  const { letGo, putBack } = draft.take()
  expect(shown(draft)).toBe('')
  // The page may go before anybody else has the message.
  expect(draft.toKeep()?.prompt).toBe(appendChatTextReferences('Plan', ['quoted']))
  // Putting back still works after this, because the taken content is held by the closure.
  letGo()
  expect(draft.toKeep()).toBeUndefined()
  draft.setText('And')
  draft.addSelection('more')
  putBack()
  expect(shown(draft)).toBe(appendChatTextReferences('Plan\nAnd', ['quoted', 'more']))
})
