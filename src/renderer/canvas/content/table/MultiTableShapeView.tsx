/*
 * Joins the editing state of a shape to its surface, its toolbar and the table inside. The state
 * from `useEmbeddedShape` gets an `activate` of its own, which respects groups, before input
 * handling and surface receive it. What is selected in the table comes back through a ref that the
 * content fills and the input handling asks. The content itself is mounted late, when its turn
 * comes or the shape is in use.
 */
import { type ComponentProps, Suspense, useRef } from 'react'
import type { Editor } from 'tldraw'
import { EmbeddedShapeToolbar } from '../frame/EmbeddedShapeToolbar.tsx'
import { EmbeddedSurface } from '../frame/EmbeddedSurface.tsx'
import { useSurfaceInput } from '../frame/surface-input.ts'
import { useEmbeddedShape } from '../frame/use-embedded-shape.ts'
import { useTurnInView } from '../frame/use-was-in-view.ts'
import type { TableShape } from './shape-table.ts'
import { TableContent } from './TableContent.tsx'

/** Everything that isn't the table's margin. */
const INTERACTIVE = [
  'a, button, input, select, table, td, th, textarea, [contenteditable="true"]',
  '[role="button"], [role="checkbox"], [role="textbox"]',
  '[data-multi-table-cell], [data-multi-table-column-drag-handle], [data-multi-table-row-drag-handle]',
  '[data-multi-table-field-menu-trigger]',
].join()

export function MultiTableShapeView({ editor, shape }: { editor: Editor; shape: TableShape }) {
  const embedded = useEmbeddedShape(editor, shape)
  const { expanded, isActive, isEditing, setExpanded } = embedded
  /** Of a group the first press selects the whole, and the next one the table. */
  const outermost = () => {
    // Groups already selected are passed over on the way up. With the table in group G and nothing
    // selected the answer is G; once G is selected it is the table itself.
    const selected = new Set(editor.getSelectedShapeIds())
    return editor.getOutermostSelectableShape(shape.id, ({ id }) => !selected.has(id)).id
  }
  const select = () => {
    const id = outermost()
    if (!editor.getSelectedShapeIds().includes(id)) editor.select(id)
    // True only if the selection has reached the table. A press that got no further than its group
    // answers false, and `activate` then starts no editing.
    return id === shape.id
  }
  // The hook's `activate` is called without options: its own selecting would pick the table
  // directly and skip the group. Without `selectShape` the selection is left alone and editing is
  // tried at once.
  const activate: typeof embedded.activate = ({ selectShape = false } = {}) =>
    (!selectShape || select()) && embedded.activate()
  const state = { ...embedded, activate }
  // A shape put to use before its turn in the queue is drawn right away, so that there is
  // something to work in.
  const isDrawn = useTurnInView(editor, shape) || isActive
  const selectionRef: ComponentProps<typeof TableContent>['selectionRef'] = useRef(undefined)
  // Asked at the moment of the key press, since a change in the ref renders nothing. An empty
  // `checkedRows` counts as no selection, so the object's keys are counted.
  const hasSelection = () => {
    const { cellRange, checkedRows = {}, selectedColumnId } = selectionRef.current ?? {}
    return Boolean(cellRange || selectedColumnId || Object.keys(checkedRows).length > 0)
  }
  const input = useSurfaceInput({
    editor,
    interactive: INTERACTIVE,
    ownsDelete: hasSelection,
    shape,
    state,
  })
  return (
    <EmbeddedSurface
      editor={editor}
      shape={shape}
      state={state}
      toolbar={
        <EmbeddedShapeToolbar
          collapseLabel="Collapse multi-dimensional table"
          editing={isEditing}
          editor={editor}
          expanded={expanded}
          expandLabel="Expand multi-dimensional table"
          icon="table"
          label="Move multi-dimensional table"
          shape={shape}
          title="Table"
          onActivate={activate}
          onEdit={() => undefined}
          onExpandedChange={setExpanded}
          onSelect={select}
        />
      }
    >
      <div
        {...input}
        aria-label="Table"
        className="canvas-table light"
        data-corvana-embedded-expanded={expanded ? '' : undefined}
        data-corvana-multi-table=""
        inert={!isActive}
        role="application"
      >
        <Suspense>
          {isDrawn && (
            <TableContent
              canvas={editor}
              expanded={expanded}
              isActive={isActive}
              selectionRef={selectionRef}
              shape={shape}
            />
          )}
        </Suspense>
      </div>
    </EmbeddedSurface>
  )
}
