import { expect, test } from 'vitest'
import { appendChatTextReferences } from '../chat-text-references.ts'
import { ComposerDraft, promptOf } from './composer-draft.ts'

const shown = (draft: ComposerDraft) => promptOf(draft.getSnapshot())

test('the arrow keys walk through what was sent and back to the draft', () => {
  const draft = new ComposerDraft()
  const quoting = appendChatTextReferences('Why?', ['a <b>'])
  draft.setText('Half')
  const sent = ['One', quoting]
  const walk = (step: 'showEarlier' | 'showLater') => {
    draft[step](sent)
    return shown(draft)
  }
  expect([walk('showEarlier'), walk('showEarlier'), walk('showEarlier')]).toEqual([quoting, 'One', 'One'])
  expect([walk('showLater'), walk('showLater'), walk('showLater')]).toEqual([quoting, 'Half', 'Half'])

  walk('showEarlier')
  draft.setText('Why not?')
  expect(draft.showLater(sent)).toBe(false)
})

test('a refused message comes back in front of what was written since', () => {
  const draft = new ComposerDraft()
  draft.setText('Plan')
  draft.addSelection('quoted')
  const putBack = draft.take()
  expect(shown(draft)).toBe('')
  draft.setText('And')
  draft.addSelection('more')
  putBack()
  expect(shown(draft)).toBe(appendChatTextReferences('Plan\nAnd', ['quoted', 'more']))
})
