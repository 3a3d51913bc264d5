/** What is pressed for itself in a list or a table. Of a plain list these are the buttons and links in its entries. */
const ROWS =
  '[role="treeitem"], [role="option"], [role="tab"], [role^="menuitem"], [role="grid"] :is(td, th), [draggable="true"], li :is(a, button)'
const LISTS =
  '[role="grid"], [role="listbox"], [role="menu"], [role="tablist"], [role="tree"], ol, section, ul'
/** Nobody sees what has come, and holds back his finger, in less. */
const NOTICE_MS = 500
/** A press on these may close, open or sort something, which has to be stored or read first, or an agent has to stop. */
const CHANGING = 'button, [aria-expanded], [role^="menuitem"]'
const CHANGE_MS = 15_000

export const rowOf = (target: EventTarget | null | undefined): Element | undefined =>
  (target instanceof Element && target.closest(ROWS)) || undefined

/**
 * Lists change while somebody aims at them: an agent makes a Task, a sorted record goes to another place. A press counts all
 * the same, unless there is proof that its user can't have seen what it meets: another row of the same list has just come
 * under his resting pointer, and nothing that he has done can have brought it there. The answered function tells whether a
 * press misses what it was aimed at.
 */
export function followAim(page: Window): (press: PointerEvent) => boolean {
  let place: { x: number; y: number } | undefined
  /** What lies there. */
  let row: WeakRef<Element> | undefined
  let list: WeakRef<Element> | undefined
  /** When somebody else has brought that row, and the last one before that which the user can have seen there. */
  let broughtAt = -Infinity
  let seen: WeakRef<Element> | undefined
  /** When the user last did something that may bring another one, and how long that may take. */
  let deedAt = -Infinity
  let patience = NOTICE_MS
  let pressed: WeakRef<Element> | undefined

  const isAtRest = ({ clientX, clientY }: MouseEvent) => place?.x === clientX && place.y === clientY
  const meet = (event: PointerEvent) => {
    const { target, timeStamp: now } = event
    const met = rowOf(target)
    if (!met || met === row?.deref()) return
    const isHis = !isAtRest(event) || now - deedAt < patience
    const isBrought = !isHis && list?.deref()?.contains(met)
    if (isBrought && now - broughtAt >= NOTICE_MS) seen = row
    broughtAt = isBrought ? now : -Infinity
    // It has come.
    if (isAtRest(event)) patience = NOTICE_MS
    row = new WeakRef(met)
    list = new WeakRef(met.closest(LISTS) ?? met)
  }
  const aim = ({ clientX: x, clientY: y }: MouseEvent) => {
    place = { x, y }
    broughtAt = -Infinity
  }
  const noteDeed = (takes = NOTICE_MS) => {
    // Under Linux an input method gives each Enter the time of the first one.
    deedAt = performance.now()
    patience = takes
  }

  // It also tells what comes under a pointer that rests.
  page.addEventListener('pointerover', meet, true)
  page.addEventListener('pointermove', event => event.pointerType === 'mouse' && aim(event), true)
  for (const type of ['dragend', 'keydown', 'wheel'])
    page.addEventListener(type, () => noteDeed(), { capture: true, passive: true })
  page.addEventListener('pointerup', () => noteDeed(patience), true)
  // A small window lay over this one.
  page.addEventListener('focus', () => noteDeed(CHANGE_MS))
  page.addEventListener(
    'scroll',
    ({ target, timeStamp }) => {
      // A list glides on behind the wheel. An answer that grows beside it scrolls by itself.
      const isHis = timeStamp - deedAt < NOTICE_MS && target instanceof Element && target.matches(':hover')
      if (isHis) deedAt = timeStamp
    },
    { capture: true, passive: true },
  )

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
    const target = press.target instanceof Element ? press.target : undefined
    const met = rowOf(target)
    const isUnseen = met && met !== seen?.deref() && press.timeStamp - broughtAt < NOTICE_MS
    // A finger, and a tool that presses for its user, rest on nothing before.
    const isMissed = Boolean(isUnseen) && press.pointerType === 'mouse' && isAtRest(press)
    pressed = !isMissed && target ? new WeakRef(target) : undefined
    // He has seen by now what lies there.
    aim(press)
    noteDeed(target?.closest(CHANGING) ? CHANGE_MS : NOTICE_MS)
    return isMissed
  }
}
