import { type RefObject, useEffect } from 'react'
import { isKeyboardInUse } from '../../controls/keyboard-in-use.ts'
import { useComposerBridge } from '../composer/index.ts'

/** Letters mean nothing to them. */
const TAKES_NO_TEXT = 'button:not([role]), [role="log"]'
/** What was clicked to come to the chat that is the Task in front. */
const LEADS_HERE = 'button:not([role]), [role="treeitem"][aria-current]'

/**
 * Whoever has just read or copied an answer, or clicked the chat in the sidebar, and goes on typing or pasting means the
 * message box.
 */
export function useStrayKeys(chat: RefObject<HTMLElement | null>, isInFront: boolean): void {
  const composer = useComposerBridge()
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      const { activeElement } = document
      if (event.defaultPrevented || !activeElement || !writes(event) || isKeyboardInUse()) return
      const isHere = chat.current?.contains(activeElement)
        ? activeElement.closest(TAKES_NO_TEXT)
        : isInFront && (activeElement === document.body || activeElement.closest(LEADS_HERE))
      // The key goes to what has the focus by the end of this event.
      if (isHere) composer.current?.focus()
    }
    document.addEventListener('keydown', follow)
    return () => document.removeEventListener('keydown', follow)
  }, [chat, composer, isInFront])
}

function writes({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): boolean {
  if (ctrlKey || metaKey) return !altKey && key.toLowerCase() === 'v'
  // A space scrolls, or presses a button.
  return key.length === 1 && key !== ' '
}
