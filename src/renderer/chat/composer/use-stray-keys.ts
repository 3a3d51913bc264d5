import { type RefObject, useEffect } from 'react'
import { isKeyboardInUse } from '../../controls/keyboard-in-use.ts'

/** The transcript, what was clicked to come to this chat, and buttons, which letters mean nothing to. */
const BESIDE_THE_BOX = 'button:not([role]), [role="log"], [role="treeitem"][aria-current]'

/**
 * Whoever has just read or copied an answer, or clicked the chat in the sidebar, and goes on typing or pasting means the
 * message box.
 */
export function useStrayKeys(field: RefObject<HTMLTextAreaElement | null>, isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return undefined
    const follow = (event: KeyboardEvent) => {
      const { activeElement } = document
      const isBeside = activeElement === document.body || activeElement?.closest(BESIDE_THE_BOX)
      if (event.defaultPrevented || !isBeside || isKeyboardInUse() || !writes(event)) return
      // The key goes to what has the focus by the end of this event.
      field.current?.focus()
    }
    document.addEventListener('keydown', follow)
    return () => document.removeEventListener('keydown', follow)
  }, [field, isActive])
}

function writes({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): boolean {
  if (ctrlKey || metaKey) return !altKey && key.toLowerCase() === 'v'
  // A space scrolls, or presses a button.
  return key.length === 1 && key !== ' '
}
