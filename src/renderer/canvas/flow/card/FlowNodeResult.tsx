/*
 * Shows what a run has produced, as a live component, a picture or text. A component node with a
 * readable tree comes first, then a node whose source gives images, and all else is text, streamed
 * from the run or taken from the props. What people do in a live component is written back to the
 * shape as its output. `ComponentPreview` tells such changes from those that come from elsewhere,
 * and starts the component again only for the latter.
 */
import { Suspense, useMemo, useRef, useState } from 'react'
import { type Editor, type TLShapeId, useValue } from 'tldraw'
import { exportComponentSource } from '../../../../shared/design-system/component-source.ts'
import type { ComponentTree } from '../../../../shared/design-system/component-tree.ts'
import { onDemand } from '../../../base/on-demand.ts'
import { useCopy } from '../../../base/use-copy.ts'
import { useStoreValue, ValueStore } from '../../../base/value-store.ts'
import { Button } from '../../../controls/button.tsx'
import { Spinner } from '../../../controls/spinner.tsx'
import { type ComponentInteractionState, loadComponentTreeRenderer } from '../../../design-system/index.ts'
import { CodeBlock } from '../../../markdown-view/CodeBlock.tsx'
import { MessageResponse } from '../../../markdown-view/MessageResponse.tsx'
import { useWorkspace } from '../../../workspace/workspace-store.ts'
import { CanvasPanelSegmented } from '../../controls.tsx'
import {
  type FlowNodeProps,
  type FlowNodeShape,
  flowNodeImage,
  flowNodeOutputType,
  flowNodeTree,
  isComponentNode,
} from '../flow-node.ts'
import type { FlowRun } from '../flow-runs.ts'
import { ownInput, SCROLLS } from './own-input.ts'

/**
 * Its code is loaded when first drawn, hence the `Suspense` around it in `ComponentPreview`.
 */
const ComponentTreeRenderer = onDemand(loadComponentTreeRenderer)

interface FlowNodeResultProps {
  editor: Editor
  /** Text can be marked in it. Before, a press anywhere moves the card. */
  isSelected: boolean
  run: FlowRun | undefined
  shape: FlowNodeShape
}

export function FlowNodeResult({ editor, isSelected, run, shape }: FlowNodeResultProps) {
  const { props } = shape
  const { componentTreeJson } = props
  // Depends on the JSON alone, so the tree stays the same object while other props change, as they
  // do with each input in the preview. A new object each time would have the source exported
  // again.
  const tree = useMemo(() => flowNodeTree({ componentTreeJson } as FlowNodeProps), [componentTreeJson])
  // Read through `useValue` because the answer hangs on other shapes: it is worked out again when
  // an edge or the source node changes, though this shape has not.
  const shownType = useValue('shown output', () => shownOutputType(editor, shape), [editor, shape])
  if (isComponentNode(props) && tree) return <ComponentResult editor={editor} shape={shape} tree={tree} />
  if (shownType === 'image') {
    const image = flowNodeImage(props)
    return (
      <div className="canvas-flow-card__output">
        {image ? (
          <img alt="Model output" className="size-60 object-contain" draggable={false} src={image} />
        ) : (
          <p className="text-muted-foreground">Waiting for image output…</p>
        )}
      </div>
    )
  }
  return (
    <div
      className="canvas-flow-card__output"
      data-selectable={isSelected || undefined}
      {...(isSelected && ownInput(editor))}
      {...SCROLLS}
    >
      <AnswerText run={run} text={props.outputText} />
    </div>
  )
}

/**
 * Stands in when there is no run, since a hook must be called on every drawing and needs a store
 * to read.
 */
const NO_TEXT = new ValueStore('')

/** One and the same while the answer streams and when it stands: a long one would take seconds to be drawn anew. */
function AnswerText({ run, text }: { run: FlowRun | undefined; text: string | undefined }) {
  const streamed = useStoreValue(run?.text ?? NO_TEXT)
  // During a run the stored text is passed over even if the stream is still empty, so the old
  // answer gives way to the waiting line.
  const shown = run ? streamed : text
  if (!shown) return <p className="text-muted-foreground">Waiting for model output…</p>
  return <MessageResponse isStreaming={run !== undefined}>{shown}</MessageResponse>
}

/** A card behind a picture waits for pictures. */
function shownOutputType(editor: Editor, { id, props }: FlowNodeShape): 'image' | 'text' {
  if (isComponentNode(props)) return 'text'
  // Edges on both sides of the node are bound to it, so the target is compared: for B in A → B → C
  // only the edge from A passes. With several edges coming in, the first one found decides.
  const edge = editor
    .getBindingsToShape(id, 'flow-edge')
    .map(({ fromId }) => editor.getShape(fromId))
    .find(shape => shape?.type === 'flow-edge' && shape.props.target === id)
  const source = edge?.type === 'flow-edge' ? editor.getShape(edge.props.source as TLShapeId) : undefined
  return source?.type === 'flow-node' ? flowNodeOutputType(source.props) : 'text'
}

type View = 'code' | 'preview'

const VIEWS: { id: View; label: string }[] = [
  { id: 'preview', label: 'Preview' },
  { id: 'code', label: 'Code' },
]

/**
 * Holds the two views of a finished component. The choice between them lives here and not in the
 * shape, so it starts at the preview whenever this is mounted.
 */
function ComponentResult({
  editor,
  shape,
  tree,
}: Pick<FlowNodeResultProps, 'editor' | 'shape'> & { tree: ComponentTree }) {
  const [view, setView] = useState<View>('preview')
  const { copy, isCopied } = useCopy()
  // Exported from the tree and not from what the agent wrote, and done again only for another
  // tree.
  const code = useMemo(() => exportComponentSource(tree), [tree])
  return (
    <div className="canvas-flow-card__component" {...ownInput(editor)}>
      <header className="flex shrink-0 items-center gap-2">
        <span className="min-w-0 flex-1 truncate font-medium">Component result</span>
        {view === 'code' && (
          <Button
            aria-label={isCopied ? 'Component code copied' : 'Copy component code'}
            size="sm"
            variant="ghost"
            onClick={() => copy(code)}
          >
            {isCopied ? 'Copied' : 'Copy'}
          </Button>
        )}
        <div className="w-36">
          <CanvasPanelSegmented label="Result view" options={VIEWS} value={view} onValueChange={setView} />
        </div>
      </header>
      {view === 'code' ? (
        <div className="canvas-flow-card__code" {...SCROLLS}>
          <CodeBlock code={code} showLineNumbers language="tsx" />
        </div>
      ) : (
        <ComponentPreview editor={editor} shape={shape} tree={tree} />
      )}
    </div>
  )
}

/**
 * Runs the component and keeps its state in step with the shape. State goes out through `record`
 * and comes in only at mount, so a change from outside needs a new `key`. The key joins a count
 * and the tree's JSON: either one changing throws the old instance away.
 */
function ComponentPreview({
  editor,
  shape,
  tree,
}: {
  editor: Editor
  shape: FlowNodeShape
  tree: ComponentTree
}) {
  const { componentOutputJson = '{}', componentTreeJson, designSystemTabId = '' } = shape.props
  const workspaceTabs = useWorkspace(workspace => workspace?.tabs) ?? []
  /** What people did in it is known to it already. Anything else, such as what undo has brought back, is drawn anew. */
  const [told] = useState(() => new ValueStore(componentOutputJson))
  // Example: it starts with count 0 and "{}". Input makes `record` write a new output, which
  // equals `told`, so the count stays 0 and the component keeps its focus. Undo brings back "{}",
  // which matches neither the last output drawn nor `told`: the count becomes 1 and the component
  // starts anew from "{}".
  const drawn = useRef({ count: 0, output: componentOutputJson })
  if (componentOutputJson !== drawn.current.output && componentOutputJson !== told.get())
    drawn.current.count++
  // Updated on every drawing, so one change from outside is counted once and not again by later
  // drawings.
  drawn.current.output = componentOutputJson

  const record = (state: ComponentInteractionState) => {
    const output = JSON.stringify(state)
    // Must come before `updateShape`: the drawing that follows would otherwise take the person's
    // own input for a change from outside and start the component again.
    told.set(output)
    // The same JSON goes into `outputText` too, so both props agree after each input.
    editor.updateShape({
      id: shape.id,
      props: { componentOutputJson: output, outputText: output },
      type: 'flow-node',
    })
  }
  return (
    <div
      className="canvas-flow-card__preview"
      onFocusCapture={() => editor.markHistoryStoppingPoint('use flow node component')}
    >
      <Suspense fallback={<Spinner className="m-auto" />}>
        <ComponentTreeRenderer
          key={`${drawn.current.count} ${componentTreeJson}`}
          initialInteractionState={componentOutputJson}
          tabId={designSystemTabId}
          tree={tree}
          workspaceTabs={workspaceTabs}
          onOutputChange={record}
        />
      </Suspense>
    </div>
  )
}
