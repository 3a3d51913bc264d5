import { AGENT_DRIVER_CAPABILITIES, AGENT_DRIVERS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type { ContextItem } from '../../shared/chat-context/index.ts'
import type { AgentConversation } from '../../shared/conversation.ts'
import { disposeAll } from '../../shared/disposers.ts'
import { type ChatScopeKey, chatScopeKey, chatScopeKeyForTask } from '../../shared/tasks/chat-scope.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { AgentDirectory } from '../agents/agent-directory.ts'
import { onWindowEvent, sendWindowEvent, type WindowEvents } from '../base/window-events.ts'
import { queueGroupNamingPrompt, reportChatDriver } from '../tasks/group-naming-context.ts'
import { scheduledTaskContextPrompt } from '../tools/schedules/schedule-context.ts'
import { findScheduledTask } from '../tools/schedules/schedule-store.ts'
import { agentConversationId } from '../workspace/agent-session-archive.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { TaskChatTitle } from './chat-title.ts'
import { isEmptyDraft } from './composer/composer-draft.ts'
import { draftOf, draftPlaceOfSchedule } from './composer/kept-drafts.ts'
import { Conversation } from './conversation.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { isDefaultTabTitle } from './messages/conversation-title.ts'
import { takeFirstFiles } from './messages/first-files.ts'
import type { ChatMessage, ComposedMessage } from './messages/types.ts'
import { readUnsent, writeUnsent } from './messages/unsent.ts'
import { agentOfSchedule } from './model-choices.ts'
import { bindAgentTask } from './run/run-tools.ts'
import { offerTaskChat } from './task-chats.ts'

export interface AgentTaskChatOptions {
  client: ChatClient
  agents: AgentDirectory
  tab: WorkspaceTab
  workspacePath: string
  /** The Task's first message was written in this window, and goes to the agent by itself. */
  isBegunHere?: boolean
  /** What goes along with a message that wasn't written in the message box. */
  readContext?: () => readonly ContextItem[]
}

/** What ties a conversation to its Task: the name that they share, the first message, and being archived together. */
export class AgentTaskChat {
  readonly conversation: Conversation
  readonly #agents: AgentDirectory
  readonly #title: TaskChatTitle
  readonly #isBegunHere: boolean
  readonly #readContext: () => readonly ContextItem[]
  #tab: WorkspaceTab
  #isInitialPromptSent = false
  #withdraw = () => {}

  constructor(options: AgentTaskChatOptions) {
    const { agents, client, isBegunHere = false, readContext = () => [], tab, workspacePath } = options
    this.#agents = agents
    this.#tab = tab
    this.#isBegunHere = isBegunHere
    this.#readContext = readContext
    this.#title = new TaskChatTitle(tab, tab.agentInitialPrompt !== undefined, () =>
      this.conversation.changed(),
    )
    this.conversation = new Conversation({
      agents,
      agentsChanged: () => this.#sendInitialPrompt(),
      // A group that nobody has named is named from what is said in its chats.
      begun: prompt => queueGroupNamingPrompt(this.#scope(), prompt),
      bindRun: () => bindAgentTask({ projectId: this.#tab.projectId, tabId: this.#tab.id, workspacePath }),
      client,
      draftPlace: tab.scheduledTaskId && draftPlaceOfSchedule(tab.scheduledTaskId),
      driverChanged: driverId => {
        const { id, projectId } = this.#tab
        reportChatDriver(chatScopeKey(undefined, projectId, id), driverId)
      },
      ...(tab.projectId && tab.scheduledTaskId
        ? agentOfSchedule(tab.projectId, tab.scheduledTaskId)
        : { driverId: tab.agentDriverId }),
      id: agentConversationId(tab.id),
      loaded: record => this.#loaded(record),
      marksOf: (message, before) => this.#scheduleMarks(message, before),
      placeholderOf: driverId =>
        tab.scheduledTaskId === undefined ? placeholderOf(driverId) : 'Message this chat…',
      show: () => sendWindowEvent('corvana:workspace-open-task', { tabId: this.#tab.id }),
      tellStatus: status => {
        const { id: tabId, projectId } = this.#tab
        sendWindowEvent('corvana:workspace-agent-session-status-change', { projectId, status, tabId })
      },
      title: this.#title,
      workspacePath,
    })
  }

  /** Loads the conversation and takes part in the window until the answered function is called. */
  readonly connect = (): (() => void) => {
    const disposers = [
      this.#title.listen(),
      onWindowEvent('corvana:workspace-agent-archive-prepare', request => {
        if (request.tabId === this.#tab.id) this.#prepareArchive(request)
      }),
      this.conversation.connect(),
      () => this.#withdraw(),
    ]
    return () => disposeAll(disposers)
  }

  /** Takes over what the workspace changed about the Task. */
  readonly followTab = (tab: WorkspaceTab): void => {
    this.#tab = tab
    this.#title.followTab(tab.title)
  }

  #loaded(record: AgentConversation | null): void {
    if (record && record.title !== this.#title.current) {
      // What the Task is called counts, unless it has only the name that it was made with.
      if (isDefaultTabTitle(this.#title.current)) this.#title.commit(record.title)
      else this.conversation.changed()
    }
    this.#withdraw()
    this.#withdraw = offerTaskChat(this.#tab.id, this)
    this.#sendInitialPrompt()
  }

  /** The group's, for a chat that stands in one. */
  #scope(): ChatScopeKey {
    const { groups = [], tabs = [] } = getWorkspace() ?? {}
    return chatScopeKeyForTask(this.#tab, groups, tabs)
  }

  /** The chat of a scheduled task tells its agent what is scheduled, and what of it happens now. */
  #scheduleMarks({ files, text }: ComposedMessage, before: readonly ChatMessage[]) {
    const { projectId, scheduledTaskId } = this.#tab
    const task = findScheduledTask(projectId, scheduledTaskId)
    if (!task) return undefined
    const isFirst = !before.some(({ role }) => role === 'user')
    const isCreation = isFirst && !task.lastRunAt && files.length === 0 && text.trim() === task.instructions
    return { scheduledTaskContext: scheduledTaskContextPrompt(task, isCreation) }
  }

  /** A Task may be made with its first message. */
  #sendInitialPrompt(): void {
    const { conversation } = this
    const { agentInitialModel, agentInitialPrompt, agentInitialReasoningEffort } = this.#tab
    if (!agentInitialPrompt || this.#isInitialPromptSent || !conversation.isOpen) return
    if (this.#agents.snapshot.get().checking || conversation.snapshot.get().messages.length > 0) return
    this.#isInitialPromptSent = true
    const wasQueued = conversation.followUps.removeText(agentInitialPrompt)
    // The user has had it in hand: what he deleted or wrote anew since doesn't come back.
    if (!wasQueued && readUnsent(this.#handedOver)) return
    if (!this.#isBegunHere && !wasQueued) {
      // Whoever made the project's folder may have written it, so the user reads it first.
      const draft = draftOf(conversation.draftPlace)
      if (!isEmptyDraft(draft.content.get())) return
      draft.addPrompt(agentInitialPrompt)
      writeUnsent(this.#handedOver, true)
      return
    }
    const message = { files: takeFirstFiles(agentInitialPrompt), text: agentInitialPrompt }
    const options = {
      contextItems: this.#readContext(),
      model: agentInitialModel,
      reasoningEffort: agentInitialReasoningEffort,
    }
    void conversation.submit(message, options).then(isSent => {
      if (isSent) return
      // It was written in a place that is gone by now.
      conversation.keep(message, options)
      writeUnsent(this.#handedOver, true)
    })
  }

  /** Where it is noted that the Task's first message was left to the user. */
  get #handedOver(): string {
    return `handed-over:${this.conversation.id}`
  }

  #prepareArchive({
    cancels,
    commits,
    flushes,
  }: WindowEvents['corvana:workspace-agent-archive-prepare']): void {
    const { conversation } = this
    if (conversation.isClosing) {
      flushes.push(async () => {
        throw new Error('This Agent Session is already archiving.')
      })
      return
    }
    const closed = conversation.close({ save: true })
    flushes.push(() => closed)
    commits.push(() => {
      // What isn't sent yet comes back with the chat, unless there is nothing to bring back from the archive.
      if (conversation.snapshot.get().messages.length > 0) return
      const { agentInitialPrompt } = this.#tab
      // A chat that is opened again tries its first message again.
      if (agentInitialPrompt && conversation.followUps.removeText(agentInitialPrompt))
        writeUnsent(this.#handedOver, undefined)
      conversation.followUps.clear()
      // What is written to a scheduled task stays with that.
      if (conversation.draftPlace === conversation.id) draftOf(conversation.id).take().letGo()
    })
    cancels.push(restored => conversation.reopen(restored))
  }
}

function placeholderOf(driverId: AgentDriverId): string {
  return AGENT_DRIVER_CAPABILITIES[driverId].skillInvocationPrefix
    ? "Tell the Agent what you'd like to accomplish, or / to use a Skill…"
    : `Tell ${AGENT_DRIVERS[driverId].name} what you'd like to accomplish…`
}
