/*
 * Joins a React component to a `ShapeDocument`, which does the actual editing. Rendering suspends
 * until the kit is loaded; then one `ShapeDocument` is made per mount and kept in state, and
 * effects connect it to the canvas, offer its history and pass later props to `follow`. Changes
 * therefore arrive through `follow` and not through a new editor.
 */
import { use, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Editor } from 'tldraw'
import { loadLiveDocument } from '../../../document/index.ts'
import { offerEditHistory } from '../../../surface/edit-history.ts'
import { useCanvasTask } from '../../canvas-task.tsx'
import { pointerOnScreen } from '../frame/use-embedded-shape.ts'
import { type DocumentKit, type DocumentShape, ShapeDocument } from './shape-document.ts'

export interface DocumentContentProps {
  canvas: Editor
  expanded: boolean
  isActive: boolean
  shape: DocumentShape
}

/**
 * Shared by the whole module: `use` needs the same promise on each render, and further documents
 * reuse the load.
 */
let loading: Promise<DocumentKit> | undefined

/** The text of a document shape. The kit that it is written with comes with the first one. */
export function DocumentContent({ canvas, expanded, isActive, shape }: DocumentContentProps) {
  loading ??= loadLiveDocument()
  const kit = use(loading)
  const { holdEdits, noteEdit, tab } = useCanvasTask()
  // The document is made once, so it reads the project through this ref and not from the first
  // render's value.
  const projectId = useRef(tab.projectId)
  const [document] = useState(
    () =>
      new ShapeDocument(
        { canvas, id: shape.id, kit, noteEdit, projectId: () => projectId.current },
        shape.props,
      ),
  )
  useLayoutEffect(() => {
    projectId.current = tab.projectId
  })
  useEffect(() => document.connect(), [document])
  useEffect(() => offerEditHistory(document.history), [document])
  useEffect(() => holdEdits(document.store), [document, holdEdits])
  useEffect(() => document.follow(shape.props), [document, shape.props])
  // `leave` is the cleanup here: it runs when the document stops being active or unmounts.
  useEffect(() => (isActive ? document.leave : undefined), [document, isActive])
  const wasActive = useRef(false)
  // Also after a button of the toolbar has had the keyboard.
  useEffect(() => {
    // The pointer places the cursor only on activation in place. Collapsing an active document
    // passes undefined, so the cursor stays where it was.
    if (isActive) document.focus(wasActive.current || expanded ? undefined : pointerOnScreen(canvas))
    wasActive.current = isActive
  }, [canvas, document, expanded, isActive])
  return (
    <kit.DocumentView
      className="mx-auto max-w-3xl select-text py-8"
      editor={document.editor}
      hasMenus={isActive}
      isPaper
      menuContainer={canvas.getContainer()}
    />
  )
}
