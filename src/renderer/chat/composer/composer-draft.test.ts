import { expect, test } from 'vitest'
import { appendChatTextReferences } from '../chat-text-references.ts'
import { ComposerDraft, promptOf } from './composer-draft.ts'

const shown = (draft: ComposerDraft) => promptOf(draft.getSnapshot())

test('the arrow keys walk through what was sent, also what still waits in the queue, and back to the draft', () => {
  const draft = new ComposerDraft()
  const quoting = appendChatTextReferences('Why?', ['a <b>'])
  draft.setText('Queued')
  draft.take(['One', quoting])
  draft.setText('Half')

  const walk = (step: 'showEarlier' | 'showLater', history = ['One', quoting]) => {
    draft[step](history)
    return shown(draft)
  }
  expect([walk('showEarlier'), walk('showEarlier'), walk('showEarlier'), walk('showEarlier')]).toEqual([
    'Queued',
    quoting,
    'One',
    'One',
  ])
  expect([walk('showLater'), walk('showLater'), walk('showLater')]).toEqual([quoting, 'Queued', 'Half'])
  expect(draft.showLater(['One'])).toBe(false)

  // The queued one was sent meanwhile: it stands there once.
  const later = ['One', quoting, 'Queued']
  expect([walk('showEarlier', later), walk('showEarlier', later)]).toEqual(['Queued', quoting])
})

test('a refused message comes back in front of what was written since', () => {
  const draft = new ComposerDraft()
  draft.setText('Plan')
  draft.addSelection('quoted')
  const putBack = draft.take([])
  expect(shown(draft)).toBe('')
  draft.setText('And')
  draft.addSelection('more')
  putBack()
  expect(shown(draft)).toBe(appendChatTextReferences('Plan\nAnd', ['quoted', 'more']))
  expect(draft.showEarlier([])).toBe(false)
})
