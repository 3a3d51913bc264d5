import { AssetRecordType, createShapeId, getSnapshot, TLINSTANCE_ID, type TLShape } from 'tldraw'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defaultShapeProps } from '../../shared/canvas/shape-defaults.ts'
import { canvasFile, canvasFileText } from '../../shared/canvas/snapshot.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { TextStore } from '../surface/stored-text.ts'

vi.mock('../base/ipc.ts', () => ({ ipc: { client: {} } }))
const { CanvasSession } = await import('./canvas-session.ts')

const task: WorkspaceTab = { id: 'canvas-1', kind: 'canvas', projectId: 'atlas', title: 'Sketch' }
const writes: string[] = []
let stored: string | undefined
let stop = () => {}

const texts: TextStore = {
  read: async () => ({ revision: writes.length, text: stored }),
  write: async (_tab, text) => {
    stored = text
    return writes.push(text)
  },
}

async function open(tab = task) {
  const session = new CanvasSession(tab, texts)
  stop = session.resource.connect()
  await vi.waitFor(() => expect(session.resource.state.get().status).not.toBe('loading'))
  return session
}

function draw({ store }: InstanceType<typeof CanvasSession>): TLShape {
  const id = createShapeId()
  const shape = store.schema.types.shape.create({
    id,
    index: 'a1' as TLShape['index'],
    parentId: 'page:page' as TLShape['parentId'],
    props: defaultShapeProps('todo'),
    type: 'todo',
  }) as TLShape
  store.put([shape])
  return shape
}

const shapesIn = (text = '{}') =>
  Object.keys(JSON.parse(text).document?.store ?? {}).filter(id => id.startsWith('shape:')).length

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  writes.length = 0
  stored = '{}'
})
afterEach(() => {
  stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('is saved soon after the last change, and every two seconds while it changes without a pause', async () => {
  const session = await open()
  await vi.advanceTimersByTimeAsync(600)
  writes.length = 0
  for (let count = 0; count < 20; count++) {
    draw(session)
    await vi.advanceTimersByTimeAsync(20)
  }
  await vi.advanceTimersByTimeAsync(600)
  expect(writes.map(shapesIn)).toEqual([20])

  for (let time = 0; time < 4100; time += 100) {
    draw(session)
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(writes).toHaveLength(3)
})

test('what is written is the kit’s snapshot, after each change', async () => {
  const session = await open()
  const { content } = session.resource
  const expectSnapshot = () => {
    const snapshot = getSnapshot(session.store)
    expect(content.write(task)).toBe(JSON.stringify(snapshot))
    expect(content.write({ ...task, filePath: '/p/Sketch.canvas' })).toBe(canvasFileText(snapshot))
    expect(content.writeLive?.()).toBe(JSON.stringify(canvasFile(snapshot)))
  }
  const shape = draw(session)
  draw(session)
  expectSnapshot()
  const name = 'Two\nlines, "quotes" and $& of "store": {}'
  session.store.update(shape.id, before => ({ ...before, meta: { name }, x: 40 }))
  expectSnapshot()
  session.store.remove([shape.id])
  expectSnapshot()
})

test('leaves with the page at once, also while a save is running', async () => {
  const session = await open()
  draw(session)
  window.dispatchEvent(new Event('pagehide'))
  expect(shapesIn(stored)).toBe(1)
  const saving = session.resource.save()
  draw(session)
  window.dispatchEvent(new Event('pagehide'))
  await saving
  expect(writes.map(shapesIn)).toContain(2)
})

test('a moved view is saved once somebody has worked there; what is pointed at never is', async () => {
  const session = await open()
  const shape = draw(session)
  await vi.advanceTimersByTimeAsync(600)
  writes.length = 0
  const move = (x: number) => {
    const [camera] = session.store.allRecords().filter(({ typeName }) => typeName === 'camera')
    session.store.put([{ ...camera!, x } as typeof camera & object])
  }
  move(10)
  await vi.advanceTimersByTimeAsync(600)
  expect(writes).toHaveLength(0)
  session.touched()
  const [state] = session.store.allRecords().filter(record => record.typeName === 'instance_page_state')
  session.store.put([{ ...state!, hoveredShapeId: shape.id } as typeof state & object])
  await vi.advanceTimersByTimeAsync(600)
  expect(writes).toHaveLength(0)
  move(20)
  await vi.advanceTimersByTimeAsync(600)
  expect(writes).toHaveLength(1)
})

test.each([
  ['another program’s canvas', '{"edges":[],"nodes":[]}'],
  ['no JSON', '{"document":'],
  [
    'a shape that nobody knows',
    '{"document":{"schema":{"schemaVersion":2,"sequences":{}},"store":{"shape:1":{"id":"shape:1","typeName":"shape","type":"ship"}}}}',
  ],
])('shows %s as an error, and never writes over it', async (_name, text) => {
  stored = text
  const session = await open()
  expect(session.resource.state.get().status).toBe('error')
  draw(session)
  window.dispatchEvent(new Event('pagehide'))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(stored).toBe(text)
})

test('looking at a file writes nothing, and takes in what others draw there without moving the view', async () => {
  const other = await open()
  draw(other)
  const drawn = other.store.getStoreSnapshot()
  stop()
  await vi.advanceTimersByTimeAsync(10)

  stored = '{"type":"canvas","version":1}'
  writes.length = 0
  const file = await open({ ...task, filePath: '/p/Sketch.canvas' })
  const [camera] = file.store.allRecords().filter(({ typeName }) => typeName === 'camera')
  file.store.put([{ ...camera!, x: 42 } as typeof camera & object])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(writes).toHaveLength(0)

  stored = JSON.stringify({ data: { document: drawn }, type: 'canvas', version: 1 })
  await file.resource.refresh()
  expect(file.store.allRecords().filter(({ typeName }) => typeName === 'shape')).toHaveLength(1)
  expect(file.store.get(camera!.id)).toMatchObject({ x: 42 })
  expect(writes).toHaveLength(0)
})

test('closing waits for a picture that is still on its way into the project', async () => {
  const session = await open()
  const picture = AssetRecordType.create({
    id: AssetRecordType.createId('picture'),
    props: { fileSize: 1, h: 1, isAnimated: false, mimeType: 'image/png', name: 'a.png', src: null, w: 1 },
    type: 'image',
  })
  session.store.put([picture])
  const saved = vi.fn()
  const saving = session.resource.save().then(saved)
  await vi.advanceTimersByTimeAsync(2000)
  expect(saved).not.toHaveBeenCalled()
  session.store.update(
    picture.id,
    asset =>
      ({
        ...asset,
        props: { ...asset.props, src: 'asset:sha256-1' } as typeof asset.props,
      }) as typeof asset,
  )
  await saving
  expect(stored).toContain('asset:sha256-1')
})

test('a picture that couldn’t be stored leaves no frame behind', async () => {
  const session = await open()
  const assetId = AssetRecordType.createId('picture')
  const props = { fileSize: 1, h: 1, isAnimated: false, mimeType: 'image/png', name: 'a.png', w: 1 }
  const picture = (src: null | string) =>
    AssetRecordType.create({ id: assetId, props: { ...props, src }, type: 'image' })
  const frame = { ...draw(session), id: createShapeId() }
  const shown = {
    altText: '',
    assetId,
    crop: null,
    flipX: false,
    flipY: false,
    h: 9,
    playing: true,
    url: '',
    w: 9,
  }
  const shape = { ...frame, props: shown, type: 'image' } as unknown as TLShape
  session.store.put([picture(null), shape])
  session.store.remove([assetId])
  expect(session.store.has(shape.id)).toBe(false)
  // Deleting one that is there leaves its shapes to whoever deletes it.
  session.store.put([picture('asset:sha256-1'), shape])
  session.store.remove([assetId])
  expect(session.store.has(shape.id)).toBe(true)
})

test('the kit’s grid becomes dots, and neither it nor the tool lock comes back', async () => {
  const session = await open()
  session.store.update(TLINSTANCE_ID, instance => ({ ...instance, isGridMode: true, isToolLocked: true }))
  draw(session)
  const meta = JSON.parse(session.resource.content.write(task))
  delete meta.document.store['document:document'].meta.corvanaCanvasAppearance
  stored = JSON.stringify(meta)
  stop()
  const again = await open()
  expect(again.store.get(TLINSTANCE_ID)).toMatchObject({ isGridMode: false, isToolLocked: false })
  await vi.advanceTimersByTimeAsync(600)
  expect(stored).toContain('"corvanaCanvasAppearance":{"backgroundTheme":"white","patternMode":"dots"}')
})
