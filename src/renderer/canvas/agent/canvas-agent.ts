import { Box, type Editor } from 'tldraw'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import { SerialQueue } from '../../../shared/queue.ts'
import { runWithEditOrigin } from '../../base/edit-origin.ts'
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
import { tryChange } from '../try-change.ts'
import { executeCanvasTool } from './execute-canvas-tool.ts'
import { insertArtifactIntoCanvas } from './generated-images.ts'
import { besideTheUser, HandOnCanvas } from './user-at-work.ts'

export const CANVAS_SWITCHED_MESSAGE = 'The canvas switched, so the current Agent tool call was cancelled.'
const POINTER_WAIT_MS = 30_000
const USER_DRAWS =
  'The user has been drawing or dragging on the canvas for 30 seconds, so nothing was changed. Try again later.'

/** What a tool works with. */
export interface CanvasToolContext {
  editor: Editor
  /** What agents have made in the conversation, the oldest first. */
  conversationArtifacts: readonly MessageArtifact[]
  projectId: string | undefined
  signal: AbortSignal
  /**
   * Makes one change of the canvas: as soon as the user's hand is off it, all of it or nothing, and one undo takes it
   * back. It is called right away if nobody is at work, so what it depends on has to be read in there.
   */
  edit: <Result>(change: () => Result) => Promise<Result>
}

/** One open canvas, as long as it is on the page, carrying out the calls of all agents one after another. */
export class CanvasAgent {
  readonly bridge: AgentBridge
  /** While it is looked at it follows by itself what other programs write. */
  isShown = false
  /** Where agents have drawn since the canvas was looked at. */
  #unseen: Box | undefined
  readonly #editor: Editor
  readonly #hand: HandOnCanvas
  readonly #resource: ResourceSession
  readonly #queue = new SerialQueue()
  readonly #open = new AbortController()

  constructor(editor: Editor, resource: ResourceSession) {
    this.#editor = editor
    this.#hand = new HandOnCanvas(editor)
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
  }

  /** The canvas comes into view, perhaps in another size than it had while it was drawn on. */
  showUnseen(): void {
    const bounds = this.#unseen
    this.#unseen = undefined
    if (!bounds) return
    const editor = this.#editor
    editor.updateViewportScreenBounds(editor.getContainer())
    editor.zoomToBounds(bounds, { immediate: true, targetZoom: Math.min(1, editor.getZoomLevel()) })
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
    return this.#queue.run(async () => {
      await this.#resource.takeInEdits()
      if (!this.isShown) await this.#resource.refresh()
      signal.throwIfAborted()
      assertAccess?.()
      let isChanged = false
      const edit = async <Changed>(change: () => Changed): Promise<Changed> => {
        await this.#userIsDone(signal)
        signal.throwIfAborted()
        assertAccess?.()
        isChanged = true
        const changed = runWithEditOrigin(runId, () =>
          undoable(editor, () => besideTheUser(editor, this.#hand, change)),
        )
        const drawn = this.isShown ? undefined : editor.getSelectionPageBounds()
        if (drawn) this.#unseen = this.#unseen ? Box.Expand(this.#unseen, drawn) : drawn
        return changed
      }
      const { projectId } = this.#resource.tab
      const result = await job({ conversationArtifacts, edit, editor, projectId, signal })
      if (!isChanged) return result
      // What the user draws meanwhile comes first: on a large page both steps take a while.
      if (this.#hand.isInUse) await new Promise(resolve => setTimeout(resolve))
      return answerWhenSaved(this.#resource, result)
    }, signal)
  }

  /** Waits until the pointer is up, and what was typed into a shape stands in it. */
  async #userIsDone(signal: AbortSignal): Promise<void> {
    const timeout = AbortSignal.timeout(POINTER_WAIT_MS)
    const patient = AbortSignal.any([signal, timeout])
    try {
      do {
        await this.#hand.lifted(patient)
        await this.#resource.takeInEdits()
      } while (this.#hand.isDown)
    } catch (error) {
      throw timeout.aborted && !signal.aborted ? new Error(USER_DRAWS) : error
    }
  }
}

/** Whatever the user did before and does next stays a step of its own. */
function undoable<Result>(editor: Editor, change: () => Result): Result {
  const before = editor.markHistoryStoppingPoint('agent')
  try {
    const result = tryChange(editor, change)
    editor.markHistoryStoppingPoint('after agent')
    return result
  } catch (error) {
    editor.bailToMark(before)
    throw error
  }
}
