/*
 * Runs in the browser and measures mind maps on the canvas against two baselines: the bare kit for
 * keys and folding, and plain pictures for panning. It hangs one function on the global object,
 * which builds both maps, works in them by turns, then clears the canvas and pans over ten
 * pictures and ten maps. The steps share one page, one React root and one editor, so each stage
 * removes what would weigh on the next.
 */
import MindElixir, { type MindElixirInstance, type Topic } from 'mind-elixir'
import { createRoot } from 'react-dom/client'
import { AssetRecordType, createShapeId, type Editor } from 'tldraw'
import { CanvasStage } from '../../src/renderer/canvas/CanvasStage.tsx'
import { CanvasSession } from '../../src/renderer/canvas/canvas-session.ts'

interface Times {
  baseline: number
  ours: number
}
export type MindMapTimes = Record<'add' | 'fold' | 'pan' | 'remove', Times>

const ROUNDS = 12

const tab = { id: 'canvas-1', kind: 'canvas', projectId: 'bench', title: 'Sketch' } as const
const bareElement = document.body.appendChild(document.createElement('div'))
bareElement.style.cssText = 'height: 700px; width: 1200px'
const root = createRoot(document.body.appendChild(document.createElement('div')))

/**
 * The timeout set inside the frame callback runs after that frame has been drawn, so waiting for
 * this means a picture has been made.
 */
const painted = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))

/** Ten branches, five topics in each, and the rest below those. */
function topics(count: number) {
  // The root takes one of the count; the rest is shared out depth first until nothing is left. Of
  // 500, 499 remain: ten branches take 10, nine full branches 50 each, and the tenth gets the last
  // 39, so its fifth topic stays without children.
  let left = count - 1
  const node = (name: string, widths: number[]): object => {
    const [width = 0, ...below] = widths
    const children = Array.from({ length: Math.min(width, left) }, (_, index) => `${name}.${index}`)
    // Taken off before going deeper, so that the children's own calls see what is really left.
    left -= children.length
    return { children: children.map(child => node(child, below)), id: name, topic: `Topic ${name}` }
  }
  return { direction: 1, nodeData: node('0', [10, 5, 9]) }
}

async function openCanvas(): Promise<Editor> {
  const session = new CanvasSession(tab, {
    read: async () => ({ revision: 1, text: '{}' }),
    write: async () => 1,
  })
  session.resource.connect()
  // The session must have read its content before the stage is rendered, and the editor is there
  // only some time after that, hence the two waits.
  while (session.resource.state.get().status !== 'ready') await painted()
  root.render(
    <div style={{ height: 700, position: 'relative', width: 1200 }}>
      <CanvasStage active session={session} tab={tab} />
    </div>,
  )
  while (!session.editor) await painted()
  return session.editor
}

async function drawMap(editor: Editor, count: number, place = { x: 0, y: 0 }): Promise<void> {
  // Counts the topics already there, so that the wait below also holds when several maps are drawn
  // one after another: with two maps of 500 present, the third is done at 1500.
  const drawn = document.querySelectorAll('.tl-shapes me-tpc').length
  editor.createShape({ ...place, props: { data: topics(count) as never }, type: 'mind-elixir' })
  while (document.querySelectorAll('.tl-shapes me-tpc').length < drawn + count) await painted()
  await painted()
}

function drawPicture(editor: Editor, place: { x: number; y: number }, size: { h: number; w: number }): void {
  const assetId = AssetRecordType.createId()
  const src = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  const props = { ...size, isAnimated: false, mimeType: 'image/gif', name: 'a.gif', src }
  editor.createAssets([AssetRecordType.create({ id: assetId, props, type: 'image' })])
  editor.createShape({ ...place, id: createShapeId(), props: { ...size, assetId }, type: 'image' })
}

const press = (container: Element, key: string) =>
  container.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, key }))

async function time(work: () => unknown): Promise<number> {
  // Starts just after a frame, so that drawing left over from earlier steps is not counted. The
  // time runs through the next drawn frame, so it includes the wait for it.
  await painted()
  const start = performance.now()
  work()
  await painted()
  return performance.now() - start
}

/** Adds a topic, takes it away, and folds and unfolds a branch, by the keys and buttons of each. */
async function workIn(container: HTMLElement, toggle: string, select: () => void) {
  const times = { add: 0, fold: 0, remove: 0 }
  // Ends the text editing that adding a topic opens, outside the measured time, so that Delete
  // reaches the map and not the text box.
  const closeText = () => container.querySelector<HTMLElement>('#input-box')?.blur()
  for (let round = 0; round < ROUNDS; round++) {
    select()
    times.add += await time(() => press(container, 'Tab'))
    closeText()
    times.remove += await time(() => press(container, 'Delete'))
    times.fold += await time(() => container.querySelector<HTMLElement>(toggle)?.click())
    // The second click undoes the first, so a round leaves the branch as it found it. Twelve
    // rounds thus add up 24 clicks under fold.
    times.fold += await time(() => container.querySelector<HTMLElement>(toggle)?.click())
  }
  return times
}

/**
 * The third topic of the fourth branch. In a map of 500 it has nine children, so there is
 * something to fold.
 */
const TOPIC = '[data-nodeid="me0.3.2"]'

function bareMap(count: number): MindElixirInstance {
  const kit = new MindElixir({ el: bareElement, theme: MindElixir.THEME })
  kit.init(topics(count) as never)
  return kit
}

async function pan(editor: Editor): Promise<number> {
  const start = performance.now()
  for (let frame = 0; frame < 60; frame++) {
    // Moves without animation, one step to a frame. The result is the time of all 60 frames
    // together, not of one.
    editor.setCamera({ x: -frame * 20, y: -frame * 10, z: 0.25 }, { immediate: true })
    await new Promise(requestAnimationFrame)
  }
  return performance.now() - start
}

async function measure(count: number): Promise<MindMapTimes> {
  const kit = bareMap(count)
  const editor = await openCanvas()
  await drawMap(editor, count)
  const map = document.querySelector<HTMLElement>('.tl-shapes .map-container')!
  const selectOurs = () => {
    const options = { bubbles: true, isPrimary: true, pointerId: 1 }
    const topic = map.querySelector(TOPIC)!
    topic.dispatchEvent(new PointerEvent('pointerdown', options))
    topic.dispatchEvent(new PointerEvent('pointerup', options))
  }
  const selectBare = () => kit.selectNode(kit.container.querySelector<Topic>(TOPIC)!)
  const sides = {
    // The bare kit keeps the fold button beside the topic, under the same parent, while ours has
    // it within the topic; hence two selectors.
    baseline: () => workIn(kit.container, `me-parent:has(> ${TOPIC}) > me-epd`, selectBare),
    ours: () => workIn(map, `${TOPIC} [data-mind-action="toggle-collapse"]`, selectOurs),
  }
  const zero = () => ({ baseline: 0, ours: 0 })
  const times: MindMapTimes = { add: zero(), fold: zero(), pan: zero(), remove: zero() }
  // The first round warms up what both share.
  for (let round = 0; round < 3; round++) {
    // The sides take turns within a round, so that a slow spell of the machine does not fall on
    // one alone. Two rounds count, which makes 24 additions a side.
    for (const side of ['baseline', 'ours'] as const) {
      const measured = await sides[side]()
      if (round > 0)
        for (const name of ['add', 'fold', 'remove'] as const) times[name][side] += measured[name]
    }
  }
  kit.destroy()

  // Measured while the map is still there: the pictures get its size and the same grid of five by
  // two, so both pans cross equal areas. Index 7 lies at 2w, h.
  const { h, w } = editor.getShapePageBounds(editor.getCurrentPageShapesSorted()[0]!)!
  const places = Array.from({ length: 10 }, (_, index) => ({
    x: (index % 5) * w,
    y: Math.floor(index / 5) * h,
  }))
  editor.deleteShapes([...editor.getCurrentPageShapeIds()])
  for (const place of places) drawPicture(editor, place, { h, w })
  // A first pan goes uncounted, as it also bears the cost of what is drawn for the first time.
  await pan(editor)
  times.pan.baseline = await pan(editor)
  editor.deleteShapes([...editor.getCurrentPageShapeIds()])
  for (const place of places) await drawMap(editor, count, place)
  await pan(editor)
  times.pan.ours = await pan(editor)
  return times
}

Object.assign(globalThis, { measureMindMaps: measure })
