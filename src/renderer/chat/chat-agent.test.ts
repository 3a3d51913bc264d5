/*
 * Checks which agent, model and effort a `ChatAgent` answers with, using a real `AgentDirectory`
 * over a stub client that offers two Codex models. The first test follows a chat that goes on with
 * its last answer's model, the second a chat set up from a stored scheduled task. Both also read
 * `everybodysChoices`, which all tests here share, to see what a choice in one chat does to it.
 */
import { beforeEach, expect, test } from 'vitest'
import { AgentDirectory } from '../agents/agent-directory.ts'
import { readScheduledTasks, saveScheduledTasks } from '../tools/schedules/schedule-store.ts'
import { ChatAgent, type ChatAgentSetup } from './chat-agent.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { createRunAssistantMessage } from './messages/new-messages.ts'
import { agentOfSchedule, everybodysChoices } from './model-choices.ts'

/**
 * The directory is loaded before the chat is made, because a model counts as offered as long as no
 * list for its agent is known. Without the load, the model `gone` below would be kept.
 */
const chatAgent = async (setup: ChatAgentSetup) => {
  const models = ['gpt-a', 'gpt-b'].map(id => ({ displayName: id, id }))
  const agents = new AgentDirectory({
    getDriverStatuses: async () => [],
    listModels: async () => [{ driverId: 'codex', models, source: 'remote' }],
  } as unknown as ChatClient['agent'])
  await agents.load()
  return new ChatAgent(agents, setup)
}
const written = (model: string) =>
  createRunAssistantMessage({ driverId: 'codex', model, reasoningEffort: 'low' })

// The shared choices live as long as the module, so each test sets them back to `gpt-a` with
// medium effort after emptying the storage.
beforeEach(() => {
  localStorage.clear()
  everybodysChoices.choose('codex', { effort: 'medium', model: 'gpt-a' })
})

test('a chat that keeps its own model goes on with it, and leaves everybody’s alone', async () => {
  const chosen = { driverId: 'codex', model: 'gpt-a', reasoningEffort: 'medium' }
  const agent = await chatAgent({ keepsItsOwn: true })
  expect(agent.targetOf()).toEqual(chosen)
  agent.continueWith([written('gpt-b')])
  expect(agent.targetOf()).toEqual({ driverId: 'codex', model: 'gpt-b', reasoningEffort: 'low' })
  agent.selectReasoningEffort('high')
  expect(agent.targetOf()).toEqual({ driverId: 'codex', model: 'gpt-b', reasoningEffort: 'high' })
  // Only the effort was passed on: the shared model stays `gpt-a` although this chat answers with
  // `gpt-b`.
  expect(everybodysChoices.of('codex')).toEqual({ effort: 'high', model: 'gpt-a' })

  // A model missing from the loaded list is passed over, and the shared one is used instead.
  agent.continueWith([written('gone')])
  expect(agent.targetOf()).toMatchObject({ model: 'gpt-a' })
  const other = await chatAgent({})
  other.continueWith([written('gpt-b')])
  expect(other.targetOf()).toMatchObject({ model: 'gpt-a' })
})

test('the chat of a scheduled task writes to the agent that does the task, with a model of its own', async () => {
  saveScheduledTasks('atlas', [TASK])
  const agent = await chatAgent({ ...agentOfSchedule('atlas', TASK.id) })
  expect(agent.targetOf()).toEqual({ driverId: 'codex', reasoningEffort: 'low' })
  agent.selectModel('codex', 'gpt-b')
  // Polled, so the test does not depend on the task being stored by the time `selectModel`
  // returns.
  await expect.poll(() => readScheduledTasks('atlas')[0]).toMatchObject({ effort: 'low', model: 'gpt-b' })
  expect(everybodysChoices.of('codex')).toEqual({ effort: 'medium', model: 'gpt-a' })
  // Whoever has answered there before, its next run is done by Codex.
  agent.continueWith([createRunAssistantMessage({ driverId: 'claude-code' })])
  expect(agent.selected).toBe('codex')
})

/**
 * It can stand below the tests that read it, since their callbacks run only after the whole module
 * has been evaluated.
 */
const TASK = {
  createdAt: '2025-03-03T10:00:00.000Z',
  customWeekdays: [1],
  effort: 'low' as const,
  enabled: true,
  id: '3b241101-e2bb-4255-8caf-4136c566a962',
  instructions: 'Summarise',
  intervalMinutes: 60,
  model: '',
  newChatEachRun: false,
  nextRunAt: '2025-03-04T08:00:00.000Z',
  notifications: 'all' as const,
  repeat: 'daily' as const,
  runOnComputer: true,
  time: '08:00',
  timezone: 'UTC',
  title: 'Summary',
  weekday: 1,
}
