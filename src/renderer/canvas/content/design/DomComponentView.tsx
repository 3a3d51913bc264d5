/*
 * Shows a design component in an embedded surface with its toolbar above. The one state object
 * from `useEmbeddedShape` feeds the surface, the toolbar's callbacks and the pointer input of the
 * content, so they agree on what is selected, active and expanded. The frame is left out until
 * `useWasInView` answers true, and it receives the shape's props as they are.
 */
import { MousePointerClickIcon } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import type { Editor } from 'tldraw'
import { EmbeddedShapeToolbar } from '../frame/EmbeddedShapeToolbar.tsx'
import { EmbeddedSurface } from '../frame/EmbeddedSurface.tsx'
import { useEmbeddedShape } from '../frame/use-embedded-shape.ts'
import { useWasInView } from '../frame/use-was-in-view.ts'
import { DesignFrame } from './DesignFrame.tsx'
import type { DomComponentShape } from './DomComponentShapeUtil.tsx'

export function DomComponentView({ editor, shape }: { editor: Editor; shape: DomComponentShape }) {
  const state = useEmbeddedShape(editor, shape)
  const { activate, expanded, isActive, isEditing, isSelected, select, setExpanded } = state
  const wasInView = useWasInView(editor, shape)
  // An effect event, so the effect below depends on `isSelected` alone and doesn't run again when
  // `setExpanded` is a new function.
  const collapse = useEffectEvent(() => setExpanded(false))
  useEffect(() => {
    // Also runs on mount: a shape that starts unselected is set to not expanded.
    if (!isSelected) collapse()
  }, [isSelected])
  return (
    <EmbeddedSurface
      editor={editor}
      shape={shape}
      state={state}
      toolbar={
        <EmbeddedShapeToolbar
          collapseLabel="Shrink preview"
          editIcon={MousePointerClickIcon}
          editing={isEditing}
          editingLabel="Interacting"
          editLabel="Interact"
          editor={editor}
          expanded={expanded}
          expandLabel="Expand preview"
          icon="flow"
          label="Drag design preview"
          shape={shape}
          title={shape.props.title || 'Design'}
          onActivate={activate}
          onEdit={() => undefined}
          onExpandedChange={setExpanded}
          onSelect={select}
        />
      }
    >
      <div
        className="canvas-design"
        data-corvana-dom-component=""
        style={{ pointerEvents: isActive ? 'auto' : 'none' }}
      >
        {wasInView && <DesignFrame {...shape.props} isActive={isActive} />}
      </div>
    </EmbeddedSurface>
  )
}
