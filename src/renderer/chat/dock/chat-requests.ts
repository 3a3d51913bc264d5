/*
 * Brings requests from other views into the conversation beside a page. take stores the given
 * files and then parts ways: a canvas request runs beside the conversation and reports through
 * canvasTasks, a plain message is submitted or kept, and an inline rewrite waits for its turn and
 * answers by window events. What take catches ends as a toast, or as an error event for a rewrite.
 */
import { type AgentDriverId, needsProgram } from '../../../shared/agent-drivers.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { ipc } from '../../base/ipc.ts'
import { ValueStore } from '../../base/value-store.ts'
import { sendWindowEvent } from '../../base/window-events.ts'
import { toast } from '../../controls/toast.tsx'
import type { ChatAttachmentFile } from '../../workspace/chat-scopes.ts'
import type { PendingChatMessage } from '../../workspace/workspace-chat.tsx'
import { storeFile } from '../composer/attach-files.ts'
import type { Conversation } from '../conversation.ts'
import type { ComposedMessage } from '../messages/types.ts'
import type { RunWatcher } from '../run/run-binding.ts'
import { STOPPED_BEFORE_REPLY } from '../run/run-events.ts'
import { type CanvasTask, CanvasTasks, canvasTaskProgress, failedCanvasTask } from './canvas-tasks.ts'
import type { SideChats } from './side-chats.ts'

/** What other views of the window ask of the chat beside a page. */
export class ChatRequests {
  readonly canvasTasks: CanvasTasks
  /** A rewrite was asked of this agent, which can't work yet. The chat that would say so may be closed. */
  readonly unreadyAgent = new ValueStore<AgentDriverId | undefined>(undefined)
  readonly #chats: SideChats

  constructor(chats: SideChats, workspacePath: string) {
    this.#chats = chats
    this.canvasTasks = new CanvasTasks(workspacePath)
  }

  async take(message: PendingChatMessage, scope: ChatScopeKey): Promise<void> {
    // The conversation that was there when it was asked for, whichever one is opened meanwhile.
    const { conversation } = this.#chats.chatBeside(scope)
    const { contextItems, inlineRewriteId, source, text } = message
    try {
      // One file that can't be stored fails the whole request before anything is submitted. The
      // results keep the order of the given files.
      const files = await Promise.all(message.files.map(storeGivenFile))
      const composed = { files, text }
      // take doesn't wait for the canvas run to end; that arrives later through the callbacks
      // given to runBeside.
      if (source === 'canvas') return this.#runCanvasTask(message, composed, conversation)
      if (inlineRewriteId === undefined) {
        // A message that submit turns down goes to keep with the same context items.
        if (!(await conversation.submit(composed, { contextItems })))
          conversation.keep(composed, { contextItems })
        return
      }
      // Unlike a plain message, a rewrite is held back until the conversation has stopped running.
      await idle(conversation)
      const watcher = inlineRewrite(inlineRewriteId)
      const isAgentReady = (driverId: AgentDriverId) => this.#isReady(driverId)
      // A false here has to be answered as an error, or the editor that asked could wait for an
      // end that doesn't come.
      if (!(await conversation.submit(composed, { contextItems, isAgentReady, watcher })))
        refuseRewrite(inlineRewriteId)
    } catch (error) {
      console.warn('A request to the chat could not be sent.', error)
      if (inlineRewriteId === undefined) {
        toast.error('The message could not be sent.', { description: errorMessage(error, '') })
      } else refuseRewrite(inlineRewriteId)
    }
  }

  async #isReady(driverId: AgentDriverId): Promise<boolean> {
    // An agent without a program of its own counts as ready with no call over ipc.
    if (!needsProgram(driverId)) return true
    const { state } = await ipc.client.agent.checkRuntime({ driverId })
    if (state !== 'ready') this.unreadyAgent.set(driverId)
    return state === 'ready'
  }

  #runCanvasTask(
    { artifactConsumer, contextItems, id, text }: PendingChatMessage,
    message: ComposedMessage,
    conversation: Conversation,
  ): void {
    let task: CanvasTask = {
      conversationId: conversation.id,
      createdAt: new Date().toISOString(),
      detail: 'Preparing the Agent task',
      id,
      prompt: text,
      status: 'running',
    }
    // The callbacks share `task` as the latest state. Each change builds on it, so the result and
    // artifacts from `changed` are still there when `ended` sets the status.
    const change = (changed: CanvasTask) => {
      task = changed
      this.canvasTasks.set(task)
    }
    // Shown as running before the run is asked for, so a refusal has a task to turn into an error.
    change(task)
    const refusal = conversation.runBeside(message, {
      // The canvas may no longer be shown when its picture is ready.
      consumeArtifact: artifactConsumer ?? undefined,
      contextItems,
      changed: written => change({ ...task, ...canvasTaskProgress(written) }),
      ended: (outcome, failure) => {
        if (outcome === 'completed') change({ ...task, detail: 'Completed', status: 'success' })
        else change(failedCanvasTask(task, failure ?? STOPPED_BEFORE_REPLY))
      },
    })
    // A refusal is a text that says why, and it becomes the task's detail.
    if (refusal) change(failedCanvasTask(task, refusal))
  }
}

/** Handed over whole in their addresses; the project keeps them like attached ones. */
async function storeGivenFile({ filename, mediaType, url }: ChatAttachmentFile) {
  // Decodes what follows the first comma as base64: 'data:text/plain;base64,SGk=' gives the bytes
  // 72 and 105. atob returns one character per byte, so charCodeAt stays within 0 to 255. Text
  // that isn't base64 makes atob throw, and take reports that.
  const content = Uint8Array.from(atob(url.slice(url.indexOf(',') + 1)), character => character.charCodeAt(0))
  return storeFile(new File([content], filename, { type: mediaType }), filename)
}

function idle(conversation: Conversation): Promise<void> {
  return new Promise(resolve => {
    // Does nothing at first, because check calls it and could run before subscribe has returned
    // the real one.
    let stop = () => {}
    const check = () => {
      if (conversation.isRunning) return
      stop()
      resolve()
    }
    stop = conversation.snapshot.subscribe(check)
    // A conversation that is idle already may send no further change, so it is checked once by
    // hand. This comes after subscribing, so that stop then ends the subscription.
    check()
  })
}

function refuseRewrite(requestId: string): void {
  const errorText = '当前无法开始 AI 改写，请稍后再试。'
  sendWindowEvent('corvana:inline-rewrite-result', { errorText, phase: 'error', requestId })
}

/** Tells the editor that asked what its text becomes. It hears exactly one end. */
function inlineRewrite(requestId: string): RunWatcher {
  let replacement = ''
  const fail = (errorText: string) =>
    sendWindowEvent('corvana:inline-rewrite-result', { errorText, phase: 'error', requestId })
  return {
    answered: text => {
      // Each text replaces the one before, so it is taken as the whole answer so far and not as a
      // piece to append.
      replacement = text
      sendWindowEvent('corvana:inline-rewrite-result', { phase: 'streaming', replacement, requestId })
    },
    ended: (outcome, failure) => {
      if (outcome !== 'completed') return fail(failure ?? STOPPED_BEFORE_REPLY)
      // An answer of spaces and line breaks alone trims to nothing and ends as an error, so a
      // 'result' event has text in it.
      if (!replacement.trim()) return fail('AI 没有返回可用于改写的文字。')
      const result = { phase: 'result', replacement: replacement.trim(), requestId } as const
      sendWindowEvent('corvana:inline-rewrite-result', result)
    },
  }
}
