/*
 * Runs the conversation store against real files in a temporary folder that is made anew for each
 * test. The store, its project store and the folder paths are module variables that the hooks
 * fill, and the helpers read them when they are called. Saves go through a short form that is
 * expanded to a full request, and results are compared as sorted lines of title and text. What the
 * store asks and releases is collected in arrays, and isMoved is the answer it gets.
 */
import { createHash } from 'node:crypto'
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { AgentConversation, ConversationSaveRequest } from '../../shared/conversation.ts'
import { CONVERSATION_SAVE_ERROR_MESSAGES as MESSAGES } from '../../shared/conversation-save-error.ts'
import { GlobalRoot } from '../project/global-root.ts'
import { ProjectStore } from '../project/project-store.ts'
import { ConversationStore } from './conversation-store.ts'

let folder: string
let workspace: string
let projects: ProjectStore
let store: ConversationStore
/**
 * The hooks don't empty this array or the next one, so a test looks for its own entry or takes out
 * what is there.
 */
const released: unknown[] = []
const asked: unknown[] = []
/**
 * Read at the moment of the question, so a test can change the answer without a new store.
 */
let isMoved = false

/**
 * Called again within a test, this stands for a restart: new objects over the same folders on
 * disk. It replaces projects too, so a test must not hold on to the former one.
 */
function createStore(): ConversationStore {
  projects = new ProjectStore(new GlobalRoot(path.join(folder, 'project-store')))
  return new ConversationStore({
    appVersion: '1.2.3',
    askWhetherMoved: async folders => {
      asked.push(folders)
      return isMoved
    },
    logFile: path.join(folder, 'logs', 'conversation-save.ndjson'),
    projects,
    recoveryFolder: path.join(folder, 'recovery'),
    releaseAgentSessions: async request => released.push(request),
  })
}

// The order matters: the store builds its paths from folder, and openProject needs the project
// store that createStore assigns.
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = await mkdtemp(path.join(tmpdir(), 'conversations-'))
  workspace = path.join(folder, 'workspace')
  store = createStore()
  await projects.openProject(workspace)
})

afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true, force: true })
})

const conversations = (...names: string[]) =>
  path.join(workspace, '.corvana', 'sessions', 'conversations', ...names)

interface Save {
  id?: string
  text: string
  revision: number
  writer: string
  base?: [revision: number, writer: string]
}

/**
 * A base of [1, 'a'] becomes { revision: 1, writerId: 'a' }. Without one the key is left out
 * entirely, as in the first save of a conversation.
 */
function request({ id = 'chat', text, revision, writer, base }: Save): ConversationSaveRequest {
  return {
    projectPath: workspace,
    conversation: {
      id,
      title: 'Plans',
      createdAt: '2026-01-01T00:00:00.000Z',
      updatedAt: '2026-01-02T00:00:00.000Z',
      messages: [{ role: 'user', content: text }],
      revision,
      revisionWriterId: writer,
    },
    ...(base && { baseRevision: { revision: base[0], writerId: base[1] } }),
  }
}

const save = (options: Save) => store.save(request(options))
/**
 * All test conversations share one createdAt, so the lines are sorted to make the comparison
 * independent of list order.
 */
const textsOf = (list: AgentConversation[]) =>
  list.map(({ title, messages }) => `${title}: ${messages[0]?.content}`).sort()

async function logLines() {
  const text = await readFile(path.join(folder, 'logs', 'conversation-save.ndjson'), 'utf8')
  return text
    .trim()
    .split('\n')
    .map(line => JSON.parse(line))
}

describe('two writers', () => {
  // Leaves revision 2 by a on disk. A save by b that is based on [1, 'a'] therefore comes too late
  // and is refused.
  beforeEach(async () => {
    await save({ text: 'first', revision: 1, writer: 'a' })
    await save({ text: 'by a', revision: 2, writer: 'a', base: [1, 'a'] })
  })

  test('the refused text is kept in a recovered copy, which the next refusal updates', async () => {
    const refused = save({ text: 'by b', revision: 2, writer: 'b', base: [1, 'a'] })
    await expect(refused).rejects.toMatchObject({
      code: 'CONFLICT',
      message: MESSAGES.conflict,
      data: { reason: 'conflict', stage: 'conversation-write', recoverySaved: true },
    })
    // The copy's id follows from the refused id and its writer. This second refusal finds the copy
    // at revision 2 by b, takes that as its base and writes revision 3 over it, so the list has
    // two entries instead of three.
    await save({ text: 'more by b', revision: 3, writer: 'b', base: [1, 'a'] }).catch(() => {})
    const list = await store.list(workspace)
    expect(textsOf(list)).toEqual(['Plans (Recovered copy): more by b', 'Plans: by a'])
    expect(list.find(({ recoveredFrom }) => recoveredFrom === 'chat')?.id).toMatch(/^recovered-[0-9a-f]{64}$/)
  })

  test('a copy that somebody went on in is left alone', async () => {
    await save({ text: 'by b', revision: 2, writer: 'b', base: [1, 'a'] }).catch(() => {})
    const copy = (await store.list(workspace)).find(({ recoveredFrom }) => recoveredFrom === 'chat')!
    // From here the copy's last writer is c. The next refusal of b sees a foreign writer there and
    // takes a random id, which makes the third entry.
    await save({ id: copy.id, text: 'continued', revision: 3, writer: 'c', base: [2, 'b'] })
    await save({ text: 'more by b', revision: 3, writer: 'b', base: [1, 'a'] }).catch(() => {})
    expect(textsOf(await store.list(workspace))).toEqual([
      'Plans (Recovered copy): more by b',
      'Plans: by a',
      'Plans: continued',
    ])
  })

  test('a late save of the same writer changes nothing and answers what is stored', async () => {
    // Revision 1 arrives while revision 2 of the same writer is stored. That is no conflict, so
    // the save resolves with the stored conversation and leaves no recovered copy.
    const answer = await save({ text: 'late', revision: 1, writer: 'a', base: [1, 'a'] })
    expect(answer.messages[0]?.content).toBe('by a')
    expect(textsOf(await store.list(workspace))).toEqual(['Plans: by a'])
  })
})

describe('a project folder that is moved away', () => {
  const away = () => path.join(folder, 'elsewhere')

  // The copied folder holds only what was saved before the move, so it shows 'first' until a
  // waiting save is let in. Answering false must leave the queue as it is, or the second round
  // would have nothing to bring back.
  test('gets what was meant for it, and a copy of it only if the user says so', async () => {
    const copy = path.join(folder, 'colleague')
    await cp(away(), copy, { recursive: true })
    await projects.openProject(copy)
    for (const answer of [false, true]) {
      isMoved = answer
      // As after a restart, which forgets the answer.
      store = createStore()
      await store.recover(copy)
      const own = { from: workspace, to: copy }
      // Taking the questions out shows that each round asks exactly once, and leaves none for the
      // next round.
      expect(asked.splice(0)).toEqual([own])
      expect(textsOf(await store.list(copy))).toEqual([answer ? 'Plans: away 3' : 'Plans: first'])
    }
  })

  // Runs before the test above as well, because hooks are registered before any test of the block
  // starts. It leaves the project renamed, revision 1 on disk and the newer text waiting in the
  // recovery folder.
  beforeEach(async () => {
    await save({ text: 'first', revision: 1, writer: 'a' })
    await rename(workspace, away())
    // Both saves name the same base, since the chat never got an answer that would move it on. The
    // tests expect 'away 3' in the end.
    for (const revision of [2, 3]) {
      const refused = save({ text: `away ${revision}`, revision, writer: 'a', base: [1, 'a'] })
      await expect(refused).rejects.toMatchObject({
        message: MESSAGES['project-missing'],
        data: { reason: 'project-missing', stage: 'project-lookup' },
      })
    }
  })

  test('comes back with another writer’s change: both versions exist', async () => {
    await rename(away(), workspace)
    // Written past the store, as another program would do it. The waiting saves of a are based on
    // [1, 'a'] and now meet revision 2 by b, so their replay is refused.
    const changed = request({ text: 'by b', revision: 2, writer: 'b' }).conversation
    await writeFile(conversations('chat.json'), JSON.stringify(changed))
    expect(textsOf(await store.list(workspace))).toEqual(['Plans (Recovered copy): away 3', 'Plans: by b'])
    // A refused replay counts as done once its text stands in the recovered copy, so nothing stays
    // in the queue.
    expect(await readdir(path.join(folder, 'recovery'))).toEqual([])
  })

  // The queue is kept under the project's id and not its path, so opening the project elsewhere
  // still finds it.
  test('is opened at its new place by the next run: the chat goes on there', async () => {
    store = createStore()
    await projects.openProject(away())
    await store.recover(away())
    expect(textsOf(await store.list(away()))).toEqual(['Plans: away 3'])
  })

  test('a save that still fails keeps no other waiting', async () => {
    // Puts a second conversation into the queue, to show that it gets through while the first one
    // can't.
    await save({ id: 'other', text: 'other', revision: 1, writer: 'a' }).catch(() => {})
    await rename(away(), workspace)
    // The file has to go first, because mkdir fails where something already exists.
    await rm(conversations('chat.json'))
    // A folder in the file's place: it can be neither read nor replaced.
    await mkdir(conversations('chat.json'))
    expect(textsOf(await store.list(workspace))).toEqual(['Plans: other'])
    await rm(conversations('chat.json'), { recursive: true })
    // The failed save stayed in the queue. Every operation on the project replays it, so this
    // plain list is enough to bring it back.
    expect(textsOf(await store.list(workspace))).toEqual(['Plans: away 3', 'Plans: other'])
  })

  test('an unreadable queue is set aside', async () => {
    const [queue] = await readdir(path.join(folder, 'recovery'))
    // JSON that breaks off in the middle, as after an interrupted write.
    await writeFile(path.join(folder, 'recovery', queue!), '{"version":1,')
    await rename(away(), workspace)
    // The waiting text is no longer replayed, but the project opens with what its own file holds,
    // and the damaged queue stays under another name.
    expect(textsOf(await store.list(workspace))).toEqual(['Plans: first'])
    expect(await readdir(path.join(folder, 'recovery'))).toEqual([
      expect.stringContaining(`${queue}.set-aside-`),
    ])
  })
})

// The path alone must not decide where a save goes: the conversation began in the project that now
// lives elsewhere.
test('a new project in the place of a former one can be opened', async () => {
  await save({ text: 'old project', revision: 1, writer: 'a' })
  await rename(workspace, path.join(folder, 'elsewhere'))
  await projects.openProject(path.join(folder, 'elsewhere'))
  await mkdir(workspace)
  await projects.openProject(workspace)
  const late = save({ text: 'meant for the old project', revision: 2, writer: 'a', base: [1, 'a'] })
  await expect(late).rejects.toThrow('The original workspace was replaced by a different project.')
  await store.recover(workspace)
  // Neither the late save nor a replay of it may turn up in the new project.
  expect(await store.list(workspace)).toEqual([])
})

describe('files that hold no such conversation', () => {
  // Valid JSON whose messages are an object instead of a list, so it parses but fails the check of
  // its form.
  const strange = JSON.stringify({
    ...request({ text: 'x', revision: 1, writer: 'a' }).conversation,
    messages: {},
  })
  test.each([
    ['damaged', '{"id":"chat",'],
    ['of unknown form', strange],
    ['empty', ''],
  ])('%s: a save sets it aside first', async (_, content) => {
    await mkdir(conversations(), { recursive: true })
    await writeFile(conversations('chat.json'), content)
    expect(await store.read({ id: 'chat', projectPath: workspace })).toBeNull()
    await save({ text: 'new', revision: 1, writer: 'a' })
    expect(textsOf(await store.list(workspace))).toEqual(['Plans: new'])
    // The new name is left open here. What counts is that exactly one other file exists and holds
    // the former content unchanged.
    const kept = (await readdir(conversations())).filter(name => name !== 'chat.json')
    expect(kept).toHaveLength(1)
    expect(await readFile(conversations(kept[0]!), 'utf8')).toBe(content)
  })

  test('one of a newer version stays as it is, and keeps nobody from the others', async () => {
    await save({ id: 'other', text: 'mine', revision: 1, writer: 'a' })
    // Apart from schemaVersion this is a conversation that could be read, so the refusal rests on
    // that number alone.
    const text = JSON.stringify({
      ...request({ text: 'x', revision: 1, writer: 'a' }).conversation,
      schemaVersion: 2,
    })
    await writeFile(conversations('chat.json'), text)
    await expect(store.read({ id: 'chat', projectPath: workspace })).rejects.toThrow(
      'This conversation was saved by a newer version of Corvana.',
    )
    await expect(save({ text: 'new', revision: 2, writer: 'a' })).rejects.toThrow(MESSAGES['newer-version'])
    // Reading or writing the conversation itself fails, but the list leaves it out and answers the
    // rest.
    expect(textsOf(await store.list(workspace))).toEqual(['Plans: mine'])
    expect(await readFile(conversations('chat.json'), 'utf8')).toBe(text)
  })

  test('one that is there but can’t be opened is not taken for missing', async () => {
    // A folder under the file's name makes reading fail with something other than "not found".
    // Taking that for a missing file would let a save start over on top of it. The error code has
    // no reason of its own, so the message is that of the stage, conversation-write.
    await mkdir(conversations('chat.json'), { recursive: true })
    await expect(store.read({ id: 'chat', projectPath: workspace })).rejects.toThrow()
    await expect(save({ text: 'new', revision: 1, writer: 'a' })).rejects.toThrow(
      MESSAGES['conversation-write'],
    )
    expect(await store.read({ id: 'missing', projectPath: workspace })).toBeNull()
  })

  test('a conversation of an older version gets a new id, once', async () => {
    const legacy = { ...request({ text: 'old', revision: 1, writer: 'a' }).conversation, id: 'Old chat!' }
    await mkdir(conversations(), { recursive: true })
    await writeFile(conversations('old.json'), JSON.stringify(legacy))
    // The new id is computed from the old one, so a repeated migration arrives at the same file
    // instead of making a second conversation.
    const id = `legacy-${createHash('sha256').update('Old chat!').digest('hex')}`
    const expected = [expect.objectContaining({ id, messages: legacy.messages })]
    expect(await store.list(workspace)).toEqual(expected)
    expect(await readdir(conversations())).toEqual([`${id}.json`])
    // A crash before the old file was deleted leaves both.
    await writeFile(conversations('old.json'), JSON.stringify(legacy))
    expect(await store.list(workspace)).toEqual(expected)
    expect(await readdir(conversations())).toEqual([`${id}.json`])
  })
})

test('a list without messages has what the whole one has, as it is by then', async () => {
  // Asks the same store twice, so anything it remembers from the first call must give way to the
  // files that were changed, removed or damaged in between.
  const titles = async () => (await store.summaries(workspace)).map(({ id, revision }) => [id, revision])
  await store.save(request({ id: 'one', text: 'One', revision: 1, writer: 'a' }))
  await store.save(request({ id: 'two', text: 'Two', revision: 1, writer: 'a' }))
  expect(await titles()).toEqual([
    ['one', 1],
    ['two', 1],
  ])
  await store.save(request({ id: 'one', text: 'More', revision: 2, writer: 'a' }))
  await store.remove({ id: 'two', projectPath: workspace })
  await writeFile(conversations('damaged.json'), '{"id":')
  expect(await titles()).toEqual([['one', 2]])
  expect((await store.summaries(workspace))[0]).not.toHaveProperty('messages')
})

// The late save claims the second asset before it turns out to be late. The claim must then go
// back to the first, which the stored revision 2 cites.
test('assets stay claimed for what is stored', async () => {
  const assetOf = async (text: string) =>
    (await projects.saveWorkspaceAsset(workspace, { content: Buffer.from(text) })).sha256
  const [first, second] = [await assetOf('1'), await assetOf('2')]
  const withImage = (options: Save, assetRef: string) => {
    const image = { assetRef, fileName: 'a.png', mediaType: 'image/png' }
    const sent = request(options)
    sent.conversation.messages[0]!.inputImages = [image]
    return store.save(sent)
  }
  await withImage({ text: 'a', revision: 2, writer: 'a' }, first)
  await withImage({ text: 'late', revision: 1, writer: 'a' }, second)
  // The transaction is used here only for its lock. Setting an empty list is the way to learn what
  // was cited.
  const cited = await projects.runWorkspaceAssetTransaction(workspace, (_setSource, lock) =>
    // Setting a source answers what it cited before.
    projects.updateAssetSource(lock, workspace, 'conversation:chat', [], new Date()),
  )
  expect(cited).toEqual([first])
})

describe('deleting', () => {
  test('an archived conversation goes only at the revision that the user saw', async () => {
    const archived = request({ text: 'old', revision: 4, writer: 'archive' })
    archived.conversation.archivedAt = '2026-01-03T00:00:00.000Z'
    await store.save(archived)
    // Revision 4 is stored. Naming 3 means that the user saw an older state, so nothing may be
    // deleted, and the same call with 4 succeeds.
    const remove = (revision: number) =>
      store.removeArchived({
        id: 'chat',
        projectPath: workspace,
        baseRevision: { revision, writerId: 'archive' },
      })
    await expect(remove(3)).rejects.toThrow(
      'This archived conversation changed in another window. Reload before deleting it.',
    )
    expect(await remove(4)).toEqual({ deleted: true })
    expect(await store.list(workspace)).toEqual([])
    // Each agent driver gets a release of its own, so this looks for one of them among the
    // entries.
    expect(released).toContainEqual({ driverId: 'codex', sessionId: 'chat', workspacePath: workspace })
  })

  test('a missing conversation is no error, an unknown project is', async () => {
    expect(await store.remove({ id: 'chat', projectPath: workspace })).toEqual({ deleted: true })
    // The temporary folder exists but was never opened as a project; only the workspace in it was.
    await expect(store.remove({ id: 'chat', projectPath: folder })).rejects.toThrow(
      'Conversation project is not registered.',
    )
    await expect(
      store.save({ ...request({ text: 'x', revision: 1, writer: 'a' }), projectPath: folder }),
    ).rejects.toThrow(MESSAGES['project-unregistered'])
  })
})

test.each([
  ['ENOSPC', 'disk-full'],
  ['EROFS', 'permission'],
  ['EIO', 'project-lookup'],
] as const)('a save stopped by %s is explained as %s', async (code, reason) => {
  // The transaction fails before its work starts, so the stage is still project-lookup. EIO has no
  // reason of its own and shows exactly that.
  vi.spyOn(projects, 'runWorkspaceAssetTransaction').mockRejectedValue(Object.assign(new Error(), { code }))
  await expect(save({ text: 'a', revision: 1, writer: 'a' })).rejects.toMatchObject({
    message: MESSAGES[reason],
  })
  expect(await logLines()).toMatchObject([{ code, reason }])
})

test('every failed save leaves a line that tells nothing of the user', async () => {
  await save({ text: 'a', revision: 1, writer: 'a' })
  // Revision 7 by b rests on [0, 'b'], but revision 1 by a is stored, so this is a conflict.
  await save({ text: 'b', revision: 7, writer: 'b', base: [0, 'b'] }).catch(() => {})
  const refusal = await store.refuseSave([
    { code: 'too_big', maximum: 5, path: ['conversation', 'messages', 0, 'toolCalls', 'secret name'] },
  ])
  const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 24)
  // The comparison is of whole lines, so a new log field has to be added here on purpose. Paths
  // and ids appear only as the first 24 hex digits of their hash.
  expect(await logLines()).toEqual([
    {
      time: expect.any(String),
      version: '1.2.3',
      project: digest(workspace),
      conversation: digest('chat'),
      revision: 7,
      baseRevision: 0,
      reason: 'conflict',
      stage: 'conversation-write',
    },
    {
      time: expect.any(String),
      version: '1.2.3',
      reason: 'validation',
      diagnosticId: refusal.data.diagnosticId,
      validationIssues: [{ path: 'conversation.messages.0.toolCalls.?', code: 'too_big', maximum: 5 }],
      stage: 'input-validation',
    },
  ])
})
