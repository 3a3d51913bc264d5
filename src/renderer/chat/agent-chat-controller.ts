import type { AgentDriverId, ReasoningEffort } from '../../shared/agent-drivers.ts'
import { RUN_PERMISSION_MODE } from '../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../shared/chat-context/index.ts'
import type { AgentConversation } from '../../shared/conversation.ts'
import { disposeAll } from '../../shared/disposers.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { AgentDirectory } from '../agents/agent-directory.ts'
import {
  type AgentSessionStatus,
  onWindowEvent,
  sendWindowEvent,
  type WindowEvents,
} from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { type ReadableStore, ValueStore } from '../controls/value-store.ts'
import { agentConversationId } from '../workspace/agent-session-archive.ts'
import { ChatAgent } from './chat-agent.ts'
import { ChatTitle } from './chat-title.ts'
import { isEmptyDraft } from './composer/composer-draft.ts'
import { discardDraft, draftOf } from './composer/kept-drafts.ts'
import { ConversationKeeper } from './conversation-keeper.ts'
import { conversationRecordToUiMessages } from './conversation-record.ts'
import {
  addCanvasImageAttachments,
  attachmentCheckError,
  attachmentOnlyPrompt,
  attachmentsOf,
  conversationAttachmentError,
  runAttachmentRefs,
} from './messages/attachments.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { composePromptText } from './messages/context-items.ts'
import { isDefaultTabTitle } from './messages/conversation-title.ts'
import {
  agentStreamMessages,
  createRunAssistantMessage,
  createUserMessage,
  type RunTarget,
} from './messages/new-messages.ts'
import type {
  ChatController,
  ChatMessage,
  ChatSnapshot,
  ComposedMessage,
  SendOptions,
} from './messages/types.ts'
import { readUnsent, writeUnsent } from './messages/unsent.ts'
import { ChatRun, type RunOutcome } from './run/chat-run.ts'
import { FollowUps } from './run/follow-ups.ts'
import { finalizeStoppedMessage } from './run/run-events.ts'
import { AGENT_TAB_TOOLS, createRunToolExecutor } from './run/run-tools.ts'
import { UserInputRequests } from './run/user-input-requests.ts'

export interface AgentChatOptions {
  client: ChatClient
  agents: AgentDirectory
  tab: WorkspaceTab
  workspacePath: string
  /** The Task's first message was written in this window, and goes to the agent by itself. */
  isBegunHere?: boolean
  /** What goes along with a message that wasn't written in the message box. */
  readContext?: () => readonly ContextItem[]
}

const MAX_TITLE_PROMPT_LENGTH = 16_384

/** The conversation of one agent Task: it is loaded, written, answered and saved here, whatever its view does. */
export class AgentChatController implements ChatController {
  readonly #client: ChatClient
  readonly #agents: AgentDirectory
  readonly #workspacePath: string
  readonly #conversationId: string
  readonly #agent: ChatAgent
  readonly #title: ChatTitle
  readonly #followUps: FollowUps
  readonly #userInputs: UserInputRequests
  readonly #isBegunHere: boolean
  readonly #readContext: () => readonly ContextItem[]
  readonly #snapshot: ValueStore<ChatSnapshot>
  #tab: WorkspaceTab
  /** There once the conversation has been read: without it nothing can be sent, or it would overwrite what is stored. */
  #keeper: ConversationKeeper | undefined
  #loading: Promise<boolean> = Promise.resolve(false)
  #run: ChatRun | undefined
  #isAgentReady: (driverId: AgentDriverId) => Promise<boolean> = async () => true
  #isArchiving = false
  #isInitialPromptSent = false

  constructor(options: AgentChatOptions) {
    const { agents, client, isBegunHere = false, readContext = () => [], tab, workspacePath } = options
    this.#agents = agents
    this.#client = client
    this.#tab = tab
    this.#workspacePath = workspacePath
    this.#isBegunHere = isBegunHere
    this.#readContext = readContext
    this.#conversationId = agentConversationId(tab.id)
    this.#agent = new ChatAgent(agents, tab)
    this.#title = new ChatTitle(tab, tab.agentInitialPrompt !== undefined, () => this.#keeper?.changed())
    this.#followUps = new FollowUps({
      changed: () => this.#update(),
      conversationId: this.#conversationId,
      isOpen: () => this.#keeper !== undefined && !this.#isArchiving,
      run: () => this.#run,
      send: (message, options) => this.#send(message, options),
    })
    this.#userInputs = new UserInputRequests(client, () => this.#update())
    this.#snapshot = new ValueStore(this.#describe([], 'idle'))
  }

  get snapshot(): ReadableStore<ChatSnapshot> {
    return this.#snapshot
  }

  /** Loads the conversation and takes part in the window until the answered function is called. */
  readonly connect = (): (() => void) => {
    const connection = new AbortController()
    const disposers = [
      () => connection.abort(),
      this.#title.listen(),
      this.#agent.listen({
        changed: () => {
          this.#update()
          this.#sendInitialPrompt()
        },
        mayFollowDefault: () =>
          !this.#tab.agentDriverId && !this.#run && this.#snapshot.get().messages.length === 0,
      }),
      onWindowEvent('corvana:workspace-agent-archive-prepare', request => {
        if (request.tabId === this.#tab.id) this.#prepareArchive(request)
      }),
      this.#leave,
    ]
    // The window may close before the next save is due. What a page sends while it goes may be too late already.
    window.addEventListener('beforeunload', this.#finishSaving, { signal: connection.signal })
    window.addEventListener('pagehide', this.#finishSaving, { signal: connection.signal })
    this.#loading = this.#load(connection.signal)
    void this.#agents.load()
    return () => disposeAll(disposers)
  }

  readonly #leave = (): void => {
    this.#finishSaving()
    this.#keeper?.end()
    if (this.#run) {
      this.#tellStatus('stopped')
      this.#userInputs.close(this.#run.runId)
      this.#run.abandon()
    }
    this.#run = undefined
    this.#keeper = undefined
    this.#update([], 'idle')
  }

  /** Takes over what the workspace changed about the Task. */
  readonly followTab = (tab: WorkspaceTab): void => {
    this.#tab = tab
    this.#title.followTab(tab.title)
  }

  /** False: the conversation can't be written in. */
  async #load(connection: AbortSignal): Promise<boolean> {
    const { conversations } = this.#client
    let record: AgentConversation | null
    try {
      record = await conversations.read({ id: this.#conversationId, projectPath: this.#workspacePath })
    } catch (error) {
      if (connection.aborted) return false
      console.warn('Failed to load a conversation.', error)
      const retry = () => {
        this.#loading = this.#load(connection)
      }
      toast.error('Unable to load this conversation. It will not be overwritten.', {
        action: { label: 'Try again', onClick: retry },
        closeButton: true,
        duration: Number.POSITIVE_INFINITY,
        id: this.#conversationId,
      })
      connection.addEventListener('abort', () => toast.dismiss(this.#conversationId), { once: true })
      return false
    }
    if (connection.aborted) return false
    this.#keeper = new ConversationKeeper({
      client: conversations,
      id: this.#conversationId,
      read: () => ({ messages: this.#snapshot.get().messages, title: this.#title.current }),
      record,
      workspacePath: this.#workspacePath,
    })
    const stored = record ? conversationRecordToUiMessages(record) : []
    this.#agent.continueWith(stored)
    // The application ended before the agent said anything. Without an answer there would be nothing to retry.
    const isUnanswered = stored.at(-1)?.role === 'user'
    const unsaid = () => finalizeStoppedMessage(createRunAssistantMessage(this.#agent.targetOf()))
    this.#update(isUnanswered ? [...stored, unsaid()] : stored)
    this.#followUps.restore()
    if (record && record.title !== this.#title.current) {
      // What the Task is called counts, unless it has only the name that it was made with.
      if (isDefaultTabTitle(this.#title.current)) this.#title.commit(record.title)
      else this.#keeper.changed()
    }
    this.#sendInitialPrompt()
    return true
  }

  readonly submit = async (message: ComposedMessage, options: SendOptions = {}): Promise<boolean> => {
    const isEmpty = !message.text.trim() && message.files.length === 0
    if (this.#isArchiving || isEmpty) return false
    if (!this.#keeper && !(await this.#loading)) return false
    if (this.#agents.snapshot.get().checking) await this.#agents.checked()
    if (!this.#run) return this.#send(message, options)
    const { contextItems = [] } = options
    const { target } = this.#run
    const files = addCanvasImageAttachments(message.files, contextItems)
    if (this.#isRefused(attachmentCheckError(target.driverId, files))) return false
    this.#followUps.enqueue(message, contextItems, target)
    return true
  }

  async #send(message: ComposedMessage, options: SendOptions): Promise<boolean> {
    const { contextItems = [] } = options
    const files = addCanvasImageAttachments(message.files, contextItems)
    const promptText = attachmentOnlyPrompt(message.text.trim(), files)
    if (!promptText) return false
    const before = this.#snapshot.get().messages
    const target = this.#agent.targetOf(options)
    const text = composePromptText(contextItems, target.driverId, promptText)
    const sent = [...before, createUserMessage({ files, text }, contextItems)]
    const isStarted = this.#startRun(sent, target, { contextItems })
    const isShown = this.#snapshot.get().messages !== before
    if (isShown) options.onTaken?.()
    const isFirst = !before.some(message => message.role === 'user')
    if (isFirst && isShown) void this.#findTitle(sent, promptText, target.driverId)
    return isStarted
  }

  #isRefused(problem: string | undefined): boolean {
    if (problem) toast.warning(problem)
    return problem !== undefined
  }

  readonly regenerate = async (messageId: string): Promise<boolean> => {
    if (this.#isArchiving) return false
    await this.stop()
    const { messages } = this.#snapshot.get()
    const index = messages.findIndex(({ id, role }) => id === messageId && role === 'assistant')
    const request = messages.slice(0, Math.max(index, 0)).findLastIndex(message => message.role === 'user')
    if (request === -1) return false
    const { metadata = {}, parts } = messages[index]!
    const { driverId, model = null, reasoningEffort = null } = metadata
    // After a failure the user may have chosen another agent or model, as he was told to.
    const hasFailed = parts.some(part => part.type === 'data-run-failure')
    const target = this.#agent.targetOf(hasFailed ? {} : { driverId, model, reasoningEffort })
    // The agent remembers the answer that is being taken back, so it is told the conversation anew.
    return this.#startRun(messages.slice(0, request + 1), target, { reset: true })
  }

  /** Answers false, with the transcript as it was, when the agent can't run now. */
  async #startRun(
    messages: readonly ChatMessage[],
    target: RunTarget,
    { contextItems = [], reset = false }: { contextItems?: readonly ContextItem[]; reset?: boolean },
  ): Promise<boolean> {
    const keeper = this.#keeper
    if (!keeper || this.#isArchiving || this.#run) return false
    const { driverId } = target
    const request = messages.at(-1)!
    const refusal =
      this.#agent.refusalOf(driverId) ??
      attachmentCheckError(driverId, attachmentsOf(request)) ??
      conversationAttachmentError(driverId, messages)
    if (this.#isRefused(refusal)) return false

    const run = new ChatRun(
      {
        client: this.#client,
        ended: (outcome, agentFree) => this.#runEnded(run, outcome, agentFree),
        readMessages: () => this.#snapshot.get().messages,
        takeUserInput: (event, { runId }) => this.#userInputs.take(event, { driverId, runId }),
        updateMessages: change => this.#changeMessages(change),
      },
      {
        contextItems,
        execute: createRunToolExecutor({
          projectId: this.#tab.projectId,
          tabId: this.#tab.id,
          workspacePath: this.#workspacePath,
        }),
        target,
        toolSurface: AGENT_TAB_TOOLS.toolSurface,
        workspacePath: this.#workspacePath,
      },
    )
    const before = this.#snapshot.get().messages
    this.#run = run
    this.#update([...messages, run.assistantMessage], 'streaming')
    this.#tellStatus('running')
    // An agent's program takes up to a second to say that it is ready; the message stands there meanwhile.
    const isReady = await this.#isAgentReady(driverId)
    if (!isReady && this.#run === run) {
      run.abandon()
      this.#run = undefined
      this.#followUps.hold()
      this.#update(before, 'idle')
      this.#tellStatus('stopped')
      return false
    }
    keeper.changed()
    void run.stream({
      ...AGENT_TAB_TOOLS,
      ...runAttachmentRefs(request),
      messages: agentStreamMessages(messages),
      permissionMode: RUN_PERMISSION_MODE,
      session: { id: this.#conversationId, reset },
      supportsUserInput: true,
    })
    return true
  }

  #runEnded(run: ChatRun, outcome: RunOutcome, agentFree: Promise<void>): void {
    if (this.#run !== run) return
    this.#run = undefined
    this.#userInputs.close(run.runId)
    this.#keeper?.changed()
    this.#update(this.#snapshot.get().messages, outcome === 'failed' ? 'error' : 'idle')
    this.#tellStatus(outcome)
    const drain = () => void this.#followUps.drain()
    agentFree.then(drain, drain)
  }

  readonly stop = async (): Promise<void> => {
    // The turn is over for the user; its agent ends by itself if it can't be told.
    await this.#run?.stop().catch(error => console.warn('Failed to stop an Agent run.', error))
  }

  #tellStatus(status: AgentSessionStatus): void {
    const { id: tabId, projectId } = this.#tab
    sendWindowEvent('corvana:workspace-agent-session-status-change', { projectId, status, tabId })
  }

  /** A Task may be made with its first message. */
  #sendInitialPrompt(): void {
    const { agentInitialModel, agentInitialPrompt, agentInitialReasoningEffort } = this.#tab
    if (!agentInitialPrompt || this.#isInitialPromptSent || !this.#keeper) return
    if (this.#agents.snapshot.get().checking || this.#snapshot.get().messages.length > 0) return
    this.#isInitialPromptSent = true
    const wasQueued = this.#followUps.removeText(agentInitialPrompt)
    // The user has had it in hand: what he deleted or wrote anew since doesn't come back.
    if (!wasQueued && readUnsent(this.#handedOver)) return
    if (!this.#isBegunHere && !wasQueued) {
      // Whoever made the project's folder may have written it, so the user reads it first.
      const draft = draftOf(this.#conversationId)
      if (!isEmptyDraft(draft.content.get())) return
      draft.addPrompt(agentInitialPrompt)
      writeUnsent(this.#handedOver, true)
      return
    }
    const message = { text: agentInitialPrompt, files: [] }
    const options = {
      contextItems: this.#readContext(),
      model: agentInitialModel,
      reasoningEffort: agentInitialReasoningEffort,
    }
    void this.#send(message, options).then(isSent => {
      if (isSent) return
      // It was written in a place that is gone by now. From the queue it can be taken back for editing.
      this.#followUps.enqueue(message, options.contextItems, this.#agent.targetOf(options))
      writeUnsent(this.#handedOver, true)
    })
  }

  /** Where it is noted that the Task's first message was left to the user. */
  get #handedOver(): string {
    return `handed-over:${this.#conversationId}`
  }

  #findTitle(messages: readonly ChatMessage[], prompt: string, driverId: AgentDriverId): Promise<void> {
    const keeper = this.#keeper
    const request = {
      driverId,
      prompt: prompt.slice(0, MAX_TITLE_PROMPT_LENGTH),
      workspacePath: this.#workspacePath,
    }
    return this.#title.find(messages, {
      generate: () => this.#client.agent.generateConversationTitle(request),
      isWanted: () => this.#keeper === keeper && !this.#isArchiving,
    })
  }

  readonly steer = (
    message: ComposedMessage,
    { contextItems = [] }: Pick<SendOptions, 'contextItems'> = {},
  ): Promise<boolean> => this.#followUps.steer(message, contextItems)

  readonly steerQueued: ChatController['steerQueued'] = id => this.#followUps.steerQueued(id)
  readonly sendQueued: ChatController['sendQueued'] = id => this.#followUps.sendHeld(id)
  readonly removeQueued: ChatController['removeQueued'] = id => this.#followUps.remove(id)
  readonly reorderQueued: ChatController['reorderQueued'] = (id, to) => this.#followUps.reorder(id, to)
  readonly recallQueued: ChatController['recallQueued'] = (id, restore) => this.#followUps.recall(id, restore)

  readonly answerUserInput: ChatController['answerUserInput'] = (requestId, answer) =>
    this.#userInputs.answer(requestId, answer)

  readonly selectDriver = (driverId: string): void => {
    this.#agent.select(driverId)
    this.#update()
  }

  readonly selectModel = (driverId: AgentDriverId, model: string): void => {
    this.#agent.selectModel(driverId, model)
    this.selectDriver(driverId)
  }

  readonly selectReasoningEffort = (effort: ReasoningEffort): void =>
    this.#agent.selectReasoningEffort(effort)

  readonly refreshAgents = (): Promise<void> => this.#agents.load({ refresh: true })

  readonly askBeforeSending: ChatController['askBeforeSending'] = isReady => {
    this.#isAgentReady = isReady
  }

  readonly #finishSaving = (): void => {
    this.#run?.flush()
    // A message whose agent is still being asked isn't stored yet.
    if (this.#run) this.#keeper?.changed()
    this.#keeper?.finish()
  }

  #prepareArchive({
    cancels,
    commits,
    flushes,
  }: WindowEvents['corvana:workspace-agent-archive-prepare']): void {
    if (this.#isArchiving) {
      flushes.push(async () => {
        throw new Error('This Agent Session is already archiving.')
      })
      return
    }
    this.#isArchiving = true
    flushes.push(async () => {
      await this.#run?.stop()
      await this.#keeper?.pause()
    })
    commits.push(() => {
      // What isn't sent yet comes back with the chat, unless there is nothing to bring back from the archive.
      if (!this.#keeper || this.#snapshot.get().messages.length > 0) return
      const { agentInitialPrompt } = this.#tab
      // A chat that is opened again tries its first message again.
      if (agentInitialPrompt && this.#followUps.removeText(agentInitialPrompt))
        writeUnsent(this.#handedOver, undefined)
      this.#followUps.clear()
      discardDraft(this.#conversationId)
    })
    cancels.push(restored => {
      if (!this.#isArchiving) return
      this.#isArchiving = false
      this.#keeper?.resume(restored)
      this.#followUps.hold()
      this.#update()
    })
  }

  #changeMessages(change: (messages: readonly ChatMessage[]) => readonly ChatMessage[]): void {
    const before = this.#snapshot.get().messages
    const messages = change(before)
    if (messages === before) return
    // Once a frame while text streams: nothing else is looked at.
    this.#snapshot.set({ ...this.#snapshot.get(), messages })
    if (messages.length === before.length) this.#keeper?.grew()
    else this.#keeper?.changed()
  }

  #update(messages = this.#snapshot.get().messages, status = this.#snapshot.get().status): void {
    this.#snapshot.set(this.#describe(messages, status))
  }

  #describe(messages: readonly ChatMessage[], status: ChatSnapshot['status']): ChatSnapshot {
    const agent = this.#agent.fields()
    const run = this.#run
    const loaded = this.#keeper !== undefined
    return {
      ...agent,
      // A chat that was just made can be written in before it is known to be empty. Nobody has named it yet, or its
      // first message is on its way, and the next one may follow at once.
      awaitsFirstMessage:
        messages.length === 0 && (loaded || this.#isBegunHere || isDefaultTabTitle(this.#tab.title)),
      canSteer: run?.canSteer ?? false,
      conversationId: this.#conversationId,
      driverSelectionDisabled: !loaded || agent.submitDisabled || run !== undefined,
      effectiveDriverId: run?.target.driverId ?? agent.selectedDriverId,
      loaded,
      messages,
      placeholder: placeholderOf(loaded, agent.selectedDriverId),
      queuedMessages: this.#followUps.describe(),
      status,
      takesAttachments: true,
      userInputs: this.#userInputs.cards,
    }
  }
}

function placeholderOf(loaded: boolean, driverId: AgentDriverId): string {
  if (!loaded) return 'Loading conversation…'
  return driverId === 'pi'
    ? "Tell Corvana Agent what you'd like to accomplish…"
    : "Tell the Agent what you'd like to accomplish, or / to use a Skill…"
}
