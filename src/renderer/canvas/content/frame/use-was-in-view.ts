import { useState } from 'react'
import { type Editor, type TLShape, useValue } from 'tldraw'

/** What is expensive is made when the user first comes near it, and stays. */
export function useWasInView(editor: Editor, { id }: Pick<TLShape, 'id'>): boolean {
  const isInView = useValue('is in view', () => !editor.getCulledShapes().has(id), [editor, id])
  const [wasInView, setWasInView] = useState(isInView)
  if (isInView && !wasInView) setWasInView(true)
  return wasInView || isInView
}
