import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { type Editor, isShapeId, type TLShapeId } from 'tldraw'
import { centerOnLayer, selectLayer } from './layer-edits.ts'
import type { LayerRowPlace } from './layer-rows.ts'

const rowIdOf = (target: EventTarget): TLShapeId | undefined => {
  const id = target instanceof Element ? target.closest('[data-layer-id]')?.getAttribute('data-layer-id') : ''
  return id && isShapeId(id) ? id : undefined
}

interface LayerKeysOptions {
  editor: Editor
  list: RefObject<HTMLElement | null>
  onToggle: (id: TLShapeId) => void
  /** Draws the row at this place. */
  reveal: (index: number) => void
  rows: readonly LayerRowPlace[]
}

/**
 * The list of layers by keyboard: Tab leads to one row, the arrow keys from there to all others. What the list makes nothing
 * of, such as Delete, is meant for the selected shapes.
 */
export function useLayerKeys({ editor, list, onToggle, reveal, rows }: LayerKeysOptions) {
  const [lastId, setLastId] = useState<TLShapeId>()
  const wantedId = useRef<TLShapeId>(undefined)
  const tabStopId = rows.some(({ id }) => id === lastId) ? lastId : rows[0]?.id

  useEffect(() => {
    // A row that was out of view is drawn a moment after it was asked for.
    const { current: id } = wantedId
    const row = id && list.current?.querySelector<HTMLElement>(`[data-layer-id="${CSS.escape(id)}"]`)
    if (!row) return
    wantedId.current = undefined
    row.focus({ preventScroll: true })
  })

  const focusRow = (index: number) => {
    const row = rows[index]
    if (!row) return
    wantedId.current = row.id
    reveal(index)
    setLastId(row.id)
  }

  /** Answers whether the key was one for the list. */
  const act = (event: KeyboardEvent, index: number): boolean => {
    const { depth, hasChildren, id, isExpanded } = rows[index]!
    switch (event.key) {
      case 'ArrowDown':
        focusRow(Math.min(index + 1, rows.length - 1))
        return true
      case 'ArrowUp':
        focusRow(Math.max(index - 1, 0))
        return true
      case 'Home':
        focusRow(0)
        return true
      case 'End':
        focusRow(rows.length - 1)
        return true
      case 'ArrowRight':
        if (hasChildren && !isExpanded) onToggle(id)
        else if (hasChildren) focusRow(index + 1)
        return true
      case 'ArrowLeft':
        if (hasChildren && isExpanded) onToggle(id)
        else focusRow(rows.findLastIndex((row, place) => place < index && row.depth < depth))
        return true
      case 'Enter':
      case ' ':
        selectLayer(editor, id, event.shiftKey || event.ctrlKey || event.metaKey)
        centerOnLayer(editor, id)
        return true
      default:
        return false
    }
  }

  return {
    tabStopId,
    treeProps: {
      onFocus: (event: FocusEvent) => {
        const id = rowIdOf(event.target)
        if (id) setLastId(id)
      },
      onKeyDown: (event: KeyboardEvent) => {
        const id = rowIdOf(event.target)
        const index = rows.findIndex(row => row.id === id)
        // The buttons and the field of a row have keys of their own.
        const isOnRow =
          event.target instanceof Element && event.target.matches('[role=treeitem], .canvas-layers__main')
        if (index < 0 || !isOnRow || !act(event, index)) return
        event.preventDefault()
        event.stopPropagation()
      },
      onKeyDownCapture: (event: KeyboardEvent) => {
        // The kit would move the selected shapes, or write in them.
        if (/^(?:Arrow|Home|End|Enter| |Tab|F2)/.test(event.key)) editor.markEventAsHandled(event)
      },
      onKeyUpCapture: (event: KeyboardEvent) => editor.markEventAsHandled(event),
    },
  }
}
