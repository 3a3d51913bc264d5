/*
 * Mounts the button in a real DOM node for a running turn with an empty draft, then counts how
 * often onStop has run after each click of a series.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { SendButton } from './SendButton.tsx'

test('a double click stops one turn, and who goes on pressing also what begins behind it', () => {
  const box = document.body.appendChild(document.createElement('div'))
  const root = createRoot(box)
  const stop = vi.fn()
  flushSync(() =>
    root.render(<SendButton disabled={false} isEmpty isPreparing={false} isStreaming onStop={stop} />),
  )
  // `detail` is the click count within a series. Only 2 is skipped, so the running totals are 1,
  // 1, 2, 3.
  const stops = [1, 2, 3, 4].map(detail => {
    box.querySelector('button')!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
    return stop.mock.calls.length
  })
  flushSync(() => root.unmount())
  box.remove()
  expect(stops).toEqual([1, 1, 2, 3])
})
