import { expect, test } from 'vitest'
import { AgentDirectory } from '../agents/agent-directory.ts'
import { showWorkspace, workspaceFromRecord } from '../workspace/workspace-store.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { takeFirstFiles } from './messages/first-files.ts'
import { storedFilePart } from './messages/message-files.ts'
import { NewChatController, type NewChatRequest } from './new-chat-controller.ts'

const open = (projectId: string) =>
  showWorkspace(
    workspaceFromRecord(projectId, `/${projectId}`, { activeTabId: null, layout: {}, schemaVersion: 1 }),
  )

test('a request that waited for its agent is not carried into another project', async () => {
  const created: NewChatRequest[] = []
  const agents = new AgentDirectory({
    getDriverStatuses: async () => [{ id: 'codex', installed: false }],
    listModels: async () => [],
  } as unknown as ChatClient['agent'])
  const controller = new NewChatController(agents, request => created.push(request))
  controller.connect()
  const send = () => controller.submit({ files: [], text: '\nFind a hall\nfor 80 people ' })
  open('atlas')
  expect(await send()).toBe(true)
  expect(created).toMatchObject([
    { driverId: 'claude-code', prompt: 'Find a hall\nfor 80 people', title: 'Find a hall' },
  ])

  const picture = storedFilePart({ assetRef: 'sha256-0', fileName: 'a.png', mediaType: 'image/png' })
  await controller.submit({ files: [picture], text: '' })
  const { prompt } = created.pop()!
  expect(prompt).toBe('Analyze the attached image.')
  // For the chat that sends it, once.
  expect([takeFirstFiles(prompt), takeFirstFiles(prompt)]).toEqual([[picture], []])

  controller.askBeforeSending(async () => {
    open('borealis')
    return true
  })
  expect(await send()).toBe(false)
  expect(created).toHaveLength(1)
})
