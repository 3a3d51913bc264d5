/*
 * Plays a drag through synthetic window events and checks what followPointer reports once Escape
 * has broken it off.
 */
import { expect, test, vi } from 'vitest'
import { followPointer } from './follow-pointer.ts'

const pointer = (type: string, clientX: number) =>
  new PointerEvent(type, { bubbles: true, cancelable: true, clientX, pointerId: 1 })

test('Escape breaks a drag off, and nothing is dropped or clicked where it is let go', () => {
  const [onCancel, onClick, onEnd, onMove] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()]
  followPointer(pointer('pointerdown', 0), { handle: null, onCancel, onEnd, onMove })
  document.body.addEventListener('click', onClick)
  window.dispatchEvent(pointer('pointermove', 20))
  // Escape counts only after a move, which the event above supplies; without isDrag any move
  // starts the drag.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  window.dispatchEvent(pointer('pointermove', 40))
  window.dispatchEvent(pointer('pointerup', 40))
  // Has to follow the release at once, since the click is swallowed only until the next timeout
  // runs.
  document.body.click()
  expect(onMove).toHaveBeenCalledOnce()
  expect(onCancel).toHaveBeenCalledOnce()
  expect(onEnd).not.toHaveBeenCalled()
  expect(onClick).not.toHaveBeenCalled()
})
