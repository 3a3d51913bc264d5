/*
 * The page that the canvas benchmarks drive: it mounts the application's canvas or the bare tldraw
 * kit, times work on it and returns plain figures. Canvases are built as snapshot text by drawing
 * or pages, opened through openOurs or openBare, and shown in one root that holds one canvas at a
 * time. openOurs leaves its session in a shared variable, which saving, drawing by the agent and
 * some measurements use afterwards, so a canvas must be opened first. The functions are put on the
 * global object at the end, where the test calls them by name.
 */
import { getAssetUrlsByImport } from '@tldraw/assets/imports.vite'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import {
  createTLStore,
  type Editor,
  getSnapshot,
  loadSnapshot,
  type TLEditorSnapshot,
  Tldraw,
  toRichText,
} from 'tldraw'
import 'tldraw/tldraw.css'
import { CanvasAgent } from '../../src/renderer/canvas/agent/canvas-agent.ts'
import { CanvasStage } from '../../src/renderer/canvas/CanvasStage.tsx'
import { CanvasSession } from '../../src/renderer/canvas/canvas-session.ts'
import { applyFill, applyShapeColor } from '../../src/renderer/canvas/element-toolbar/shape-writers.ts'
import { piecesOf, type TextStore } from '../../src/renderer/surface/stored-text.ts'

/**
 * Milliseconds for both sides. They are sums over the counted rounds or calls, except in
 * measureDocuments, which adds up averages.
 */
interface Times {
  baseline: number
  ours: number
}
export type CanvasTimes = Record<'open' | 'pan' | 'save' | 'zoom', Times>

/** Without them the bare kit would load its icons and fonts from the web. */
const ASSET_URLS = getAssetUrlsByImport()

const tab = { id: 'canvas-1', kind: 'canvas', projectId: 'bench', title: 'Sketch' } as const
const root = createRoot(document.body.appendChild(document.createElement('div')))

/**
 * Waiting by frames lets the page render between two looks at a condition, which a plain loop
 * would prevent.
 */
const nextFrame = () => new Promise(requestAnimationFrame)

function drawing(count: number): string {
  const store = createTLStore()
  // A store has no page until something was read.
  store.loadStoreSnapshot(store.getStoreSnapshot())
  const props = { dash: 'solid', fill: 'solid', font: 'sans', h: 60, richText: toRichText(''), w: 80 }
  const kit = { align: 'middle', color: 'blue', geo: 'rectangle', growY: 0, labelColor: 'black', scale: 1 }
  // Shapes of 80 by 60 lie in rows of 100, at steps of 100 and 80, so none overlap: number 250 is
  // at x 5000, y 160. The order key joins a cycling letter with the number in base 36, so 27 gives
  // aBrV. The closing V matters because such fractional keys must not end in a zero.
  const shapes = Array.from({ length: count }, (_, index) =>
    store.schema.types.shape.create({
      id: `shape:${index}`,
      index: `a${String.fromCharCode(65 + (index % 26))}${index.toString(36)}V`,
      parentId: 'page:page',
      props: { ...props, ...kit, size: 'm', url: '', verticalAlign: 'middle' },
      type: 'geo',
      x: (index % 100) * 100,
      y: Math.floor(index / 100) * 80,
    } as never),
  )
  store.put(shapes)
  return JSON.stringify(getSnapshot(store))
}

/**
 * One rendered shape is enough. A canvas without shapes would keep show waiting for ever.
 */
const hasShapes = () => document.querySelector('.tl-shapes [data-shape-type]') !== null

/** Puts a canvas in the place of the last one, until its shapes are there. */
async function show(content: ReactNode): Promise<void> {
  // The old shapes must be gone first, or the second wait would take them for the new ones and end
  // at once.
  root.render(null)
  while (hasShapes()) await nextFrame()
  // The same fixed size for both sides, so that they have the same part of the drawing in view.
  root.render(<div style={{ height: 700, position: 'relative', width: 1200 }}>{content}</div>)
  while (!hasShapes()) await nextFrame()
}

async function openBare(text: string): Promise<Editor> {
  const store = createTLStore()
  loadSnapshot(store, JSON.parse(text) as TLEditorSnapshot)
  let editor: Editor | undefined
  const follow = (mounted: Editor) => {
    editor = mounted
  }
  // The raised limit of shapes per page makes room for drawings of 5,000. The return below relies
  // on onMount having run by the time shapes are visible.
  await show(
    <Tldraw assetUrls={ASSET_URLS} options={{ maxShapesPerPage: 10_000 }} store={store} onMount={follow} />,
  )
  return editor!
}

/**
 * The session opened last by openOurs. openBare leaves it as it is, so after a bare canvas it
 * still points to the earlier one.
 */
let session: CanvasSession
/**
 * Does nothing until a session is connected, so the first openOurs can call it like any later one.
 */
let disconnect = () => {}

async function openOurs(text: string, write = async (_text: string): Promise<unknown> => 1): Promise<Editor> {
  disconnect()
  // Stands in for the stored file: reading gives the text that was passed in, and writing hands
  // the new text to the given function and answers revision 1. By default nothing is written
  // anywhere.
  const texts: TextStore = {
    read: async () => ({ revision: 1, text }),
    async write(_tab, written) {
      await write(written)
      return 1
    },
  }
  session = new CanvasSession(tab, texts)
  // The resource is connected before the stage is mounted, and the stage waits until it is ready,
  // so the loading counts towards the time of opening.
  disconnect = session.resource.connect()
  while (session.resource.state.get().status !== 'ready') await nextFrame()
  await show(<CanvasStage active session={session} tab={tab} />)
  return session.editor!
}

async function time(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

async function moveCamera(editor: Editor, frames: number, zoom: (frame: number) => number): Promise<void> {
  for (let frame = 0; frame < frames; frame++) {
    // Applied at once, with a frame awaited after each step, so that every position can be
    // rendered. At 60 frames a second, 60 steps take about a second even if nothing is slow.
    editor.setCamera({ x: -frame * 20, y: -frame * 10, z: zoom(frame) }, { immediate: true })
    await nextFrame()
  }
}

/** Boxes as large as pages, or the same with a document of 50 paragraphs in each. */
function pages(count: number, isWritten: boolean): string {
  const stored = JSON.parse(drawing(0)) as TLEditorSnapshot
  const paragraphs = Array.from(
    { length: 50 },
    (_, line) => `Paragraph ${line} says something, and goes on for a while.`,
  )
  const markdown = `# Plan\n\n${paragraphs.join('\n\n')}\n`
  const geo = { align: 'middle', color: 'blue', dash: 'solid', fill: 'solid', font: 'sans', geo: 'rectangle' }
  const box = { growY: 0, labelColor: 'black', richText: toRichText(''), scale: 1, size: 'm', url: '' }
  // Boxes of 570 by 760 stand six in a row at steps of 600 and 800, so number 7 is at x 600, y
  // 800. The order keys are distinct for up to 36 boxes: numbers 5 and 41 would both give a15V.
  // The records go straight into the snapshot, so every field has to be spelled out.
  for (let index = 0; index < count; index++) {
    const id = `shape:${index}`
    Object.assign(stored.document.store, {
      [id]: {
        id,
        index: `a${index.toString(36).padStart(2, '1')}V`,
        isLocked: false,
        meta: {},
        opacity: 1,
        parentId: 'page:page',
        props: {
          h: 760,
          w: 570,
          ...(isWritten ? { markdown } : { ...geo, ...box, verticalAlign: 'middle' }),
        },
        rotation: 0,
        type: isWritten ? 'blocknote' : 'geo',
        typeName: 'shape',
        x: (index % 6) * 600,
        y: Math.floor(index / 6) * 800,
      },
    })
  }
  return JSON.stringify(stored)
}

export type DocumentTimes = Record<'open' | 'pan', Times>

/** `open`: until the canvas answers. The documents may be filled after that, a little at a time. */
async function measureDocuments(count: number): Promise<DocumentTimes> {
  const times: DocumentTimes = { open: { baseline: 0, ours: 0 }, pan: { baseline: 0, ours: 0 } }
  const rounds = 3
  // Four rounds run and the first is skipped, so dividing the other three by rounds gives an
  // average.
  for (let round = 0; round <= rounds; round++) {
    for (const side of ['baseline', 'ours'] as const) {
      // Both sides open in the application's canvas and differ in content alone: plain boxes for
      // the baseline, written documents for the other.
      const text = pages(count, side === 'ours')
      const open = await time(async () => {
        const editor = await openOurs(text)
        // At a zoom of 0.2, a view of 1200 by 700 spans 6,000 by 3,500 units. The 30 documents of
        // the test fill five rows, the last starting at 3,200, so all are at least partly in view.
        editor.setCamera({ x: 0, y: 0, z: 0.2 }, { immediate: true })
        await nextFrame()
        await nextFrame()
      })
      // Panning starts once every document has its editor, which keeps the filling out of that
      // figure. For plain boxes the count is 0 and the wait ends at once.
      const isFilled = () => document.querySelectorAll('.bn-editor').length === (side === 'ours' ? count : 0)
      while (!isFilled()) await nextFrame()
      const pan = await time(() => moveCamera(session.editor!, 60, () => 0.2))
      // The first round loads what documents are written with.
      if (round === 0) continue
      times.open[side] += open / rounds
      times.pan[side] += pan / rounds
    }
  }
  return times
}

async function measure(count: number): Promise<CanvasTimes> {
  const text = drawing(count)
  const times = {} as CanvasTimes
  for (const name of ['open', 'pan', 'save', 'zoom'] as const) times[name] = { baseline: 0, ours: 0 }
  // The first round warms up what both share.
  for (let round = 0; round < 3; round++) {
    for (const side of ['baseline', 'ours'] as const) {
      let editor!: Editor
      const open = await time(async () => {
        editor = side === 'ours' ? await openOurs(text) : await openBare(text)
      })
      const pan = await time(() => moveCamera(editor, 20, () => 0.5))
      const zoom = await time(() => moveCamera(editor, 20, frame => 0.3 + frame * 0.04))
      const save = await time(() => {
        for (let run = 0; run < 5; run++) {
          // Flipping this flag gives every run a state that differs from the one before, on both
          // sides alike. Without a change the session could answer without writing.
          editor.updateInstanceState({ isHoveringCanvas: run % 2 === 0 })
          if (side === 'ours') session.resource.content.write(tab)
          else JSON.stringify(getSnapshot(editor.store))
        }
      })
      if (round === 0) continue
      const measured = { open, pan, save, zoom }
      for (const name of ['open', 'pan', 'save', 'zoom'] as const) times[name][side] += measured[name]
    }
  }
  return times
}

let agent: CanvasAgent | undefined

/**
 * The server responds after the file has been written and flushed, so awaiting this includes the
 * disk.
 */
const writeToDisk = (body: string) => fetch('/save', { body, method: 'POST' })

/**
 * In pieces, as the application does it. Whoever steers this page looks at what it posts, and copies it several times: the
 * pen would wait for that.
 */
async function writeUnseen(text: string): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  const file = await folder.getFileHandle('canvas.json', { create: true })
  const writable = await file.createWritable()
  for (const piece of piecesOf(text)) await writable.write(piece)
  // What was written takes the place of the file's old content on closing.
  await writable.close()
}

async function openForAgent(count: number, isForPen = false): Promise<void> {
  // The previous agent ends before openOurs disconnects and replaces the session it worked on.
  agent?.end()
  const write = isForPen ? writeUnseen : writeToDisk
  agent = new CanvasAgent(await openOurs(drawing(count), write), session.resource)
  agent.steps.isShown = true
  // What comes with opening is no part of drawing.
  await new Promise(resolve => requestIdleCallback(resolve))
}

/**
 * Lets an agent add shapes one after another. If that is to be timed, the whole canvas is also written to the disk each time,
 * as the kit would have it: a save of the session itself writes nothing while nothing has changed.
 */
async function draw(added: number, isTimed: boolean): Promise<Times> {
  // One executor serves all the calls, as within a single run. openForAgent must have been called
  // before, since the agent is taken as present.
  const execute = agent!.bridge.createRunToolExecutor()
  const options = { conversationArtifacts: [], signal: new AbortController().signal }
  const times = { baseline: 0, ours: 0 }
  for (let index = 0; index < added; index++) {
    if (isTimed) {
      // Writes the canvas as it stands before the next shape is added, so both sums cover the same
      // number of steps.
      times.baseline += await time(() => writeToDisk(JSON.stringify(getSnapshot(session.store))))
    }
    times.ours += await time(() => execute('canvas_create_shape', { kind: 'star' }, options))
  }
  return times
}

/** How long the pen waits for its line, at worst, from here on. */
function watchPen(): void {
  // Every call starts a new record under the global name. Listeners of an earlier call keep
  // filling their own old record and cannot disturb the new figure.
  const longest = { pen: 0 }
  Object.assign(globalThis, { longest })
  // Event times and performance.now share a clock, so the difference runs from the input to the
  // next frame's callback, including any time the event waited for a busy thread.
  const follow = ({ timeStamp }: PointerEvent) =>
    requestAnimationFrame(() => {
      longest.pen = Math.max(longest.pen, performance.now() - timeStamp)
    })
  for (const type of ['pointerdown', 'pointermove', 'pointerup'] as const)
    addEventListener(type, follow, { capture: true })
}

export type StyleTimes = Record<'drag' | 'pan', Times>

/** Panning shapes and frames with gradients beside plain ones, and mixing a colour beside the kit's own change of one. */
async function measureStyles(): Promise<StyleTimes> {
  const times: StyleTimes = { drag: { baseline: 0, ours: 0 }, pan: { baseline: 0, ours: 0 } }
  const gradient = { fillType: 'linear-diagonal' }
  for (let round = 0; round < 3; round++) {
    for (const side of ['baseline', 'ours'] as const) {
      // For panning, both sides use the application's canvas with the same 500 shapes; one has
      // gradients applied first. The colour change further down does set the application against
      // the bare kit.
      const filled = await openOurs(drawing(500))
      const ids = filled.getCurrentPageShapesSorted().map(({ id }) => id)
      if (side === 'ours') for (const id of ids) applyFill(filled, id, gradient, 'fill-type')
      await nextFrame()
      const pan = await time(() => moveCamera(filled, 60, () => 0.2))

      const editor = await (side === 'ours' ? openOurs : openBare)(drawing(5000))
      const id = editor.getCurrentPageShapesSorted()[0]?.id
      editor.select(id!)
      await nextFrame()
      const drag = await time(async () => {
        for (let frame = 0; frame < 60; frame++) {
          if (side === 'ours')
            applyShapeColor(editor, id!, 'fill', `#${(1_000_000 + frame * 1000).toString(16)}`)
          else editor.updateShape({ id: id!, props: { color: frame % 2 ? 'red' : 'blue' }, type: 'geo' })
          await nextFrame()
        }
      })
      // The first round warms up what both share.
      if (round === 0) continue
      times.pan[side] += pan
      times.drag[side] += drag
    }
  }
  return times
}

export interface PanelTimes {
  drag: Times
  map: Times
  /** Until its rows are there, at worst. */
  openLayers: number
}

async function pressButton(name: string): Promise<void> {
  // A button that is not there throws here, so a renamed label stops the benchmark instead of
  // timing a closed panel.
  document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!.click()
  await nextFrame()
}

const PRESS = { accelKey: false, altKey: false, button: 0, ctrlKey: false, isPen: false, metaKey: false }

/** As the hand does it, a step a frame. */
async function dragShape(editor: Editor, frames: number): Promise<void> {
  // With the camera at the origin and a zoom of 1, this height and a start at 40 lie within the
  // first shape, which is 80 by 60.
  const at = (x: number) => ({ x, y: 30, z: 0.5 })
  const pointer = { ...PRESS, pointerId: 1, shiftKey: false, target: 'canvas', type: 'pointer' } as const
  editor.dispatch({ ...pointer, name: 'pointer_move', point: at(40) })
  editor.dispatch({ ...pointer, name: 'pointer_down', point: at(40) })
  for (let frame = 1; frame <= frames; frame++) {
    editor.dispatch({ ...pointer, name: 'pointer_move', point: at(40 + frame * 5) })
    await nextFrame()
  }
  // Checked before the release, which would end the state. If the press had missed the shape, the
  // frames would have timed mere pointer moves.
  if (!editor.isIn('select.translating')) throw new Error('Nothing was dragged.')
  editor.dispatch({ ...pointer, name: 'pointer_up', point: at(40 + frames * 5) })
  await nextFrame()
}

/** What the map and the list of layers cost whoever moves the canvas, or a shape on it. */
async function measurePanels(count: number): Promise<PanelTimes> {
  const text = drawing(count)
  const times: PanelTimes = {
    drag: { baseline: 0, ours: 0 },
    map: { baseline: 0, ours: 0 },
    openLayers: 0,
  }
  for (let round = 0; round < 3; round++) {
    for (const side of ['baseline', 'ours'] as const) {
      const editor = side === 'ours' ? await openOurs(text) : await openBare(text)
      if (side === 'ours') await pressButton('Toggle minimap')
      const map = await time(() => moveCamera(editor, 60, () => 0.5))
      // Panning has moved the camera far away; this brings the first shape back to where dragShape
      // presses.
      editor.setCamera({ x: 0, y: 0, z: 1 }, { immediate: true })
      await nextFrame()
      if (side === 'ours') {
        const open = await time(async () => {
          await pressButton('Toggle layers')
          while (!document.querySelector('.canvas-layers [role=treeitem]')) await nextFrame()
        })
        // Recorded before the first round is skipped, so the slowest opening counts even if it is
        // the very first.
        times.openLayers = Math.max(times.openLayers, open)
      }
      // The map was opened earlier in the round and stays on, so the application's drag bears the
      // cost of both panels.
      const drag = await time(() => dragShape(editor, 60))
      // The first round warms up what both share.
      if (round === 0) continue
      times.map[side] += map
      times.drag[side] += drag
    }
  }
  return times
}

Object.assign(globalThis, {
  agentDraws: draw,
  measureCanvas: measure,
  measureDocuments,
  measurePanels,
  measureStyles,
  openForAgent,
  // The editor is dropped, as whatever is returned would have to be serialised for the test that
  // calls this.
  openForPen: async (count: number) => void (await openBare(drawing(count))),
  saveCanvas: () => session.resource.save(),
  watchPen,
})
