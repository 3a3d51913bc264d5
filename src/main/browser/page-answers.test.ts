import { expect, it } from 'vitest'
import { cleanPageContext, cleanPageSelection } from './page-answers.ts'

it('cuts whatever a page answers to what may be handed on', () => {
  const context = cleanPageContext({
    headings: [' One ', '', 7, ...Array(9).fill('h'.repeat(100))],
    interactiveElements: [
      {},
      'link',
      { href: 'javascript:1' },
      { href: 'https://a.example/b?token=1#c', label: 'B' },
    ],
    visibleText: '😀'.repeat(5000),
  })
  expect(context?.headings).toEqual(['One', ...Array(5).fill('h'.repeat(80))])
  expect(context?.interactiveElements).toEqual([{ href: 'https://a.example/b', label: 'B' }])
  expect([...(context?.visibleText ?? '')]).toHaveLength(4000)
  expect(cleanPageContext({ headings: 'x', interactiveElements: {}, visibleText: '  ' })).toBeNull()
})

it('keeps a selection as it was, and nothing of one that is empty', () => {
  const element = { heading: '', href: 'https://a.example/?secret=1', tagName: 'P' }
  expect(cleanPageSelection({ anchor: { prefix: ' ' }, element, text: '  two\n lines ' })).toEqual({
    element: { href: 'https://a.example/', tagName: 'p' },
    text: '  two\n lines ',
  })
  for (const answer of [null, [], { text: ' \n' }, { text: 5 }])
    expect(cleanPageSelection(answer)).toBeUndefined()
})
