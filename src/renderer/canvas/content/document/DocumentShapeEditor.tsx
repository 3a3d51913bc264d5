/*
 * Frames the document's text as a shape on the canvas: surface, toolbar, input handlers and the
 * page itself. The state from `useEmbeddedShape` is handed to all of them, and `isActive` decides
 * whether the page takes part in input at all, since it is inert otherwise. The text is a child of
 * a `Suspense` without a fallback, so the page stays blank while the kit loads.
 */
import { Suspense } from 'react'
import type { Editor } from 'tldraw'
import { EmbeddedShapeToolbar } from '../frame/EmbeddedShapeToolbar.tsx'
import { EmbeddedSurface } from '../frame/EmbeddedSurface.tsx'
import { useSurfaceInput } from '../frame/surface-input.ts'
import { useEmbeddedShape } from '../frame/use-embedded-shape.ts'
import { useTurnInView } from '../frame/use-was-in-view.ts'
import { DocumentContent } from './DocumentContent.tsx'
import type { DocumentShape } from './shape-document.ts'

/** Everything that isn't the page's margin. */
const INTERACTIVE =
  'a, button, input, select, textarea, [contenteditable="true"], [role="button"], [role="textbox"], .bn-block-content'

export function DocumentShapeEditor({ editor, shape }: { editor: Editor; shape: DocumentShape }) {
  const state = useEmbeddedShape(editor, shape)
  // The toolbar calls `activate` before `onEdit`. That is why `onEdit` can be empty below, though
  // it has to be given: without it the toolbar leaves out the edit button.
  const { activate, expanded, isActive, isEditing, select, setExpanded } = state
  // An active document is drawn even if its turn hasn't come, as the user is about to write in it.
  const isDrawn = useTurnInView(editor, shape) || isActive
  const input = useSurfaceInput({ editor, interactive: INTERACTIVE, shape, state, takesEscape: true })
  return (
    <EmbeddedSurface
      editor={editor}
      shape={shape}
      state={state}
      toolbar={
        <EmbeddedShapeToolbar
          collapseLabel="Collapse document"
          editing={isEditing}
          editor={editor}
          expanded={expanded}
          expandLabel="Expand document"
          icon="document"
          label="Drag document"
          shape={shape}
          title="Document"
          onActivate={activate}
          onEdit={() => undefined}
          onExpandedChange={setExpanded}
          onSelect={select}
        />
      }
    >
      <div
        {...input}
        aria-label="Document"
        className="canvas-document light"
        inert={!isActive}
        role="application"
      >
        <div className="canvas-document__page blocknote-document-preview workspace-document-editor">
          <Suspense>
            {isDrawn && (
              <DocumentContent canvas={editor} expanded={expanded} isActive={isActive} shape={shape} />
            )}
          </Suspense>
        </div>
      </div>
    </EmbeddedSurface>
  )
}
