/*
 * Shows either the request of a flow node with its controls, or the result, and below them an
 * error and the raw output once no run is going. What is typed or chosen goes straight into the
 * shape's props, so the canvas holds the prompt and this component keeps no copy. Sending hands
 * the trimmed prompt and the picked context to `runFlowNode`, and the run comes back through the
 * `run` prop.
 */
import { ArrowUpIcon } from 'lucide-react'
import { useEffect, useReducer, useRef } from 'react'
import type { Editor } from 'tldraw'
import { Button } from '../../../controls/button.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../controls/select.tsx'
import { Spinner } from '../../../controls/spinner.tsx'
import type { EmbeddedShapeState } from '../../content/index.ts'
import {
  FLOW_NODE_MODELS,
  type FlowNodeProps,
  type FlowNodeShape,
  flowNodeModel,
  flowNodePrompt,
  hasFlowNodeOutput,
  isComponentNode,
  PROMPT_PLACEHOLDER,
} from '../flow-node.ts'
import type { FlowRun } from '../flow-runs.ts'
import { ContextPicker, PickedContextChips } from '../picker/ContextPicker.tsx'
import type { PickedContext } from '../picker/picked-context.ts'
import { runFlowNode } from '../run-flow-node.ts'
import { FlowNodeRawOutputPanel } from './FlowNodeRawOutputPanel.tsx'
import { FlowNodeResult } from './FlowNodeResult.tsx'
import { ownInput, SCROLLS } from './own-input.ts'

export interface FlowNodePromptPanelProps {
  editor: Editor
  picked: PickedContext
  run: FlowRun | undefined
  shape: FlowNodeShape
  state: EmbeddedShapeState
}

/** The request, or what came of it. */
export function FlowNodePromptPanel(panel: FlowNodePromptPanelProps) {
  const { editor, run, shape, state } = panel
  const { props } = shape
  // Text can be read while it arrives. A component node has nothing to stream here, so it keeps
  // showing what it showed before.
  const streamsText = run !== undefined && !isComponentNode(props)
  // A text node without output shows its request, turns to the result as soon as a run starts, and
  // stays there if the run leaves output. Editing brings the request back, but not during a text
  // run.
  const showsResult = streamsText || (hasFlowNodeOutput(props) && !state.isEditing)
  return (
    <>
      {showsResult ? (
        <FlowNodeResult
          editor={editor}
          isSelected={state.isSelected || state.expanded}
          run={run}
          shape={shape}
        />
      ) : (
        <PromptEditor {...panel} />
      )}
      {!run && props.componentError && (
        <p role="alert" className="canvas-flow-card__error">
          {props.componentError}
        </p>
      )}
      {!run && props.componentRawOutput && (
        <FlowNodeRawOutputPanel editor={editor} text={props.componentRawOutput} />
      )}
    </>
  )
}

function PromptEditor({ editor, picked, run, shape, state }: FlowNodePromptPanelProps) {
  // What was just typed is in the canvas already, and comes back with `shape` a little later: by then the cursor would
  // have jumped to the end.
  const { props } = editor.getShape<FlowNodeShape>(shape.id) ?? shape
  // The count itself is never read. Raising it draws the field anew, which then reads the prompt
  // just written to the canvas.
  const [, drawTyped] = useReducer((count: number) => count + 1, 0)
  const prompt = flowNodePrompt(props)
  const isRunning = run !== undefined
  const { isEditing, stopEditing } = state
  const fieldRef = useRef<HTMLTextAreaElement>(null)
  // Editing can begin from outside the field, such as by the toolbar, so the cursor is put there.
  // `preventScroll` keeps the browser from shifting the canvas to reach it.
  useEffect(() => {
    if (isEditing) fieldRef.current?.focus({ preventScroll: true })
  }, [isEditing])

  const write = (changes: Partial<FlowNodeProps>) =>
    editor.updateShape({ id: shape.id, props: changes, type: 'flow-node' })
  // Called later by the picker, so the shape is read afresh: `prompt` from this drawing could be
  // old by then. "Compare @" becomes "Compare ", while a text that no longer ends in "@" is left
  // as it is.
  const dropMark = () => {
    const current = editor.getShape<FlowNodeShape>(shape.id)
    const written = current ? flowNodePrompt(current.props) : ''
    if (written.endsWith('@')) write({ prompt: written.slice(0, -1) })
  }
  // Also waits while picked context is still being read, as `readingId` is set until then. A
  // prompt of blanks alone does not count.
  const canSend = !isRunning && picked.readingId === undefined && prompt.trim() !== ''
  const send = () => {
    if (!canSend) return
    stopEditing()
    void runFlowNode(editor, shape, prompt.trim(), picked.runOptions())
  }
  return (
    <div className="canvas-flow-card__editor" {...ownInput(editor)} onFocusCapture={state.select}>
      <textarea
        ref={fieldRef}
        aria-label="Text"
        className="canvas-flow-card__prompt"
        disabled={isRunning}
        placeholder={PROMPT_PLACEHOLDER}
        value={prompt}
        onChange={({ target: { value } }) => {
          write({ prompt: value })
          drawTyped()
          // The mark has done its work when something was chosen by it.
          if (value.endsWith('@') && value.length > prompt.length) picked.setOpen(true, dropMark)
        }}
        onFocusCapture={() => editor.markHistoryStoppingPoint('write flow node prompt')}
        onKeyDown={event => {
          // While an input method is composing, Escape belongs to it and must not close the field.
          // Otherwise the focus goes back to the canvas, so that its keys work again.
          if (event.key === 'Escape' && !event.nativeEvent.isComposing) {
            stopEditing()
            editor.getContainer().focus({ preventScroll: true })
          }
        }}
        {...SCROLLS}
      />
      <PickedContextChips picked={picked} />
      <div className="flex items-center gap-2">
        <ContextPicker disabled={isRunning} editor={editor} picked={picked} />
        <Select
          disabled={isRunning}
          value={flowNodeModel(props).name}
          onValueChange={model => {
            // Makes the choice an undo step apart from the typing before it.
            editor.markHistoryStoppingPoint('choose flow node agent')
            write({ model })
          }}
        >
          <SelectTrigger aria-label="Choose agent" className="w-fit" size="sm">
            <SelectValue placeholder="Choose an agent" />
          </SelectTrigger>
          <SelectContent>
            {FLOW_NODE_MODELS.map(({ name }) => (
              <SelectItem key={name} value={name}>
                {name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        <Button
          aria-label="Send text"
          className="ml-auto"
          disabled={!canSend}
          size="icon"
          title="Send text"
          onClick={send}
        >
          {isRunning ? <Spinner /> : <ArrowUpIcon />}
        </Button>
      </div>
    </div>
  )
}
