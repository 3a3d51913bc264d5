import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it } from 'vitest'
import { TitleInput } from './TitleInput.tsx'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

it('goes along with a title that others give until the user types his own', () => {
  const element = document.body.appendChild(document.createElement('div'))
  const root = createRoot(element)
  const target = { id: 'chat', kind: 'tab' } as const
  const show = (title: string) =>
    act(() => root.render(<TitleInput target={target} title={title} onDone={() => {}} />))
  show('New Chat 1')
  show('Find a venue')
  const field = element.querySelector('input')!
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual(['Find a venue', 0, 12])

  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, 'Ven')
  act(() => void field.dispatchEvent(new Event('input', { bubbles: true })))
  show('Spring launch')
  expect(field.value).toBe('Ven')
  act(() => root.unmount())
  element.remove()
})
