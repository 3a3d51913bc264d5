/*
 * Measures the conversation store on real files in a temporary folder: saving a large
 * conversation, listing 500 of them, and saving small things while a listing runs. Store and
 * project are set up once and shared, so the first test removes its conversation to keep it out of
 * the second one's list. The baselines do plain file work on the same data with the same machine
 * and disk, which gives the store's times something to be held against.
 */
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, test } from 'vitest'
import { ConversationStore } from '../src/main/conversations/conversation-store.ts'
import { GlobalRoot } from '../src/main/project/global-root.ts'
import { ProjectStore } from '../src/main/project/project-store.ts'
import type { ConversationSaveRequest } from '../src/shared/conversation.ts'
import { compare, medianTime, within } from './figures.ts'

let folder: string
let workspace: string
let projects: ProjectStore
let store: ConversationStore
let projectId: string

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'conversations-bench-'))
  workspace = path.join(folder, 'workspace')
  projects = new ProjectStore(new GlobalRoot(path.join(folder, 'project-store')))
  store = new ConversationStore({
    appVersion: '0',
    askWhetherMoved: async () => true,
    logFile: path.join(folder, 'save.ndjson'),
    projects,
    recoveryFolder: path.join(folder, 'recovery'),
    releaseAgentSessions: async () => {},
  })
  // Tab data is saved by this id, while conversations are saved by the path of the workspace.
  projectId = (await projects.openProject(workspace)).manifest.projectId
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/** About `kilobytes` of text, code and tool calls. */
function conversation(
  id: string,
  messages: number,
  kilobytes: number,
): ConversationSaveRequest['conversation'] {
  const line = 'The build "passed" after the second fix.\n'
  // Rounded up to whole lines of 41 characters: 8,000 kilobytes over 2,000 messages are 4,000
  // each, so 98 lines or 4,018 characters. Tool calls and JSON escapes come on top.
  const content = line.repeat(Math.ceil((kilobytes * 1000) / messages / line.length))
  // Odd positions are answers with a tool call. For even ones `index % 2 && …` is 0, and spreading
  // 0 adds no field.
  return {
    id,
    title: id,
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
    messages: Array.from({ length: messages }, (_, index) => ({
      role: index % 2 ? 'assistant' : 'user',
      content,
      ...(index % 2 && {
        toolCalls: [
          { toolCallId: `${index}`, toolName: 'read', input: { path: 'a.ts' }, output: { lines: 4 } },
        ],
      }),
    })),
    revision: 1,
    revisionWriterId: 'chat',
  }
}

const fileOf = (id: string) => path.join(workspace, '.corvana/sessions/conversations', `${id}.json`)

test('saves a conversation of 2,000 messages and 8 MB', async () => {
  const large = conversation('large', 2000, 8000)
  // Saved once before the clock starts, so each timed save replaces an existing file, and the
  // baseline has a file to read.
  await store.save({ projectPath: workspace, conversation: large })
  const ours = await medianTime(15, () => {
    // The same object is saved again and again; raising the revision first means no two saves
    // carry the same one.
    large.revision++
    return store.save({ projectPath: workspace, conversation: large })
  })
  const copy = path.join(folder, 'copy.json')
  // By hand: read, parse, write beside the target and rename over it. It writes to a copy, so the
  // store's own file stays as it was.
  const baseline = await medianTime(15, async () => {
    const value = JSON.parse(await readFile(fileOf('large'), 'utf8'))
    await writeFile(`${copy}.tmp`, `${JSON.stringify(value, null, 2)}\n`)
    await rename(`${copy}.tmp`, copy)
  })
  compare('Save a large conversation', { ours, baseline, limit: 1.5 })
  await store.remove({ id: 'large', projectPath: workspace })
})

test('lists 500 conversations of 100 MB while Tasks and chats save', async () => {
  await mkdir(path.dirname(fileOf('x')), { recursive: true })
  // 500 files of about 200 kilobytes make the 100 MB. They are written straight to disk, so the
  // store has not saved them itself.
  for (let index = 0; index < 500; index++) {
    const small = conversation(`chat-${index}`, 60, 200)
    await writeFile(fileOf(small.id), `${JSON.stringify(small, null, 2)}\n`)
  }
  const ours = await medianTime(5, () => store.list(workspace))
  const baseline = await medianTime(5, async () => {
    const values = []
    for (const name of await readdir(path.dirname(fileOf('x')))) {
      values.push(JSON.parse(await readFile(path.join(path.dirname(fileOf('x')), name), 'utf8')))
    }
    return values
  })
  compare('List 500 conversations', { ours, baseline, limit: 1.5 })

  let isListing = true
  // Not awaited, so that the saves below run against it; the flag ends their loop once the list is
  // there.
  const listing = store.list(workspace).then(() => {
    isListing = false
  })
  const chat = conversation('busy', 60, 200)
  const times: number[] = []
  // The flag can change only while the loop awaits something, so at least one round runs and
  // `times` is not empty. Each round adds two times, one for tab data and one for the chat.
  for (let round = 0; isListing; round++) {
    times.push(await medianTime(1, () => projects.saveTabData(projectId, 'canvas-1', { round })))
    chat.revision++
    times.push(await medianTime(1, () => store.save({ projectPath: workspace, conversation: chat })))
  }
  await listing
  // The count is even, so this takes the upper of the two middle values: of six times, the fourth.
  within('Save of a Task or chat meanwhile', times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!, 100)
})
