/*
 * Plays a closing and an opening element whose animations have both finished, and expects the
 * missed event for the closed one alone.
 */
import { expect, test, vi } from 'vitest'
import { tellLostAnimationEnds } from './lost-animation-ends.ts'

test('what has closed hears of the end of its animation, also when the browser has missed it', async () => {
  const stop = tellLostAnimationEnds(document.body)
  const [menu, open] = ['closed', 'open'].map(state => {
    const element = document.createElement('div')
    element.getAnimations = () => [{ animationName: 'pop-out', playState: 'finished' } as never]
    document.body.append(element)
    // Set only once the element is on the page, since the observer hears of changes inside the
    // watched tree and not of earlier ones.
    element.dataset.state = state
    return element
  })
  const ended = vi.fn()
  document.body.addEventListener('animationend', ended)
  // The event comes 400 ms after the change, so the test has to wait for it.
  await vi.waitFor(() => expect(ended).toHaveBeenCalled())
  expect(ended.mock.calls).toEqual([[expect.objectContaining({ animationName: 'pop-out', target: menu })]])
  stop()
  menu!.remove()
  open!.remove()
})
