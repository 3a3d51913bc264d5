import { useCallback, useEffect, useState } from 'react'
import { type Editor, type TLShape, useValue } from 'tldraw'
import { startEditingShape, stopEditingShape } from './editing-shape.ts'

export interface EmbeddedShapeState {
  /** Its content is in use: in its place, or in full screen. */
  isActive: boolean
  isEditing: boolean
  isSelected: boolean
  expanded: boolean
  setExpanded: (expanded: boolean) => void
  select: () => void
  /** False when the user can't work in it. */
  activate: (options?: { selectShape?: boolean }) => boolean
  stopEditing: () => void
}

/** Whether the user works in a shape or only with it. */
export function useEmbeddedShape(editor: Editor, { id }: Pick<TLShape, 'id'>): EmbeddedShapeState {
  const isEditing = useValue('is edited', () => editor.getEditingShapeId() === id, [editor, id])
  const isSelected = useValue('is selected', () => editor.getSelectedShapeIds().includes(id), [editor, id])
  const [expanded, setExpanded] = useState(false)
  const select = useCallback(() => {
    if (!editor.getSelectedShapeIds().includes(id)) editor.select(id)
  }, [editor, id])
  const activate = useCallback(
    ({ selectShape = false } = {}) => {
      if (selectShape) select()
      return startEditingShape(editor, { id })
    },
    [editor, id, select],
  )
  const stopEditing = useCallback(() => {
    stopEditingShape(editor, id)
    editor.getContainer().focus()
  }, [editor, id])
  const isCanvasFocused = useValue('is canvas focused', () => editor.getIsFocused(), [editor])
  useEffect(() => {
    // While it fills the screen every key is meant for it: else Delete would remove what nobody sees.
    if (expanded && isCanvasFocused && isSelected && !isEditing) startEditingShape(editor, { id })
  }, [editor, expanded, id, isCanvasFocused, isEditing, isSelected])
  return {
    activate,
    expanded,
    isActive: isEditing || expanded,
    isEditing,
    isSelected,
    select,
    setExpanded,
    stopEditing,
  }
}

/** Where the canvas has last seen the pointer: over what was pressed to begin the editing. */
export function pointerOnScreen(editor: Editor): { x: number; y: number } {
  return editor.pageToScreen(editor.inputs.getCurrentPagePoint())
}
