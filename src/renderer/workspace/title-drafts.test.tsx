/*
 * Text typed for a title goes into a store shared by the whole module, and mounted components read
 * it back through the hook. The tests change that store by dispatched events or direct calls, then
 * read the text of detached elements. Changes run inside `act`, so that drawing and effects are
 * done before the text is compared.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it } from 'vitest'
import type { TitleTarget } from '../base/window-events.ts'
import {
  cancelTitleDraft,
  clearTitleDraft,
  dispatchTitleDraftEvent,
  moveTitleDraft,
  useTitleDraft,
} from './title-drafts.ts'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const task = { kind: 'tab', id: 'a' } as const
const file = { kind: 'file', filePath: '/p/new.md' } as const

function Title({ committed, target }: { committed: string; target: TitleTarget }) {
  return <b>{useTitleDraft(target, committed)}</b>
}

function show(target: TitleTarget, committed: string) {
  const element = document.createElement('div')
  const root = createRoot(element)
  const render = (title: string) => act(() => root.render(<Title committed={title} target={target} />))
  render(committed)
  return { render, text: () => element.textContent }
}

const type = (title: string, operationId?: number) =>
  act(() => dispatchTitleDraftEvent('corvana:workspace-title-draft', { target: task, title, operationId }))

// Drafts outlive a test and its roots stay mounted, so clearing one can still redraw them.
afterEach(() => {
  act(() => clearTitleDraft(task))
})

it('shows what is being typed in every view, until the stored title catches up', () => {
  const row = show(task, 'Old')
  const header = show(task, 'Old')
  type('New')
  expect([row.text(), header.text()]).toEqual(['New', 'New'])
  row.render('New')
  header.render('New')
  // The effect dropped the draft once 'New' was stored. Were it still there, it would hide
  // 'Newer'.
  row.render('Newer')
  expect(row.text()).toBe('Newer')
})

it('is not removed by the late cancel of an earlier edit', () => {
  const row = show(task, 'Old')
  type('New', 2)
  // The draft carries 2, so a cancel for 1 leaves it alone.
  expect(cancelTitleDraft(task, 1)).toBe(false)
  expect(row.text()).toBe('New')
  act(() => dispatchTitleDraftEvent('corvana:workspace-title-cancel', { target: task, operationId: 2 }))
  expect(row.text()).toBe('Old')
})

it('follows a renamed file', () => {
  const renamed = show(file, 'new')
  type('Draft')
  act(() => moveTitleDraft(task, file))
  expect(renamed.text()).toBe('Draft')
})
