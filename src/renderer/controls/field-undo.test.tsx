/*
 * Checks that a focused textarea takes React's new value while its defaultValue stays behind, and
 * that the first render after the blur brings both level.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { undoTypedWordsTogether } from './field-undo.ts'

test('a field that one writes in is left alone, and keeps up once one has left it', () => {
  undoTypedWordsTogether()
  const box = document.body.appendChild(document.createElement('div'))
  const root = createRoot(box)
  onTestFinished(() => {
    flushSync(() => root.unmount())
    box.remove()
  })
  // Renders synchronously, so the field can be read on the next line without waiting for React.
  const show = (value: string) => flushSync(() => root.render(<textarea readOnly value={value} />))
  show('')
  const field = box.querySelector('textarea')!
  field.focus()
  show('Hel')
  expect([field.value, field.defaultValue]).toEqual(['Hel', ''])
  field.blur()
  show('Hello')
  expect([field.value, field.defaultValue]).toEqual(['Hello', 'Hello'])
})
