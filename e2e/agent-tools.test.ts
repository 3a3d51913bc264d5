import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { AgentConversation } from '../src/shared/conversation.ts'
import type { WorkspaceRecord } from '../src/shared/workspace-record.ts'
import type { Application } from './support/application.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })
let application: Application
let page: Page
let folder: string

const dataFile = (...names: string[]) => path.join(folder, '.corvana', ...names)
const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8'))
const record = (): WorkspaceRecord => readJson(dataFile('workspace.json'))

async function startChat(files: Record<string, string>): Promise<void> {
  ;({ application, folder, page } = await shared.open({ files }))
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
}

let asked = 0

function lastAnswer(): string {
  const conversations = dataFile('sessions', 'conversations')
  if (!existsSync(conversations)) return ''
  const name = readdirSync(conversations).find(file => file.endsWith('.json'))
  const conversation: AgentConversation | undefined = name && readJson(path.join(conversations, name))
  return conversation?.messages.at(-1)?.content ?? ''
}

/** Lets the agent of the open chat call tools, and answers what it heard: a message, and data after it. */
async function call(
  ...calls: ([tool: string, args: unknown] | { waitForGo: true })[]
): Promise<{ message: string; data: never }> {
  asked += 1
  const mark = `answer ${asked}: `
  const steps = calls.map(step => (Array.isArray(step) ? { arguments: step[1], callTool: step[0] } : step))
  shared.play([{ name: 'default', steps: [...steps, { text: `${mark}{{result}}` }] }])
  const box = page.locator('section:not([inert])').getByRole('textbox', { name: /^(Tell|Queue)/ })
  await box.fill(`Call ${asked}`)
  await box.press('Enter')
  await expect.poll(lastAnswer, { timeout: 20_000 }).toContain(mark)
  const answer = lastAnswer().split(mark)[1]!
  const start = answer.search(/[[{]/)
  return start === -1
    ? { data: undefined as never, message: answer }
    : { data: JSON.parse(answer.slice(start)) as never, message: answer.slice(0, start).trim() }
}

test('one request makes a group with a note and a table, and the chat stands in it', async () => {
  await startChat({})
  await call(
    ['task_create', { title: 'Launch' }],
    ['task_create', { kind: 'document', markdown: 'Buy **stamps**.', title: 'To do' }],
    ['task_create', { kind: 'multi-table', title: 'Guests' }],
  )
  const { groups = [], tabs = [] } = record()
  expect(groups.map(group => group.title)).toEqual(['Launch'])
  const kinds = groups[0]!.tabIds.map(id => tabs.find(tab => tab.id === id)?.kind)
  expect(kinds.sort()).toEqual(['agent', 'document', 'multi-table'])
  await page.getByRole('treeitem', { name: 'To do' }).waitFor()

  await page.getByRole('link', { name: 'Open To do' }).click()
  // What stands in the editor is read, also before it is saved.
  await page.getByText('stamps').click()
  await page.keyboard.type('many ')
  const { id } = record().tabs!.find(tab => tab.kind === 'document')!
  await page.getByRole('treeitem', { exact: true, name: 'Call 1' }).click()
  const read = await call(['workspace_read_resource', { resourceId: id }])
  expect(read.data).toMatchObject({ content: expect.stringContaining('many'), source: 'editor' })
})

test('Tasks and files are changed as the answers say, and only inside the project', async () => {
  await startChat({ '.git/config': '', 'Plan.md': '# Plan\n', 'old/a.txt': 'a', 'photo.bin': '' })
  symlinkSync(tmpdir(), path.join(folder, 'out'))

  const opened = (await call(['task_open_file', { paths: ['./Plan.md'] }])) as unknown as {
    data: { tasks: { id: string; groupId: string }[] }
  }
  const { groupId, id } = opened.data.tasks[0]!
  expect(record().groups?.find(group => group.id === groupId)?.tabIds).toContain(id)
  expect((await call(['task_open_file', { paths: ['photo.bin'] }])).message).toContain('Unsupported file')

  const chatRow = page.locator(
    `[data-task-node-id="tab:${record().tabs!.find(tab => tab.kind === 'agent')!.id}"]`,
  )
  // Two editors hold it now, and neither is looked at while another program changes the file.
  await page.getByRole('treeitem', { exact: true, name: 'Plan' }).click()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { exact: true, name: 'Plan.md' }).click()
  await page.locator('section:not([inert]) .bn-editor').waitFor()
  await page.getByRole('button', { exact: true, name: 'Tasks' }).click()
  await chatRow.click()
  writeFileSync(path.join(folder, 'Plan.md'), '# Plan\n\nBuy stamps\n')
  const plan = await call(['workspace_read_resource', { resourceId: 'file:Plan.md' }])
  expect(plan.data).toMatchObject({ content: expect.stringContaining('stamps'), source: 'editor' })

  expect((await call(['task_move', { taskIds: [id], zone: 'pinned' }])).message).toBe('Moved 1 Task(s).')
  expect(record().tabs?.find(tab => tab.id === id)?.pinned).toBe(true)

  const write = (args: object) => call(['workspace_write_file', { destination: 'workspace', ...args }])
  expect((await write({ content: 'x', path: 'out/x.txt' })).message).toContain('outside')
  expect((await write({ content: 'x', path: 'old/a.txt' })).message).toContain('already exists')
  expect((await write({ content: 'x', path: 'old/.git' })).message).toContain('reserved for Git')
  expect((await call(['task_update', { taskId: id, title: '.git' }])).message).toContain('reserved for Git')
  expect((await call(['workspace_delete_directory', { path: '.git', recursive: true }])).message).toContain(
    'reserved for Git',
  )
  expect(readFileSync(path.join(folder, 'old/a.txt'), 'utf8')).toBe('a')
  expect((await write({ content: 'b', overwrite: true, path: 'old/a.txt' })).message).toContain('Wrote')
  expect(readFileSync(path.join(folder, 'old/a.txt'), 'utf8')).toBe('b')

  const read = await call(['workspace_read_resource', { resourceId: 'file:old/a.txt' }])
  expect(read.data).toMatchObject({ content: 'b', hasMore: false, source: 'file' })

  expect((await call(['workspace_delete_directory', { path: 'old' }])).message).toContain('CONFLICT')
  await call(['workspace_delete_directory', { path: 'old', recursive: true }])
  expect(existsSync(path.join(folder, 'old'))).toBe(false)
  // The Task goes with its file: its next save would bring the file back.
  await call(['workspace_delete_file', { path: 'Plan.md' }])
  expect(record().tabs?.some(tab => tab.id === id)).toBe(false)
  const trash = path.join(application.home, '.local/share/Trash/files')
  expect(readdirSync(trash).sort()).toEqual(['Plan.md', 'old'])

  await call(['workspace_write_file', { content: 'x', path: 'draft.txt' }])
  expect(existsSync(path.join(folder, 'draft.txt'))).toBe(false)
  const container = await call(['workspace_create_container', { kind: 'canvas', title: 'Board' }])
  const pages = await call(['task_open_url', { titles: ['Docs'], urls: ['https://example.com/a?b=c'] }])
  const { groups, tasks } = (await call(['task_list', {}])).data as Record<string, object[]>
  expect(groups).toMatchObject([{ isRunOrigin: true }])
  expect(tasks).toContainEqual(
    expect.objectContaining({ kind: 'browser', location: 'https://example.com/a' }),
  )
  expect(pages.message).toBe('Opened 1 Task(s).')
  const found = await call(['task_search', { query: 'board' }])
  // The chat that spoke of the board is found, too.
  expect((found.data as { tasks: { kind: string }[] }).tasks.map(({ kind }) => kind).sort()).toEqual([
    'agent',
    'canvas',
  ])
  const resources = await call(['workspace_search_resources', { query: 'board' }])
  const board = (container.data as { id: string }).id
  expect(resources.data).toMatchObject({ resources: [{ id: `task:${board}`, readable: true }] })

  // Closing asks as it would by hand: a canvas may hold work.
  const closing = call(['workspace_close_tab', { tabId: board }])
  const dialog = await application.window('native-workspace-close-dialog')
  await dialog.getByRole('button', { exact: true, name: 'Cancel' }).click()
  expect((await closing).data).toEqual({ id: board, status: 'confirmation-required' })

  const chat = record().tabs!.find(tab => tab.kind === 'agent')!
  expect((await call(['task_delete', { taskId: chat.id }])).message).toContain('is a running Agent session')
  await call(['task_update', { taskId: chat.id, title: 'Errands' }])
  await page.getByRole('treeitem', { name: 'Errands' }).waitFor()
})

test('an agent hears which of its words didn’t take the place of its user’s, and which names were taken', async () => {
  const table = {
    fields: [{ id: 'name', name: 'Name', source: { kind: 'manual' }, type: 'text' }],
    rows: [],
    title: 'Costs',
    version: 3,
    views: [{ id: 'all', name: 'All', type: 'table' }],
  }
  const costsFile = JSON.stringify({ document: table, type: 'table', version: 1 })
  await startChat({
    'Costs.table': costsFile,
    'Plan.md': '# Plan\n\nOne.\n',
    'Taken.md': '',
    'Taken.table': '',
  })
  const opened = await call(['task_open_file', { paths: ['Plan.md', 'Costs.table'] }])
  const [plan, costs] = (opened.data as { tasks: { id: string }[] }).tasks.map(({ id }) => id)
  const chat = record().tabs!.find(tab => tab.kind === 'agent')!
  const content = '# Plan\n\nNew.\n'
  const write = { content, destination: 'workspace', overwrite: true, path: 'Plan.md' }
  const writing = call({ waitForGo: true }, ['workspace_write_file', write])
  await page.getByRole('button', { name: 'Stop generating' }).waitFor()
  await page.getByRole('treeitem', { exact: true, name: 'Plan' }).click()
  await page.getByText('One.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Mine')
  shared.letGo()
  expect((await writing).message).toContain('What the user has written in it since you last read it stays.')
  expect(readFileSync(path.join(folder, 'Plan.md'), 'utf8')).toContain('One. Mine')
  await page.locator(`[data-task-node-id="tab:${chat.id}"]`).click()
  for (const [tool, workspaceTabId] of [
    ['multitable_update_title', costs],
    ['blocknote_update_document', plan],
  ] as const)
    expect((await call([tool, { title: 'Taken', workspaceTabId }])).message).toContain('name already exists')
})

test('an agent fills a table that nobody has opened, and goes on while the user types in it', async () => {
  await startChat({})
  await call(['task_create', { title: 'Party' }], ['task_create', { kind: 'multi-table', title: 'Guests' }])
  const { id } = record().tabs!.find(tab => tab.kind === 'multi-table')!
  const rows = (...names: string[]) => ({ rows: names.map(Text => ({ Text })), workspaceTabId: id })
  expect((await call(['multitable_add_rows', rows('Anna')])).message).toBe('Record added.')
  const stored = () => readJson(dataFile('tabs', `${id}.json`)).data.document
  expect(stored().rows[3].cells).toEqual({ 'field-text': 'Anna' })

  const column = { column: { name: 'Guest' }, columnId: 'field-text', workspaceTabId: id }
  const steps = [
    { waitForGo: true },
    { arguments: rows('Ben', 'Cleo'), callTool: 'multitable_add_rows' },
    { arguments: column, callTool: 'multitable_update_column' },
    { text: 'Both done.' },
  ]
  shared.play([{ name: 'default', steps }])
  const box = page.locator('section:not([inert])').getByRole('textbox', { name: /^(Tell|Queue)/ })
  await box.fill('Go on')
  await box.press('Enter')
  await page.getByRole('treeitem', { name: 'Guests' }).click()
  const cells = page.locator('section:not([inert]) [data-multi-table-cell$="field-text"]')
  await cells.first().click()
  await page.keyboard.type('Do')
  shared.letGo()
  await expect.poll(() => cells.allTextContents(), { timeout: 20_000 }).toContain('Cleo')
  await page.getByText('Guest', { exact: true }).waitFor()
  await page.keyboard.type('ra')
  await page.keyboard.press('Enter')
  const names = async () => (await cells.allTextContents()).map(text => text.trim())
  await expect.poll(names).toEqual(['Dora', '', '', 'Anna', 'Ben', 'Cleo'])
  for (let step = 0; step < 3; step++) await page.keyboard.press('Control+z')
  await expect.poll(names).toEqual(['', '', '', 'Anna'])
  await expect.poll(() => stored().rows.length).toBe(4)
})
