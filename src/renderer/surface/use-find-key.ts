import { type RefObject, useEffect, useState } from 'react'
import { isKeyboardInUse } from '../controls/keyboard-in-use.ts'

/** How often the user has asked to find something here; `close` brings it back to zero. */
export function useFindKey(
  surface: RefObject<HTMLElement | null>,
  isInFront: boolean,
): { close: () => void; request: number } {
  const [request, setRequest] = useState(0)
  useEffect(() => {
    const open = (event: KeyboardEvent) => {
      const { altKey, ctrlKey, defaultPrevented, key, metaKey, shiftKey } = event
      const isFind = key.toLowerCase() === 'f' && (ctrlKey || metaKey) && !altKey && !shiftKey
      if (!isFind || defaultPrevented) return
      const isInside = surface.current?.contains(document.activeElement)
      // The settings may lie over the Task in front.
      const isCovered = !surface.current || surface.current.closest('[inert]') !== null
      if (isCovered || (!isInside && (!isInFront || isKeyboardInUse()))) return
      event.preventDefault()
      setRequest(count => count + 1)
    }
    document.addEventListener('keydown', open)
    return () => document.removeEventListener('keydown', open)
  }, [isInFront, surface])
  return { close: () => setRequest(0), request }
}
