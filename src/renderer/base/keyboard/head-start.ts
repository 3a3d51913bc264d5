import { keptValue } from '../kept-value.ts'
import { FIELDS } from './layers.ts'

/** One letter may be composed of its accent alone, and needs no input method. */
const WORD = /\p{L}{2}|[\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]/u

/** Whoever has composed a word once will do so again, and in some languages everybody does. */
const composes = keptValue(
  'corvana:composes-words',
  stored => (typeof stored === 'boolean' ? stored : undefined),
  /^(?:ja|ko|zh)\b/.test(navigator.language),
)

/** The browser has one selection, and the text needs it. What was selected before is only drawn so meanwhile. */
const SELECTED = 'corvana-selected-before'

/**
 * An input method is off where no text can stand, and would miss the letter that leads to one. So whoever uses one has the
 * keyboard in the text right behind a press that letters lead on from, as into an answer or on a row. Only a word that he
 * composes stays there: any other key, and the next press, find all as he has left it.
 */
export class HeadStart {
  #goBack: (() => void) | undefined

  /** What he has selected is so for him. */
  get isUnderWay(): boolean {
    return this.#goBack !== undefined
  }

  /** What is being written stays where it has begun. */
  stay(): void {
    this.#leave()
  }

  noteComposed(text: string): void {
    if (WORD.test(text) && !composes.read()) composes.write(true)
  }

  /** `lead` gives the text the keyboard. */
  begin(lead: () => void): void {
    if (!composes.read()) return
    const at = document.activeElement
    const select = keepSelection()
    lead()
    const text = document.activeElement
    if (text === at) {
      this.#leave()
      return
    }
    this.#goBack = () => {
      if (document.activeElement !== text) return
      select?.()
      if (at instanceof HTMLElement && at !== document.body) at.focus({ preventScroll: true })
      else if (text instanceof HTMLElement) text.blur()
    }
  }

  end(): void {
    this.#leave()?.()
  }

  #leave(): (() => void) | undefined {
    const goBack = this.#goBack
    this.#goBack = undefined
    CSS.highlights?.delete(SELECTED)
    return goBack
  }
}

function keepSelection(): (() => void) | undefined {
  const selection = document.getSelection()
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {}
  // To select in a field is to go there.
  if (!selection || !anchorNode || !focusNode || anchorNode.parentElement?.closest(FIELDS)) return undefined
  if (!selection.isCollapsed)
    CSS.highlights?.set(SELECTED, new Highlight(selection.getRangeAt(0).cloneRange()))
  return () => {
    if (anchorNode.isConnected && focusNode.isConnected)
      selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  }
}
