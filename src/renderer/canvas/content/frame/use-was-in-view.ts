import { useEffect, useState } from 'react'
import { type Editor, type TLShape, useValue } from 'tldraw'

/** What is expensive is made when the user first comes near it, and stays. */
export function useWasInView(editor: Editor, { id }: Pick<TLShape, 'id'>): boolean {
  const isInView = useValue('is in view', () => !editor.getCulledShapes().has(id), [editor, id])
  const [wasInView, setWasInView] = useState(isInView)
  if (isInView && !wasInView) setWasInView(true)
  return wasInView || isInView
}

const waiting: (() => void)[] = []

/** One after another, and between them the page answers the user. */
function takeTurns(): void {
  requestIdleCallback(
    () => {
      waiting.shift()?.()
      if (waiting.length > 0) takeTurns()
    },
    { timeout: 200 },
  )
}

/** The same for what holds the page up when several of it are made at once. */
export function useTurnInView(editor: Editor, shape: Pick<TLShape, 'id'>): boolean {
  const wasInView = useWasInView(editor, shape)
  const [hasTurn, setHasTurn] = useState(false)
  useEffect(() => {
    if (!wasInView) return
    const takeTurn = () => setHasTurn(true)
    waiting.push(takeTurn)
    if (waiting.length === 1) takeTurns()
    return () => {
      const place = waiting.indexOf(takeTurn)
      if (place !== -1) waiting.splice(place, 1)
    }
  }, [wasInView])
  return hasTurn
}
