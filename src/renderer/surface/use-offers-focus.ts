import { useLayoutEffect, useRef } from 'react'
import { type FocusOffer, offerFocus } from '../base/keyboard.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'

/** For a surface: while it is in view and can take letters. As long as its Task is being named, they are for the name. */
export function useOffersFocus(id: string, isReady: boolean, offer: FocusOffer): void {
  const isBeingNamed = useWorkspace(workspace => workspace?.renameRequest?.id === id)
  const latest = useRef(offer)
  latest.current = offer
  const isOffered = isReady && !isBeingNamed
  const hasType = offer.type !== undefined
  useLayoutEffect(() => {
    if (!isOffered) return
    return offerFocus(id, {
      element: () => latest.current.element(),
      focus: () => latest.current.focus(),
      type: hasType ? text => latest.current.type?.(text) : undefined,
    })
  }, [hasType, id, isOffered])
}
