/*
 * Puts a `ShapeTable` between the canvas shape and the multi-table editor. Edits go from the
 * editor into the table's state, and from there into the shape when they are stored; changes of
 * the shape's props come back through `follow`. Whether the shape is in use decides when a run of
 * edits ends and where the focus goes.
 */
import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import type { Editor } from 'tldraw'
import { isByKey } from '../../../base/keyboard.ts'
import { onDemand } from '../../../base/on-demand.ts'
import { useStoreValue } from '../../../base/value-store.ts'
import {
  loadMultiTableEditor,
  type MultiTableEditorProps,
  useTableSelectionInChat,
} from '../../../multi-table/index.ts'
import { MediaResolverProvider } from '../../../surface/media-url.tsx'
import { useCanvasTask } from '../../canvas-task.tsx'
import { pointerOnScreen } from '../frame/use-embedded-shape.ts'
import { ShapeTable, type TableShape } from './shape-table.ts'

const MultiTableEditor = onDemand(loadMultiTableEditor)

const CELL = '[data-multi-table-cell]'

type Selection = Parameters<NonNullable<MultiTableEditorProps['onSelectionChange']>>[0]

export interface TableContentProps {
  canvas: Editor
  expanded: boolean
  isActive: boolean
  /** What is selected in the table. */
  selectionRef: RefObject<Selection | undefined>
  shape: TableShape
}

/** The table of a shape in the editor that Tasks have, too. */
export function TableContent({ canvas, expanded, isActive, selectionRef, shape }: TableContentProps) {
  const { holdEdits, noteEdit, tab } = useCanvasTask()
  // Made once and kept through every render: it holds edits that the shape doesn't have yet. Later
  // props reach it through `follow`.
  const [table] = useState(() => new ShapeTable(canvas, shape, noteEdit))
  const { document, loadError } = useStoreValue(table.state)
  const selectInChat = useTableSelectionInChat(shape.id)
  // The cleanup that `connect` returns stores what is pending, so unmounting loses no edit.
  useEffect(() => table.connect(), [table])
  useEffect(() => holdEdits(table.store), [holdEdits, table])
  // Moving or resizing changes the props too, but `follow` returns at once while the document is
  // the same object.
  useEffect(() => table.follow(shape.props), [shape.props, table])
  useEffect(() => {
    // This also runs after mounting an idle table, where nothing is written because the document
    // is still the stored one.
    if (!isActive) table.leave()
  }, [isActive, table])
  const selectPressedCell = useEffectEvent(() => {
    if (expanded) return
    // The point comes from the canvas because the press happened before this effect. Another shape
    // or a panel may lie there, hence the check that the element belongs to this shape.
    const { x, y } = pointerOnScreen(canvas)
    const own = canvas.getContainer().querySelector(`[data-shape-id="${shape.id}"]`)
    const pressed = window.document.elementFromPoint(x, y)
    const isOwn = own?.contains(pressed)
    const cell = isOwn ? pressed?.closest<HTMLElement>(CELL) : undefined
    if (cell) cell.focus()
    // Enter has begun it, or a button: what is typed next must have a cell to go to.
    else if (isByKey() || !isOwn) own?.querySelector<HTMLElement>(CELL)?.focus()
  })
  // Runs after the commit in which the view drops `inert`; before that no cell could take the
  // focus. As an effect event, the handler reads the latest `expanded` without running again when
  // it changes.
  useEffect(() => {
    if (isActive) selectPressedCell()
  }, [isActive])
  const grow = useEffectEvent((size: { h: number; w: number }) => {
    // The shape only grows: in one 400 high, content of 450 makes it 450, and content of 300
    // leaves it at 400.
    const h = Math.max(size.h, shape.props.h)
    const w = Math.max(size.w, shape.props.w)
    if (h === shape.props.h && w === shape.props.w) return
    // Fitting the content is no edit by the user. As a remote change it stays out of the undo
    // history.
    canvas.store.mergeRemoteChanges(() =>
      canvas.updateShape<TableShape>({ id: shape.id, props: { h, w }, type: 'multi-table' }),
    )
  })
  return (
    <MediaResolverProvider projectId={tab.projectId}>
      <MultiTableEditor
        active={isActive}
        autoResizeToContent={!expanded}
        document={document}
        loaded
        loadError={loadError}
        saveDocument={next => {
          // The state has to change first, because `store` writes what it finds there.
          // `setDocument` below changes the state alone and leaves the writing for later.
          table.change(next)
          table.store()
          return true
        }}
        selectionKey={shape.id}
        setDocument={table.change}
        showTitle={false}
        title={document.title}
        onCellOpen={table.holdCell}
        onCellTyped={noteEdit}
        onContentSizeChange={size => grow(size)}
        onSelectionChange={selection => {
          selectionRef.current = selection
          selectInChat(selection)
        }}
        onTitleChange={title => table.change(current => ({ ...current, title }))}
      />
    </MediaResolverProvider>
  )
}
