/**
 * The keyboard is given, not taken. Whoever can take letters offers `focus()` under the id of what it shows, and whoever
 * shows something gives the keyboard to that id. What is typed until the two meet waits in a field that has the keyboard
 * meanwhile: input methods, Backspace and a paste work there as anywhere. A press elsewhere, Escape, Tab or another gift
 * drops it.
 */

export interface FocusOffer {
  /** Where letters belong. As long as it isn't there, or lies below another page, the keyboard waits. */
  element: () => Element | null | undefined
  /** Puts the keyboard there. */
  focus: () => void
  /** For letters that go to no field of this page: a shell's, a web page's. Enter is a line's end. */
  type?: (text: string) => void
}

const TEXT_FIELDS = 'input, textarea, [contenteditable="true"]'
/** They keep the keyboard to themselves, and let go by themselves. */
const KEEPERS = '[role="menu"], [role="dialog"], [role="alertdialog"]'
/** Nobody types that much in a moment: it was pasted, and is written a line at a time. */
const PASTED_LENGTH = 400

const offers = new Map<string, FocusOffer>()

interface Gift {
  id: string
  /** What was typed for it is being written there. */
  isArriving: boolean
  /** The rest of that. */
  text: string
}

/** The latest one, until everything has arrived. */
let gift: Gift | undefined
/** What has had the keyboard last where letters belong. */
let used: HTMLElement | undefined

/** The answered function ends the offer: what it belongs to is hidden, or gone. */
export function offerFocus(id: string, offer: FocusOffer): () => void {
  offers.set(id, offer)
  if (gift?.id === id) queueMicrotask(meet)
  return () => {
    if (offers.get(id) === offer) offers.delete(id)
  }
}

/** The user has asked for what has this id. `text` is what he has typed for it already. */
export function giveKeyboard(id: string, text = ''): void {
  // What a key that is arriving has opened gets the keys after it: a message was sent, and the next one begins.
  const goesOn = gift?.isArriving || gift?.id === id || gift?.id === UNKNOWN
  if (gift && goesOn) {
    gift.id = id
    if (waiting) waiting.value += text
    else gift.text += text
  } else {
    takeWaiting()
    gift = { id, isArriving: false, text }
  }
  // A menu in which it was chosen has closed by then.
  queueMicrotask(meet)
}

const UNKNOWN = ''

/** The user has asked for something that isn't known yet, as what lies below a Task that closes: the next gift is it. */
export function holdKeyboard(): void {
  giveKeyboard(UNKNOWN)
}

/** Back from another page, a menu or a name: to what had the keyboard before, else to what is shown. */
export function returnKeyboard(shownId: string): void {
  const before = used
  const isThere = before && isUsable(before) && isOffered(before)
  if (isThere && !gift) before.focus({ preventScroll: true })
  else giveKeyboard(shownId)
}

/** What was asked for doesn't come. */
export function dropGift(id: string): void {
  if (gift?.id === id) drop()
}

const isOffered = (element: Element) => [...offers.values()].some(offer => offer.element()?.contains(element))

const isUsable = (element: Element) =>
  element.isConnected && !element.closest('[inert]') && element.checkVisibility?.() !== false

function meet(): void {
  if (!gift || gift.isArriving) return
  const offer = offers.get(gift.id)
  const element = offer?.element()
  if (!offer || !element || !isUsable(element)) {
    wait(gift)
    return
  }
  // Its end comes back here.
  if (isComposing) return
  gift.text += takeWaiting()
  const before = document.activeElement
  offer.focus()
  // No letter belongs there, and none may go where the user was before.
  if (before instanceof HTMLElement && document.activeElement === before && !element.contains(before))
    before.blur()
  void arrive(gift, offer)
}

/** Types it as the user would: a line's end may send a message, or end a name, and the rest is for what comes after. */
async function arrive(given: Gift, offer: FocusOffer): Promise<void> {
  given.isArriving = true
  const isCurrent = () => offers.get(given.id) === offer
  if (offer.type) {
    if (given.text) offer.type(given.text)
    given.text = ''
  }
  const isPasted = given.text.length > PASTED_LENGTH
  while (given.text && isCurrent()) {
    const [piece = ''] = isPasted ? (/^(?:\n|[^\n]+)/.exec(given.text) ?? []) : given.text
    given.text = given.text.slice(piece.length)
    press(piece)
    // Pages and editors take in what was written before the next key.
    await Promise.resolve()
  }
  given.isArriving = false
  if (isCurrent()) gift = undefined
  else meet()
}

function press(text: string): void {
  const key = text === '\n' ? 'Enter' : text
  const isPlain = /^[a-z\d]$/i.test(key)
  const event = new KeyboardEvent('keydown', {
    bubbles: true,
    cancelable: true,
    code: isPlain ? `${/\d/.test(key) ? 'Digit' : 'Key'}${key.toUpperCase()}` : key,
    composed: true,
    key,
    keyCode: key === 'Enter' ? 13 : isPlain ? key.toUpperCase().charCodeAt(0) : 0,
  })
  const isOne = key === 'Enter' || [...key].length === 1
  if (isOne && !(document.activeElement ?? document.body).dispatchEvent(event)) return
  const field = document.activeElement
  if (key === 'Enter' ? field instanceof HTMLTextAreaElement : field?.matches(TEXT_FIELDS))
    document.execCommand('insertText', false, text)
}

let waiting: HTMLTextAreaElement | undefined
let isComposing = false

function wait(given: Gift): void {
  if (!waiting) {
    waiting = document.createElement('textarea')
    waiting.ariaLabel = 'What was opened is about to appear'
    waiting.style.cssText = 'position:fixed;bottom:0;width:1px;height:1px;opacity:0;pointer-events:none'
    waiting.value = given.text
    given.text = ''
    document.body.append(waiting)
    listenTo(waiting)
  }
  waiting.focus({ preventScroll: true })
}

function listenTo(field: HTMLTextAreaElement): void {
  field.addEventListener('compositionstart', () => {
    isComposing = true
  })
  field.addEventListener('compositionend', () => {
    isComposing = false
    queueMicrotask(meet)
  })
  field.addEventListener('keydown', ({ isComposing, key }) => {
    if (!isComposing && (key === 'Escape' || key === 'Tab')) drop()
  })
}

function takeWaiting(): string {
  const text = waiting?.value ?? ''
  const field = waiting
  waiting = undefined
  isComposing = false
  // Whoever gets the keyboard next takes it from there.
  if (field) queueMicrotask(() => field.remove())
  return text
}

function drop(): void {
  if (gift?.isArriving) return
  takeWaiting()
  gift = undefined
}

// For as long as the page lives.
window.addEventListener('pointerdown', drop, true)
window.addEventListener(
  'focusin',
  ({ target }) => {
    if (!(target instanceof HTMLElement) || target === waiting) return
    // The button of a menu that has closed takes back what it had.
    if (waiting && !target.closest(KEEPERS) && !offers.get(gift!.id)?.element()?.contains(target)) {
      queueMicrotask(() => waiting?.focus({ preventScroll: true }))
      return
    }
    if (isOffered(target)) used = target
  },
  true,
)
