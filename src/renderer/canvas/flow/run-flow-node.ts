/*
 * Carries one card's request from the prompt to the stored result. runFlowNode registers a run,
 * answerFor gathers the upstream context, images and message, and one of two functions asks the
 * agent for text or a component tree. Success and failure both come back as partial props, so a
 * single write at the end serves either. That write waits until the pointer is up and is left out
 * if the run was aborted meanwhile; the run's signal is handed to the agent call and to the wait
 * for this.
 */
import { type Editor, react } from 'tldraw'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import {
  COMPONENT_TREE_LIMITS,
  parseComponentTree,
  serializeComponentTree,
} from '../../../shared/design-system/component-tree.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import { type AgentQuestion, askAgent } from './agent-answer.ts'
import { type FlowNodeProps, type FlowNodeShape, flowNodeModel, isComponentNode } from './flow-node.ts'
import { type FlowRun, flowRunsOf } from './flow-runs.ts'
import { checkImageCount, materializeFlowNodeImages } from './run-images.ts'
import { composeFlowNodeComponentMessage, composeFlowNodeTextMessage } from './run-message.ts'
import { collectUpstreamContext } from './upstream-context.ts'

/** What the user has picked for a request. */
export interface FlowNodeRunOptions {
  contextItems?: readonly ContextItem[]
  imageFiles?: readonly File[]
  imagePaths?: readonly string[]
  workspacePath?: string
}

/** The agent has answered, but with nothing that could be drawn. */
export class FlowNodeComponentGenerationError extends Error {
  override name = 'FlowNodeComponentGenerationError'
  readonly rawOutput: string

  constructor(rawOutput: string) {
    super('Component generation result is not valid component tree JSON.')
    this.rawOutput = rawOutput
  }
}

/** Sends a card's request. The answer, or why there is none, is written into the card in one step. */
export async function runFlowNode(
  editor: Editor,
  { id }: Pick<FlowNodeShape, 'id'>,
  prompt: string,
  options: FlowNodeRunOptions = {},
): Promise<void> {
  const runs = flowRunsOf(editor)
  const node = editor.getShape<FlowNodeShape>(id)
  // No await lies between this check and begin, so a second call can't slip in between. A prompt
  // of spaces only isn't empty and does go through.
  if (!node || prompt === '' || runs.isRunning(id)) return
  const run = runs.begin(node.id)
  try {
    // answerFor is async, so even what it throws before its first await, such as too many images,
    // arrives here as a rejection and becomes props.
    const result = await answerFor(editor, node, prompt, options, run).catch(failureProps)
    await untilIdle(editor, run.signal)
    // Checked after the wait, because the run may be aborted while the pointer is still down.
    if (!run.signal.aborted) write(editor, node, result)
  } finally {
    runs.finish(node.id)
  }
}

async function answerFor(
  editor: Editor,
  node: FlowNodeShape,
  prompt: string,
  { contextItems = [], imageFiles = [], imagePaths = [], workspacePath }: FlowNodeRunOptions,
  run: FlowRun,
): Promise<Partial<FlowNodeProps>> {
  // Read before the first await, so the message holds the upstream output as it stood when the run
  // began, not as it is once the images are stored.
  const upstream = collectUpstreamContext(node, editor)
  // Files and paths count together: 5 files and 4 paths make 9 and are refused before a file is
  // read or stored.
  checkImageCount(imageFiles.length + imagePaths.length)
  const question = {
    driverId: flowNodeModel(node.props).driverId,
    imageAssetRefs: await materializeFlowNodeImages(imageFiles, workspacePath),
    imagePaths: [...imagePaths],
    signal: run.signal,
    workspacePath,
  }
  const answer = isComponentNode(node.props)
    ? await runComponentFlowNode(question, composeFlowNodeComponentMessage(prompt, upstream, contextItems))
    : await runTextFlowNode(question, composeFlowNodeTextMessage(prompt, upstream, contextItems), run)
  // Clears what an earlier failure left. The prompt becomes the label under which
  // collectUpstreamContext later passes this card's output on.
  return { ...answer, componentError: '', componentRawOutput: '', label: prompt, outputType: 'text' }
}

type Question = Omit<AgentQuestion, 'message' | 'onText' | 'promptProfile' | 'refusal'>

async function runTextFlowNode(
  question: Question,
  message: string,
  run: FlowRun,
): Promise<Partial<FlowNodeProps>> {
  const outputText = await askAgent({
    ...question,
    message,
    onText: run.grow,
    promptProfile: 'flow-node-text',
    refusal: 'Text nodes only support generating a text result.',
  })
  // A blank answer counts as a failure, so it can't replace the text that the card already has.
  if (outputText.trim() === '') throw new Error('The Agent did not return a text result.')
  return { outputImageDataUrl: '', outputText: outputText.trim() }
}

async function runComponentFlowNode(question: Question, message: string): Promise<Partial<FlowNodeProps>> {
  const answer = await askAgent({
    ...question,
    message,
    onText: text => {
      // A text of exactly the permitted length still passes.
      if (text.length <= COMPONENT_TREE_LIMITS.answerLength) return
      throw new Error('Component generation result is too large; stopped processing.')
    },
    promptProfile: 'flow-node-component',
    refusal: 'Component nodes only support generating safe component tree JSON.',
  })
  const tree = parseComponentTree(answer)
  // The error carries the raw answer, so that failureProps can store it in the card beside the
  // message.
  if (!tree) throw new FlowNodeComponentGenerationError(answer)
  return { componentTreeJson: serializeComponentTree(tree) }
}

/** The last answer stays, and nothing of the failure is passed on to other cards. */
function failureProps(error: unknown): Partial<FlowNodeProps> {
  // The raw output is emptied for every other error, or that of an earlier failure would stand
  // beside the new message.
  return {
    componentError: errorMessage(error, 'Agent run failed.'),
    componentRawOutput: error instanceof FlowNodeComponentGenerationError ? error.rawOutput : '',
  }
}

/** Nobody's stroke is to be cut in two steps of the history by an answer that comes in the middle of it. */
function untilIdle(editor: Editor, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const stop = react('idle', () => {
      if (editor.inputs.getIsPointing() && !signal.aborted) return
      // react runs its function once before it returns, when stop isn't assigned yet. The
      // microtask puts the call off until it is.
      queueMicrotask(() => {
        stop()
        resolve()
      })
    })
    // An abort alone doesn't make the reaction run again, so this ends the wait while the pointer
    // is down. A signal aborted earlier fires no event any more; the reaction's first pass covers
    // that case.
    signal.addEventListener('abort', () => {
      stop()
      resolve()
    })
  })
}

function write(editor: Editor, { id }: FlowNodeShape, props: Partial<FlowNodeProps>): void {
  // The card may have been deleted while the agent was working.
  if (editor.getShape(id)?.type !== 'flow-node') return
  // With a stopping point of its own, the answer can be undone without the user's edit before it.
  editor.markHistoryStoppingPoint('flow node result')
  // Whoever has locked the card since still wants the answer.
  editor.run(() => editor.updateShape({ id, props, type: 'flow-node' }), { ignoreShapeLock: true })
}
