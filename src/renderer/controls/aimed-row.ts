/** What is pressed for itself in a list or a table. Of a plain list these are the buttons and links in its entries. */
const ROWS =
  '[role="treeitem"], [role="option"], [role="tab"], [role^="menuitem"], [role="grid"] :is(td, th), [draggable="true"], li :is(a, button)'

export const rowOf = (target: EventTarget | null | undefined): Element | undefined =>
  (target instanceof Element && target.closest(ROWS)) || undefined

/**
 * Lists change while somebody aims at them: an agent makes a Task, a sorted record goes to another place. A press is meant
 * for the row that lay under the pointer when that last moved, and not for one that has come there since. What he brings
 * there himself is different: he has closed the row before it, opened a menu, or scrolled. The answered function tells
 * whether a press misses what it was aimed at.
 */
export function followAim(page: Window): (press: PointerEvent) => boolean {
  let row: WeakRef<Element> | undefined
  let place: { x: number; y: number } | undefined
  /** Since the user did something else, the pointer has met no other row. */
  let bringsNext = true
  let pressed: WeakRef<Element> | undefined

  const isAtRest = ({ clientX, clientY }: MouseEvent) => place?.x === clientX && place.y === clientY
  const aim = ({ clientX: x, clientY: y, target }: MouseEvent) => {
    const at = rowOf(target)
    if (row?.deref() !== at) row = at && new WeakRef(at)
    place = { x, y }
    bringsNext = false
  }
  const meet = (event: PointerEvent) => {
    const at = rowOf(event.target)
    if (bringsNext && at && at !== row?.deref()) aim(event)
  }
  const expectNext = () => {
    bringsNext = true
  }

  page.addEventListener('pointermove', event => event.pointerType === 'mouse' && aim(event), true)
  // It also tells what comes under a pointer that rests.
  page.addEventListener('pointerover', meet, true)
  page.addEventListener('keydown', expectNext, true)
  page.addEventListener('wheel', expectNext, { capture: true, passive: true })
  // A small window lay over this one.
  page.addEventListener('focus', expectNext)

  // A row that goes away while the button is down has been pressed all the same.
  page.addEventListener(
    'click',
    event => {
      const target = pressed?.deref()
      pressed = undefined
      const isElsewhere = event.detail > 0 && isAtRest(event) && rowOf(event.target) !== rowOf(target)
      if (!isElsewhere || !rowOf(target)?.isConnected) return
      event.preventDefault()
      event.stopImmediatePropagation()
      target?.dispatchEvent(new MouseEvent('click', event))
    },
    true,
  )

  return press => {
    meet(press)
    const at = rowOf(press.target)
    // A finger, and a tool that presses for its user, aim at nothing before.
    const isMissed = isAtRest(press) && at !== undefined && at !== row?.deref()
    pressed = !isMissed && press.target instanceof Element ? new WeakRef(press.target) : undefined
    // He has seen by now what lies there.
    aim(press)
    expectNext()
    return isMissed
  }
}
