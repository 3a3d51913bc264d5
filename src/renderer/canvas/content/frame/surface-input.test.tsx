/*
 * Mounts a tldraw canvas with two elements beside it and sends each a dragover, reading from
 * defaultPrevented whether the canvas took it.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { DefaultCanvas, TldrawEditor, useEditor } from 'tldraw'
import { expect, onTestFinished, test, vi } from 'vitest'
import { markDrag } from './surface-input.ts'

function Surface() {
  const mark = markDrag(useEditor())
  return <div data-surface onDragOverCapture={mark} onDropCapture={mark} />
}

test('what is dragged over a text on the canvas is for the text', async () => {
  const root = createRoot(document.body)
  onTestFinished(() => flushSync(() => root.unmount()))
  flushSync(() =>
    root.render(
      <TldrawEditor>
        <DefaultCanvas />
        <Surface />
        <div data-beside />
      </TldrawEditor>,
    ),
  )
  const isForCanvas = (selector: string) => {
    const event = new DragEvent('dragover', { bubbles: true, cancelable: true })
    document.querySelector(selector)?.dispatchEvent(event)
    return event.defaultPrevented
  }
  // The unmarked element comes first: once its event is taken, the canvas is known to be
  // listening, and the untouched event on the surface is then due to the mark.
  await vi.waitFor(() => expect(isForCanvas('[data-beside]')).toBe(true))
  expect(isForCanvas('[data-surface]')).toBe(false)
})
