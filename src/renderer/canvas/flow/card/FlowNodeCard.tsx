/*
 * Draws a flow node on the canvas: a header with title and fold button, below it a file or a
 * prompt panel, and a toolbar while the card is selected. Whether request or result is shown comes
 * from `useCardState`, which both the panel and the toolbar read. The same body moves between the
 * card and the full screen view. A run found in the store under the shape's id makes the border
 * glow and tells the panel that an answer is on its way.
 */
import { ChevronDownIcon, ChevronUpIcon } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { type Editor, HTMLContainer } from 'tldraw'
import { useStoreValue } from '../../../base/value-store.ts'
import {
  EmbeddedShapeFullScreen,
  type EmbeddedShapeState,
  EmbeddedShapeToolbar,
  useEmbeddedShape,
} from '../../content/index.ts'
import { FloatingToolbarButton } from '../../controls.tsx'
import {
  FLOW_NODE_KINDS,
  type FlowNodeShape,
  flowNodeContentType,
  flowNodeKind,
  flowNodePrompt,
  flowNodeTitle,
  foldedProps,
  hasFlowNodeOutput,
} from '../flow-node.ts'
import { flowRunsOf } from '../flow-runs.ts'
import { usePickedContext } from '../picker/picked-context.ts'
import { runFlowNode } from '../run-flow-node.ts'
import { FlowNodeFile } from './FlowNodeFile.tsx'
import { FlowNodePromptPanel } from './FlowNodePromptPanel.tsx'
import { keepWheelOfTexts } from './own-input.ts'
import '../flow.css'

/** In full screen every shape counts as edited, but a card shows there what it showed before: request or result. */
function useCardState(editor: Editor, shape: FlowNodeShape): EmbeddedShapeState {
  const state = useEmbeddedShape(editor, shape)
  const [isWriting, setWriting] = useState(false)
  const { expanded, isEditing, setExpanded, stopEditing } = state
  // Outside full screen the editor's own editing state counts. In full screen that state would say
  // "editing" for any card, so `isWriting` stands in for it.
  return {
    ...state,
    isEditing: expanded ? isWriting : isEditing,
    // Going in, `isWriting` takes over what the card showed: a card with its result open starts
    // with false and keeps showing the result. Coming out while the result is shown, editing is
    // ended as well, or the card would turn to its request.
    setExpanded: next => {
      setExpanded(next)
      if (next) setWriting(isEditing)
      else if (!isWriting) stopEditing()
    },
    stopEditing: expanded ? () => setWriting(false) : stopEditing,
  }
}

/** One request and its result. */
export function FlowNodeCard({ editor, shape }: { editor: Editor; shape: FlowNodeShape }) {
  const { props } = shape
  const state = useCardState(editor, shape)
  // Only this shape's entry is picked from the map of runs. It is undefined while nothing runs for
  // the card.
  const run = useStoreValue(flowRunsOf(editor).running, running => running.get(shape.id))
  const picked = usePickedContext()
  const cardRef = useRef<HTMLDivElement>(null)
  // Runs once after the first drawing. The element is there by then, as the card's outer `div` is
  // drawn in every state, folded or in full screen too.
  useEffect(() => keepWheelOfTexts(cardRef.current!), [])

  const kind = FLOW_NODE_KINDS[flowNodeKind(props)]
  const title = flowNodeTitle(props)
  const toolbar = (
    <FlowNodeToolbar editor={editor} isRunning={run !== undefined} shape={shape} state={state} />
  )
  // Built once here and placed in one of two spots below: in the card, or in the full screen view
  // while `expanded` is true. A collapsed card leaves it out, but full screen shows it even then.
  const body =
    flowNodeContentType(props) === 'file' ? (
      <FlowNodeFile editor={editor} shape={shape} />
    ) : (
      <FlowNodePromptPanel editor={editor} picked={picked} run={run} shape={shape} state={state} />
    )
  const FoldIcon = props.collapsed ? ChevronDownIcon : ChevronUpIcon
  return (
    <HTMLContainer style={{ height: props.h, pointerEvents: 'all', width: props.w }}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings looks and rules of a form along */}
      <div
        ref={cardRef}
        role="group"
        aria-label={`${kind.label}：${title}`}
        className="canvas-flow-card light"
        data-flow-node={flowNodeKind(props)}
        data-running={run ? '' : undefined}
      >
        {run && (
          <>
            <span aria-hidden className="flow-node-border-glow__halo" />
            <span aria-hidden className="flow-node-border-glow" />
          </>
        )}
        <header className="canvas-flow-card__header">
          <span className="canvas-flow-card__dot" style={{ background: kind.accent }} />
          <span className="canvas-flow-card__title" title={title}>
            {title}
          </span>
          <FloatingToolbarButton
            className="size-7"
            label={props.collapsed ? 'Expand node' : 'Collapse node'}
            onClick={() => {
              // Set before the change, so that one undo takes back the folding and nothing done
              // earlier.
              editor.markHistoryStoppingPoint('fold flow node')
              editor.updateShape({ id: shape.id, props: foldedProps(props), type: 'flow-node' })
            }}
          >
            <FoldIcon aria-hidden strokeWidth={1.5} />
          </FloatingToolbarButton>
        </header>
        {!props.collapsed && !state.expanded && body}
      </div>
      {state.isSelected && !state.expanded && toolbar}
      {state.expanded && (
        <EmbeddedShapeFullScreen editor={editor} toolbar={toolbar}>
          <div className="canvas-flow-card canvas-flow-card--expanded">{body}</div>
        </EmbeddedShapeFullScreen>
      )}
    </HTMLContainer>
  )
}

/**
 * The toolbar for both places, under the card and in full screen. Edit and Regenerate are added
 * only when there is a result to work on.
 */
function FlowNodeToolbar({
  editor,
  isRunning,
  shape,
  state,
}: {
  editor: Editor
  isRunning: boolean
  shape: FlowNodeShape
  state: EmbeddedShapeState
}) {
  const { activate, expanded, isEditing, select, setExpanded, stopEditing } = state
  const prompt = flowNodePrompt(shape.props).trim()
  // All three must hold: no run is going, the node is not a file node, and it has output.
  // Otherwise the props spread in below are missing altogether, not just disabled.
  const hasResult =
    !isRunning && flowNodeContentType(shape.props) !== 'file' && hasFlowNodeOutput(shape.props)
  return (
    <EmbeddedShapeToolbar
      collapseLabel="Collapse flow node"
      editor={editor}
      expanded={expanded}
      expandLabel="Expand"
      icon="flow"
      label="Node toolbar"
      shape={shape}
      title={flowNodeTitle(shape.props)}
      onActivate={select}
      onExpandedChange={setExpanded}
      {...(hasResult && {
        editDisabled: false,
        editing: isEditing,
        editingLabel: 'Result',
        editLabel: 'Edit',
        onEdit: () => (isEditing ? stopEditing() : activate()),
        // Asks again with the trimmed prompt stored in the shape. Picked context is no part of
        // this call, unlike when sending from the prompt panel. An empty prompt disables the
        // button.
        onRegenerate: () => void runFlowNode(editor, shape, prompt),
        regenerateDisabled: prompt === '',
      })}
    />
  )
}
