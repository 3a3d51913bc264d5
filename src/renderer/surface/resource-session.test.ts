import { ORPCError } from '@orpc/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { flushTaskData, requestFocusFileTask, requestFocusUnsaved } from '../workspace/editor-requests.ts'
import { LastLeaveQuestion } from '../workspace/leaving.ts'

vi.mock('../base/typing-pause.ts', () => ({ typingPause: async () => undefined }))

/** The main process: Tasks' data with revisions, and files. */
const main = vi.hoisted(() => ({
  /** The main process gives a new Task its record when it saves the project. */
  isNew: false,
  failing: false,
  files: new Map<string, string>(),
  renaming: undefined as Promise<void> | undefined,
  slow: undefined as Promise<void> | undefined,
  task: { revision: 0, text: '{}' },
}))

vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: {
      canvasStorage: {
        readTabText: async ({ knownRevision }: { knownRevision?: number }) => {
          const { revision, text } = main.task
          if (main.isNew) return null
          return revision === knownRevision ? { revision } : { revision, text }
        },
        saveTabText: async ({ expectedRevision, text }: { expectedRevision?: number; text: string }) => {
          const { revision } = main.task
          if (main.failing) throw new Error('disk full')
          if ((expectedRevision ?? revision) !== revision) throw new ORPCError('PROJECT_CONFLICT')
          main.task = { revision: revision + 1, text }
          await main.slow
          return { revision: revision + 1 }
        },
        saveWorkspace: async () => undefined,
      },
      workspace: {
        getWorkspaceFilePreview: async ({ filePath }: { filePath: string }) => ({ fileUrl: filePath }),
        getWorkspaceFileVersion: async ({ filePath }: { filePath: string }) => ({
          version: main.files.get(filePath),
        }),
        renameWorkspaceEntry: async ({ entryPath, name }: { entryPath: string; name: string }) => {
          main.files.set(`/p/${name}`, main.files.get(entryPath)!)
          main.files.delete(entryPath)
          await main.renaming
          return { entryPath: `/p/${name}`, name, status: 'completed' }
        },
        writeWorkspaceFile: async ({
          content,
          filePath,
          refuseMissing,
        }: {
          content: string
          filePath: string
          refuseMissing: boolean
        }) => {
          if (refuseMissing && !main.files.has(filePath)) throw new ORPCError('FILE_MISSING')
          main.files.set(filePath, content)
          return { version: content }
        },
      },
    },
  },
}))

const { renameFile } = await import('../files/rename-file.ts')
const { showWorkspace } = await import('../workspace/workspace-store.ts')
const { ResourceSession } = await import('./resource-session.ts')
const { UnreadableContent } = await import('./stored-text.ts')

let disconnect: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  vi.stubGlobal('fetch', async (filePath: string) => new Response(main.files.get(filePath)))
  main.failing = false
  main.isNew = false
  main.files.clear()
  main.slow = undefined
  main.renaming = undefined
  main.task = { revision: 0, text: '{}' }
})
afterEach(() => {
  disconnect()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** The main process answers no such call until the answered function is called. */
function holdBack(call: 'renaming' | 'slow'): () => void {
  let goOn = () => {}
  main[call] = new Promise(resolve => {
    goOn = resolve
  })
  return goOn
}

const settled = () => vi.advanceTimersByTimeAsync(1000)

/** A surface whose whole content is a list of words. */
async function open(filePath?: string) {
  const shown = { words: [] as string[] }
  const tab: WorkspaceTab = {
    id: 't',
    kind: 'canvas',
    projectId: 'p',
    title: 'List',
    ...(filePath && { filePath }),
  }
  const session = new ResourceSession(
    tab,
    {
      format: 'json',
      noun: 'list',
      read: (text = '{}') => {
        const { words = [], ...others } = JSON.parse(text)
        if (Object.keys(others).length > 0) throw new UnreadableContent('This is no list.')
        shown.words = words
      },
      write: () => JSON.stringify({ words: shown.words }),
    },
    { delay: 500, retries: 1 },
  )
  disconnect = session.connect()
  await settled()
  const add = (word: string) => {
    shown.words = [...shown.words, word]
    session.changed()
  }
  return { add, session, shown }
}

const stored = (filePath?: string) => JSON.parse(filePath ? main.files.get(filePath)! : main.task.text).words

test.each([undefined, '/p/a.canvas'])('opening writes nothing, an edit is saved: %s', async filePath => {
  if (filePath) main.files.set(filePath, '{}')
  const { add, session } = await open(filePath)
  await session.save()
  expect(filePath ? main.files.get(filePath) : main.task.text).toBe('{}')
  add('one')
  await settled()
  add('two')
  await settled()
  expect(stored(filePath)).toEqual(['one', 'two'])
  expect(session.state.get()).toEqual({ status: 'ready' })
})

test('what is none of its own is told and never written over', async () => {
  main.files.set('/p/a.canvas', '{"nodes":[]}')
  const { add, session } = await open('/p/a.canvas')
  expect(session.state.get()).toEqual({ loadError: 'This is no list.', status: 'error' })
  add('one')
  await session.save()
  window.dispatchEvent(new Event('pagehide'))
  disconnect()
  await settled()
  expect(main.files.get('/p/a.canvas')).toBe('{"nodes":[]}')
})

test('what somebody has mended since is shown without being asked for', async () => {
  main.files.set('/p/a.canvas', '{"words":["one"]')
  const { session, shown } = await open('/p/a.canvas')
  const { status } = session.state.get()
  await session.refresh()
  expect([status, session.state.get().status]).toEqual(['error', 'error'])
  main.files.set('/p/a.canvas', '{"words":["one"]}')
  await session.refresh()
  expect(session.state.get().status).toBe('ready')
  expect(shown.words).toEqual(['one'])
})

test('the first edit of a new Task is saved, also when its empty record comes after it', async () => {
  const confirm = vi.fn()
  vi.stubGlobal('confirm', confirm)
  main.isNew = true
  const { add, session } = await open()
  add('first')
  main.isNew = false
  await session.save()
  expect([confirm.mock.calls, stored()]).toEqual([[], ['first']])
})

test('a file that has gone is made again only when the user says so', async () => {
  main.files.set('/p/a.canvas', '{"words":["one"]}')
  const { add, session } = await open('/p/a.canvas')
  const failure = () => (session.state.get().saveError as ORPCError<string, unknown> | undefined)?.code
  main.files.delete('/p/a.canvas')
  add('two')
  await settled()
  window.dispatchEvent(new Event('pagehide'))
  await settled()
  expect([main.files.size, failure()]).toEqual([0, 'FILE_MISSING'])
  expect(requestFocusFileTask({ filePath: '/p/a.canvas' })).toBe(true)
  session.makeAnew()
  await settled()
  expect([stored('/p/a.canvas'), failure()]).toEqual([['one', 'two'], undefined])

  // Put back by whoever took it away, it is saved without a question.
  const back = main.files.get('/p/a.canvas')!
  main.files.delete('/p/a.canvas')
  add('three')
  await settled()
  expect(failure()).toBe('FILE_MISSING')
  main.files.set('/p/a.canvas', back)
  await session.refresh()
  await settled()
  expect([stored('/p/a.canvas'), failure()]).toEqual([['one', 'two', 'three'], undefined])
})

test.each([undefined, '/p/a.canvas'])('what others wrote is shown, or asked about: %s', async filePath => {
  const writeElsewhere = (word: string) => {
    const text = JSON.stringify({ words: [word] })
    if (filePath) main.files.set(filePath, text)
    else main.task = { revision: main.task.revision + 1, text }
  }
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  writeElsewhere('first')
  const { add, session, shown } = await open(filePath)
  writeElsewhere('theirs')
  await session.refresh()
  expect(shown.words).toEqual(['theirs'])

  add('mine')
  writeElsewhere('newer')
  await settled()
  await expect(session.save()).rejects.toThrow()
  window.dispatchEvent(new Event('pagehide'))
  await settled()
  expect(confirm).toHaveBeenCalledTimes(1)
  expect([stored(filePath), shown.words]).toEqual([['newer'], ['theirs', 'mine']])
  expect(requestFocusFileTask({ tabId: 't' })).toBe(true)

  confirm.mockReturnValue(true)
  add('again')
  await settled()
  expect(confirm).toHaveBeenCalledTimes(2)
  expect(stored(filePath)).toEqual(['theirs', 'mine', 'again'])

  confirm.mockReturnValue(false)
  add('discarded')
  writeElsewhere('last')
  await settled()
  await session.load()
  await session.save()
  expect([stored(filePath), shown.words]).toEqual([['last'], ['last']])
  expect(session.state.get()).toEqual({ status: 'ready' })
})

test('who only looked around gives way to what others have written', async () => {
  const { session, shown } = await open()
  main.task = { revision: 1, text: '{"words":["theirs"]}' }
  session.changed('view')
  await settled()
  expect([stored(), shown.words]).toEqual([['theirs'], ['theirs']])
  main.failing = true
  main.task.revision++
  session.changed('view')
  window.dispatchEvent(new Event('pagehide'))
  await settled()
  expect(session.state.get()).toEqual({ status: 'ready' })
})

test('what stands in an open cell is taken in before everything is saved, left or closed', async () => {
  const { add, session } = await open()
  let typed = ''
  session.holdEdits(() => {
    if (typed) add(typed)
    typed = ''
  })
  typed = 'flushed'
  await flushTaskData({ tabId: 't' })
  expect(stored()).toEqual(['flushed'])
  typed = 'left'
  window.dispatchEvent(new Event('pagehide'))
  expect(stored()).toEqual(['flushed', 'left'])
  typed = 'closed'
  disconnect()
  await settled()
  expect(stored()).toEqual(['flushed', 'left', 'closed'])
})

test('the newest state leaves with the page though a save is running, and is nobody else’s if the page stays', async () => {
  const { add } = await open()
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  const goOn = holdBack('slow')
  add('one')
  await settled()
  add('two')
  window.dispatchEvent(new Event('pagehide'))
  expect(stored()).toEqual(['one', 'two'])
  goOn()
  add('three')
  await settled()
  expect(stored()).toEqual(['one', 'two', 'three'])
  expect(confirm).not.toHaveBeenCalled()
})

test('the page goes only once what was typed last is saved', async () => {
  const { add, session } = await open()
  const mayGo = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const before = mayGo()
  add('one')
  main.failing = true
  const answers = [mayGo()]
  await expect(session.save()).rejects.toThrow()
  answers.push(mayGo())
  main.failing = false
  await session.save()
  expect([before, answers, mayGo(), stored()]).toEqual([true, [false, false], true, ['one']])
  // Who writes on while it is saved isn't asked about that: it goes along with the page.
  add('two')
  expect(window.dispatchEvent(new LastLeaveQuestion(false))).toBe(true)
  expect(stored()).toEqual(['one', 'two'])
  expect(window.dispatchEvent(new LastLeaveQuestion(true))).toBe(false)
})

test('a save that waited while the page asked whether it may go brings nothing older back', async () => {
  const { add } = await open()
  const goOn = holdBack('slow')
  add('one')
  await settled()
  add('two')
  await settled()
  add('three')
  window.dispatchEvent(new Event('pagehide'))
  goOn()
  for (let turn = 0; turn < 50; turn++) await Promise.resolve()
  expect(stored()).toEqual(['one', 'two', 'three'])
})

test('a failed save is told at once and tried again by itself', async () => {
  const { add, session } = await open()
  main.failing = true
  add('one')
  await vi.advanceTimersByTimeAsync(600)
  expect(session.state.get().saveError).toEqual(new Error('disk full'))
  main.failing = false
  await settled()
  expect(session.state.get().saveError).toBeUndefined()
  expect(stored()).toEqual(['one'])
})

test('who leaves the project while a save hangs is held by it until it ends or is discarded', async () => {
  const { add, session } = await open()
  const leave = async () => {
    const held = requestFocusUnsaved()
    await vi.advanceTimersByTimeAsync(3000)
    return (await held)?.id
  }
  const goOn = holdBack('slow')
  add('one')
  expect(await leave()).toBe('t')
  expect(session.state.get().saveError).toBeDefined()
  goOn()
  await settled()
  expect(session.state.get().saveError).toBeUndefined()
  expect(await leave()).toBeUndefined()

  holdBack('slow')
  add('two')
  expect(await leave()).toBe('t')
  void session.load()
  expect(await leave()).toBeUndefined()
})

test('a save that begins while the file is renamed waits, and goes to the new name', async () => {
  showWorkspace({
    ...{ activeTabId: null, closedDrafts: [], groups: [], layout: {}, tabs: [] },
    projectId: 'p',
    rootPath: '/p',
  } as unknown as Parameters<typeof showWorkspace>[0])
  main.files.set('/p/a.canvas', '{}')
  const { add } = await open('/p/a.canvas')
  const goOn = holdBack('renaming')
  add('before')
  const target = { filePath: '/p/a.canvas', kind: 'file' } as const
  const renamed = renameFile({ target, title: 'b' })
  await settled()
  add('during')
  await settled()
  const flushed = flushTaskData({ tabId: 't' })
  await settled()
  expect([...main.files]).toEqual([['/p/b.canvas', '{"words":["before"]}']])
  goOn()
  await Promise.all([renamed, flushed])
  expect([...main.files]).toEqual([['/p/b.canvas', '{"words":["before","during"]}']])
})
