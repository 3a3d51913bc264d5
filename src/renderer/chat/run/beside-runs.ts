/*
 * Runs agent turns beside a conversation, so that several can go on while the main one continues.
 * Starting one checks that the agent and the files are accepted, then gives a ChatRun a private
 * two-message transcript, which the run's callbacks read and replace. Progress goes out through
 * the caller's callbacks, and the conversation takes the pair in only once the turn completes. The
 * set of running turns links starting, ending and abandoning. A separate helper finds where such a
 * pair belongs in a message list.
 */
import { RUN_PERMISSION_MODE } from '../../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { noteMessage } from '../../surface/agent-reads.ts'
import type { ArtifactConsumer } from '../../workspace/agent-bridge.ts'
import type { ChatAgent } from '../chat-agent.ts'
import {
  addCanvasImageAttachments,
  attachmentCheckError,
  attachmentOnlyPrompt,
  runAttachmentRefs,
} from '../messages/attachments.ts'
import type { ChatClient } from '../messages/chat-client.ts'
import { composePromptText } from '../messages/context-items.ts'
import { agentStreamMessages, createUserMessage } from '../messages/new-messages.ts'
import type { ChatMessage, ComposedMessage } from '../messages/types.ts'
import { ChatRun, type RunOutcome } from './chat-run.ts'
import type { RunBinding } from './run-binding.ts'
import type { UserInputRequests } from './user-input-requests.ts'

export interface BesideOptions {
  contextItems: readonly ContextItem[]
  consumeArtifact: ArtifactConsumer | undefined
  /** The agent has written more of its message. */
  changed: (written: ChatMessage) => void
  ended: (outcome: RunOutcome, failure?: string) => void
}

interface BesideRunsHost {
  agent: ChatAgent
  bindRun: () => RunBinding
  client: ChatClient
  /** Takes a request and its answer into the conversation. */
  join: (messages: readonly ChatMessage[]) => void
  /** False while the conversation takes no messages. */
  isOpen: () => boolean
  place: 'beside' | 'task'
  userInputs: UserInputRequests
  workspacePath: string
}

/**
 * What agents do that their conversation doesn't wait for. Each turn has a transcript of its own, and the agent doesn't
 * remember it.
 */
export class BesideRuns {
  readonly #host: BesideRunsHost
  readonly #runs = new Set<ChatRun>()

  constructor(host: BesideRunsHost) {
    this.#host = host
  }

  get areUnderWay(): boolean {
    return this.#runs.size > 0
  }

  /** Answers why it can't start, if it can't. */
  start(message: ComposedMessage, options: BesideOptions): string | undefined {
    const { agent, bindRun, client, isOpen, join, place, userInputs, workspacePath } = this.#host
    const { changed, consumeArtifact, contextItems, ended } = options
    const target = agent.targetOf()
    const { driverId } = target
    const files = addCanvasImageAttachments(message.files, contextItems)
    const refusal = agent.refusalOf(driverId) ?? attachmentCheckError(driverId, files, place)
    // Nothing has been created yet at this point, so a refused start leaves no run, request or
    // callback behind.
    if (refusal || !isOpen()) return refusal ?? 'The conversation is closed.'
    const prompt = attachmentOnlyPrompt(message.text, files)
    const text = composePromptText(contextItems, driverId, prompt)
    const request = createUserMessage({ files, text }, contextItems)
    // The last property must follow the spread to win over what bindRun gives. With false, ChatRun
    // sets up no DeferredTasks, and calls that create Tasks run at once instead of after the
    // answer.
    const binding = { ...bindRun(), consumeArtifact, defersTaskCreation: false }

    let messages: readonly ChatMessage[] = []
    const watcher = {
      ended: (outcome: RunOutcome, failure?: string) => {
        this.#runs.delete(run)
        userInputs.close(run.runId)
        // A failed or stopped turn leaves nothing in the conversation; the caller learns of it
        // only through the outcome.
        if (outcome === 'completed') join(messages)
        ended(outcome, failure)
      },
    }
    const run = new ChatRun(
      {
        client,
        // The watcher above does the work of ending, and no next turn waits here for the agent to
        // be free.
        ended: () => undefined,
        readMessages: () => messages,
        takeUserInput: (event, { runId }) => userInputs.take(event, { driverId, runId }),
        updateMessages: change => {
          messages = change(messages)
          changed(messages.at(-1)!)
        },
      },
      { binding, contextItems, target, watcher, workspacePath },
    )
    noteMessage(run.runId, run.runId, contextItems)
    // Must come before streaming: the run finds its message by id to write into it, and changed
    // relies on the answer being last.
    messages = [request, run.assistantMessage]
    this.#runs.add(run)
    void run.stream({
      ...runAttachmentRefs(request),
      messages: agentStreamMessages([request]),
      permissionMode: RUN_PERMISSION_MODE,
      supportsUserInput: true,
    })
    return undefined
  }

  /** The conversation is left: nobody hears of them any more. */
  abandon(): void {
    for (const run of this.#runs) {
      this.#host.userInputs.close(run.runId)
      // This reports 'stopped' to the watcher, which deletes the run from the set during the loop;
      // a Set allows that.
      run.abandon()
    }
    this.#runs.clear()
  }
}

/** What is being answered stays at the end, with its request before it. */
export function withTurnBeside(
  before: readonly ChatMessage[],
  turn: readonly ChatMessage[],
  answer: ChatMessage | undefined,
): readonly ChatMessage[] {
  // With [q1, a1, q2, a2] and a2 being answered, the index is 3 - 1 = 2, so the turn lands before
  // q2. Without a match it is -1 - 1 = -2, and the turn goes to the end.
  const request = before.findIndex(({ id }) => id === answer?.id) - 1
  return before.toSpliced(request < 0 ? before.length : request, 0, ...turn)
}
