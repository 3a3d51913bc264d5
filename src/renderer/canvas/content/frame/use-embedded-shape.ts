import { useCallback, useState } from 'react'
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
