/*
 * Keeps the tasks that a canvas has given to agents in two places: a store for the view, which
 * starts empty, and a history per workspace path. CanvasTasks.set enters a task by its id, while
 * clear touches the store alone. The functions at the end derive new values from an agent's
 * message or a failure and change nothing themselves; the caller hands the outcome to set.
 */
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { type KeptValue, keptValue } from '../../base/kept-value.ts'
import { ValueStore } from '../../base/value-store.ts'
import { artifactOf } from '../messages/message-files.ts'
import { isArtifactFilePart, joinTexts } from '../messages/message-parts.ts'
import type { ChatMessage } from '../messages/types.ts'

/** What a canvas has asked an agent for. It runs beside the conversation, and joins it when it is done. */
export interface CanvasTask {
  id: string
  conversationId: string
  createdAt: string
  prompt: string
  status: 'error' | 'running' | 'success'
  detail?: string
  result?: string
  artifacts?: MessageArtifact[]
}

const HISTORY_LIMIT = 50
const historyOf = (workspacePath: string) =>
  keptValue<CanvasTask[]>(
    `corvana:canvas-task-history:${workspacePath}`,
    stored => (Array.isArray(stored) ? stored.filter(isCanvasTask) : undefined),
    [],
  )

function isCanvasTask(value: unknown): value is CanvasTask {
  if (typeof value !== 'object' || value === null) return false
  // The cast only makes the fields readable; the checks below decide. Of artifacts only the array
  // is checked, not what it holds.
  const { artifacts, conversationId, createdAt, detail, id, prompt, result, status } = value as CanvasTask
  return (
    [id, conversationId, createdAt, prompt].every(text => typeof text === 'string') &&
    [detail, result].every(text => text === undefined || typeof text === 'string') &&
    ['error', 'running', 'success'].includes(status) &&
    (artifacts === undefined || Array.isArray(artifacts))
  )
}

/** The canvas tasks of a project, the newest first. Those of earlier starts are kept, and not shown. */
export class CanvasTasks {
  /** Of this start. */
  readonly shown = new ValueStore<readonly CanvasTask[]>([])
  readonly #history: KeptValue<CanvasTask[]>

  constructor(workspacePath: string) {
    this.#history = historyOf(workspacePath)
  }

  set(task: CanvasTask): void {
    const shown = this.shown.get()
    const isKnown = shown.some(({ id }) => id === task.id)
    // A known task is replaced in its place, so the list doesn't jump while it runs.
    this.shown.set(isKnown ? shown.map(other => (other.id === task.id ? task : other)) : [task, ...shown])
    // The history is written when a task first appears and when it ends, not for progress between.
    // A task whose end never arrives therefore stays there as 'running'.
    if (isKnown && task.status === 'running') return
    const others = this.#history.read().filter(({ id }) => id !== task.id)
    // Puts the task at the front even if it was there before. With 50 others in the list, the last
    // one falls out.
    this.#history.write([task, ...others].slice(0, HISTORY_LIMIT))
  }

  /** Takes the finished ones of a conversation away. */
  clear(conversationId: string): void {
    // Running tasks must stay: set would take the next change of a removed one for a new task and
    // put it back.
    const rest = this.shown
      .get()
      .filter(task => task.conversationId !== conversationId || task.status === 'running')
    // filter gives a new array even if nothing went, so the lengths decide whether the store is
    // set.
    if (rest.length < this.shown.get().length) this.shown.set(rest)
  }
}

/** What a task shows of the message that its agent writes. */
export function canvasTaskProgress(
  message: ChatMessage,
): Pick<CanvasTask, 'artifacts' | 'detail' | 'result'> {
  const artifacts = message.parts.filter(isArtifactFilePart)
  const tool = message.parts.findLast(part => part.type === 'dynamic-tool')
  const made = artifacts.at(-1)
  // A made file outranks a tool, even one called later: an image followed by a search still reads
  // 'Generated image'.
  const detail = made
    ? `Generated ${made.kind === 'image' ? 'image' : 'media'}`
    : tool && (tool.title ?? tool.toolName)
  // Empty fields are left out, not set to undefined, so spreading this over a task keeps its
  // earlier detail and artifacts.
  return {
    ...(artifacts.length > 0 && { artifacts: artifacts.map(artifactOf) }),
    ...(detail && { detail }),
    result: joinTexts(message.parts),
  }
}

export function failedCanvasTask(task: CanvasTask, detail: string): CanvasTask {
  return { ...task, detail, status: 'error' }
}
