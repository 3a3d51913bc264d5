import type { Editor, TLShape, TLShapeId, TLShapePartial } from 'tldraw'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import { KeyedQueue, SerialQueue } from '../../../shared/queue.ts'
import type { ResourceSession } from '../../surface/resource-session.ts'
import { answerWhenSaved } from '../../tools/answer-when-saved.ts'
import {
  type ToolCallOptions,
  type ToolExecutor,
  toolFailure,
  toolSuccess,
} from '../../tools/tool-executor.ts'
import type { AgentBridge, ArtifactConsumer } from '../../workspace/agent-bridge.ts'
import { deselectContextItem } from '../content/context/selection-context.ts'
import { AgentSteps } from './agent-steps.ts'
import { executeCanvasTool } from './execute-canvas-tool.ts'
import { insertArtifactIntoCanvas } from './generated-images.ts'
import { USER_HAS_WRITTEN } from './known-shapes.ts'
import { HandOnCanvas, isSamePlace, placeOfCursor, untilItIs } from './user-at-work.ts'

export const CANVAS_SWITCHED_MESSAGE = 'The canvas switched, so the current Agent tool call was cancelled.'
const WAIT_MS = 30_000
/** Whoever leaves a text to stop the agent has pressed and lifted by then. */
const LEAVING_MS = 500
const USER_WORKS =
  'The user has been drawing, dragging or writing there for 30 seconds, so nothing was changed. Try again later.'

/** What a tool works with. */
export interface CanvasToolContext {
  editor: Editor
  /** What agents have made in the conversation, the oldest first. */
  conversationArtifacts: readonly MessageArtifact[]
  projectId: string | undefined
  /** The agent's, which knows what it has read. */
  runId: string | undefined
  signal: AbortSignal
  /**
   * Makes one change of the canvas: as soon as the user's hand is off it and his cursor isn't in what it changes, and all
   * of it or nothing. It may be called more than once, so what it depends on has to be read in there.
   */
  edit: <Result>(change: () => Result) => Promise<Result>
  /** For one that writes all of a shape anew: as it knows it. */
  asKnown: <Shape extends TLShape>(shape: Shape) => Shape
  /** Those that the agent may delete: the user may have written in the others. */
  deletable: (ids: readonly TLShapeId[]) => TLShapeId[]
  /** To be called with each shape whose props the agent is told. */
  noteRead: (shape: TLShape) => void
  /** A shape as it was when the run began, with what the run has changed since. */
  shapeBeforeRun: (id: TLShapeId) => TLShape | undefined
  /** What is selected, as far as the agent knows. The user may have gone on to something else while the call waits for him. */
  selectedIds: () => TLShapeId[]
  /**
   * Changes the props of a shape, and answers it as it is then: what the user has written there since the agent has read it
   * stays. `isAnew` is for a whole text or tree. Like the two above it throws where the agent has to be told first.
   */
  write: <Shape extends TLShape>(shape: Shape, props: PlainRecord, options?: { isAnew: boolean }) => Shape
}

/**
 * One open canvas, as long as it is on the page, carrying out the calls of all agents one after another. While one waits for
 * the user's cursor to leave, the other agents go on: its own next call may build on it.
 */
export class CanvasAgent {
  readonly bridge: AgentBridge
  readonly steps: AgentSteps
  readonly #editor: Editor
  readonly #hand: HandOnCanvas
  readonly #resource: ResourceSession
  readonly #queue = new SerialQueue()
  readonly #callsOfRuns = new KeyedQueue()
  readonly #open = new AbortController()

  constructor(editor: Editor, resource: ResourceSession) {
    this.#editor = editor
    this.#hand = new HandOnCanvas(editor)
    this.steps = new AgentSteps(editor, this.#hand)
    this.#resource = resource
    this.bridge = {
      createRunArtifactConsumer: () => (this.#open.signal.aborted ? undefined : this.#consume),
      createRunToolExecutor: () => this.#execute,
      host: 'canvas',
      onRemoveContextItem: id => deselectContextItem(editor, id),
      surface: 'canvas',
    }
  }

  /** The canvas leaves the page. What waits never runs. */
  end(): void {
    this.#open.abort(new Error(CANVAS_SWITCHED_MESSAGE))
    this.#hand.end()
    this.steps.end()
    this.steps.known.end()
  }

  readonly #execute: ToolExecutor = async (toolName, args, options) => {
    try {
      return await this.#run(options, context => executeCanvasTool(context, toolName, args))
    } catch (error) {
      return toolFailure(errorMessage(error, String(error)))
    }
  }

  readonly #consume: ArtifactConsumer = async (artifact, options) => {
    await this.#run({ ...options, conversationArtifacts: [artifact] }, async context => {
      await insertArtifactIntoCanvas(context, artifact)
      return toolSuccess(artifact.id, 'Taken in.')
    })
  }

  #run(
    { assertAccess, conversationArtifacts, runId, signal: callSignal }: ToolCallOptions,
    job: (context: CanvasToolContext) => Promise<ToolResult>,
  ): Promise<ToolResult> {
    const signal = AbortSignal.any([this.#open.signal, callSignal])
    const editor = this.#editor
    const { steps } = this
    const carryOut = async (letOthersGo: () => void) => {
      await this.#resource.takeInEdits()
      // While it is looked at it follows by itself what other programs write.
      if (!steps.isShown) await this.#resource.refresh()
      signal.throwIfAborted()
      assertAccess?.()
      let isChanged = false
      /** Just what the agent has asked for was done. */
      let isWhole = true
      let writtenAnew: TLShape | undefined
      let selected: TLShapeId[] | undefined
      const edit = async <Changed>(change: () => Changed): Promise<Changed> => {
        const timeout = AbortSignal.timeout(WAIT_MS)
        const patient = AbortSignal.any([signal, timeout])
        try {
          for (;;) {
            await this.#userIsDone(patient)
            assertAccess?.()
            isChanged = true
            isWhole = true
            writtenAnew = undefined
            const outcome = steps.run(runId, change)
            if ('result' in outcome) {
              // It knows what it has written, not what has become of that.
              if (writtenAnew) steps.known.noteRead(writtenAnew, runId)
              return outcome.result
            }
            letOthersGo()
            await untilItIs(() => !isSamePlace(placeOfCursor(editor), outcome.written), patient)
            await new Promise(resolve => setTimeout(resolve, LEAVING_MS))
          }
        } catch (error) {
          throw timeout.aborted && !signal.aborted ? new Error(USER_WORKS) : error
        }
      }
      const { projectId } = this.#resource.tab
      const answer = await job({
        asKnown: shape => steps.known.asKnown(shape, runId),
        conversationArtifacts,
        deletable(ids) {
          const deletable = steps.known.deletable(ids, runId)
          isWhole &&= deletable.length === ids.length
          return deletable
        },
        edit,
        editor,
        noteRead: shape => steps.known.noteRead(shape, runId),
        projectId,
        runId,
        shapeBeforeRun: id => steps.known.foundBy(runId, id),
        selectedIds: () => (selected ??= steps.selectedIds(runId)),
        signal,
        write(mine, props, { isAnew } = { isAnew: false }) {
          const { id, type } = mine
          const theirs = { ...mine, props: { ...mine.props, ...props } }
          const merged = steps.known.merge({ isAnew, mine, theirs }, runId)
          isWhole &&= merged === theirs
          if (isAnew) writtenAnew = theirs
          editor.updateShape({ id, props: merged.props, type } as TLShapePartial)
          return editor.getShape(id) as typeof mine
        },
      })
      if (!isChanged) return answer
      const result = isWhole ? answer : { ...answer, message: `${answer.message} ${USER_HAS_WRITTEN}` }
      // What the user draws meanwhile comes first: on a large page both steps take a while.
      if (editor.getIsFocused()) await new Promise(resolve => setTimeout(resolve))
      return answerWhenSaved(this.#resource, result)
    }
    return this.#callsOfRuns.run(runId ?? '', () => this.#inTurn(carryOut, signal))
  }

  /** Carries out a call as soon as those before it have ended, or have let others go. */
  #inTurn<Result>(call: (letOthersGo: () => void) => Promise<Result>, signal: AbortSignal): Promise<Result> {
    return new Promise((resolve, reject) => {
      const turn = () =>
        new Promise<unknown>(end => {
          const result = call(() => end(undefined))
          resolve(result)
          result.then(end, end)
        })
      this.#queue.run(turn, signal).catch(reject)
    })
  }

  /** Waits until the pointer is up, and what was typed into a shape stands in it. */
  async #userIsDone(signal: AbortSignal): Promise<void> {
    do {
      await untilItIs(() => !this.#hand.isDown, signal)
      await this.#resource.takeInEdits()
    } while (this.#hand.isDown)
    signal.throwIfAborted()
  }
}
