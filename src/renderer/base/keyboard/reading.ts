import { scrollerOf } from '../../controls/scroller-of.ts'
import { cursorMove } from '../../controls/system-keys.ts'
import { keptValue } from '../kept-value.ts'

/** Whoever has composed a word once will do so again, and in some languages everybody does. */
const composes = keptValue(
  'corvana:composes-words',
  stored => (typeof stored === 'boolean' ? stored : undefined),
  /^(?:ja|ko|zh)\b/.test(navigator.language),
)

/** As far as a browser goes. */
const LINE = 40
const PAGE = 0.875

/**
 * Whoever presses into an answer reads there, and his next letter leads to the message. An input method is off where no
 * text can stand, and would miss that letter. So whoever uses one is in the message at once, and scrolls from there until
 * he writes.
 */
export class Reading {
  #pressed: Element | undefined
  #text: Element | null = null
  /** With Shift the next press selects from here. */
  #caret: Range | undefined

  noteComposition(): void {
    if (!composes.read()) composes.write(true)
  }

  /** `lead` gives the text the keyboard. What is selected would be gone by that. */
  begin(pressed: Element, lead: () => void): void {
    const selection = document.getSelection()
    if (!composes.read() || selection?.isCollapsed === false) return
    this.#pressed = pressed
    this.#caret = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    lead()
    this.#text = document.activeElement
  }

  /** He presses anew. */
  end({ shiftKey }: Pick<MouseEvent, 'shiftKey'>): void {
    if (this.#pressed && shiftKey && this.#caret) {
      const { startContainer, startOffset } = this.#caret
      document.getSelection()?.collapse(startContainer, startOffset)
    }
    this.#pressed = undefined
  }

  /** Answers whether the key was for what he reads. */
  takes(event: KeyboardEvent): boolean {
    const isThere = document.activeElement === this.#text
    const scroller = isThere && this.#pressed ? scrollerOf(this.#pressed) : undefined
    const top = scroller && distanceOf(event, scroller)
    if (top) scroller.scrollBy({ behavior: event.repeat ? 'instant' : 'smooth', top })
    // A key that is only held for another one, as Shift for a capital, is nothing yet.
    else if (!event.getModifierState(event.key)) this.#pressed = undefined
    return Boolean(top)
  }
}

function distanceOf(event: KeyboardEvent, { clientHeight, scrollHeight }: Element): number | undefined {
  const { altKey, ctrlKey, isComposing, key, keyCode, metaKey, shiftKey } = event
  if (isComposing || keyCode === 229) return undefined
  // Control and the blank switch the input method.
  if (!altKey && !ctrlKey && !metaKey) {
    const page = clientHeight * PAGE
    if (key === 'PageDown' || (key === ' ' && !shiftKey)) return page
    if (key === 'PageUp' || key === ' ') return -page
  }
  const [direction, reach] = (!shiftKey && cursorMove(event)) || []
  const distance = reach === 'line' ? LINE : scrollHeight
  return direction === 'forward' ? distance : direction === 'backward' ? -distance : undefined
}
