/*
 * Measures two drawing costs in the browser: moving the camera over a canvas of cards with and
 * without edges, and drawing a component tree through its renderer or by hand. Both measurements
 * are put on `globalThis` as functions that a driver calls from outside, and each answers with a
 * pair of times in milliseconds. They share one React root, which is emptied before each timed
 * drawing, so two measurements must not run at the same time.
 */
import { type ComponentType, createElement, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { createTLStore, getSnapshot, type TLRecord } from 'tldraw'
import { CanvasStage } from '../../src/renderer/canvas/CanvasStage.tsx'
import { CanvasSession } from '../../src/renderer/canvas/canvas-session.ts'
import { TooltipProvider } from '../../src/renderer/controls/tooltip.tsx'
import { ComponentTreeRenderer } from '../../src/renderer/design-system/tree/ComponentTreeRenderer.tsx'
import { COMPONENT_PALETTE } from '../../src/renderer/design-system/tree/component-palette.ts'
import { createCanvasSchema } from '../../src/shared/canvas/schema.ts'
import { defaultShapeProps } from '../../src/shared/canvas/shape-defaults.ts'
import { type ComponentNode, parseComponentTree } from '../../src/shared/design-system/component-tree.ts'

export interface Times {
  baseline: number
  ours: number
}

const root = createRoot(document.body.appendChild(document.createElement('div')))
const nextFrame = () => new Promise(requestAnimationFrame)

/**
 * Fills a store of its own and returns its snapshot as the text a canvas session reads. Cards lie
 * 20 to a row and 400 units apart, so card 45 is at x 2000, y 800.
 */
function cards(count: number, areJoined: boolean): string {
  const store = createTLStore({ schema: createCanvasSchema() })
  // Loading a snapshot makes tldraw add the records that a usable store needs, among them
  // `page:page`, which the shapes below name as their parent.
  store.loadStoreSnapshot(store.getStoreSnapshot())
  // Index 36 gives `aK10V`. The `V` keeps the text from ending in `0`, which tldraw does not
  // accept at the end of a fractional index. The indices are unique but do not sort in the order
  // of the numbers.
  const record = (id: string, type: 'flow-edge' | 'flow-node', fields: object, index: number) =>
    store.schema.types.shape.create({
      id: `shape:${id}`,
      index: `a${String.fromCharCode(65 + (index % 26))}${index.toString(36)}V`,
      parentId: 'page:page',
      type,
      ...fields,
    } as never)
  const shapes = Array.from({ length: count }, (_, index) => {
    const props = { ...defaultShapeProps('flow-node'), outputText: `Answer **${index}**` }
    return record(
      `card-${index}`,
      'flow-node',
      { props, x: (index % 20) * 400, y: Math.floor(index / 20) * 400 },
      index,
    )
  })
  // The remainder closes the ring: of 200 edges, the last runs from card 199 back to card 0.
  // Numbering goes on from `count`, so no edge shares its index with a card.
  const edges = Array.from({ length: areJoined ? count : 0 }, (_, index) => {
    const ends = { source: `shape:card-${index}`, target: `shape:card-${(index + 1) % count}` }
    return record(
      `edge-${index}`,
      'flow-edge',
      { props: { ...defaultShapeProps('flow-edge'), ...ends } },
      count + index,
    )
  })
  store.put([...shapes, ...edges] as TLRecord[])
  return JSON.stringify(getSnapshot(store))
}

/** How long a canvas of cards takes to be moved across. */
async function pan(count: number, areJoined: boolean): Promise<number> {
  // The canvas of the run before has to be gone, or its cards would satisfy the waits further down
  // before the new ones are drawn.
  root.render(null)
  while (document.querySelector('.tl-shapes')) await nextFrame()
  const tab = { id: 'canvas-1', kind: 'canvas', projectId: 'bench', title: 'Sketch' } as const
  const text = cards(count, areJoined)
  // Reading hands over the text from memory and writing just answers 1, so no disk takes part in
  // the measured time.
  const session = new CanvasSession(tab, { read: async () => ({ text }), write: async () => 1 })
  await session.resource.load()
  root.render(
    <div style={{ height: 900, position: 'relative', width: 1400 }}>
      <CanvasStage active session={session} tab={tab} />
    </div>,
  )
  while (!document.querySelector('[data-flow-node]')) await nextFrame()
  // Without edges this wait would never end, hence the check of `areJoined`.
  while (areJoined && !document.querySelector('[data-flow-edge]')) await nextFrame()
  const { editor } = session
  editor!.zoomToFit({ immediate: true })
  // Half a second at 60 Hz lets the work of mounting and zooming settle before the clock starts.
  for (let frame = 0; frame < 30; frame++) await nextFrame()
  const start = performance.now()
  // The camera goes 60 steps one way and 60 back, so x ends where it began while y has moved by
  // 480. Each step waits for a frame, which makes 120 frames the least it can take; slow drawing
  // shows as time beyond that.
  for (let frame = 0; frame < 120; frame++) {
    const { x, y, z } = editor!.getCamera()
    editor!.setCamera({ x: x + (frame < 60 ? 12 : -12), y: y + 4, z })
    await nextFrame()
  }
  return performance.now() - start
}

/**
 * One card and 17 fields of seven nodes each, counting the bare word, make 120 nodes.
 */
const tree = parseComponentTree({
  type: 'Card',
  children: Array.from({ length: 17 }, (_, index) => ({
    type: 'Field',
    children: [
      { type: 'FieldLabel', text: `Field ${index}` },
      { type: 'Input' },
      { type: 'Checkbox' },
      { type: 'FieldDescription', children: [{ type: 'Badge', text: 'new' }, 'Words'] },
    ],
  })),
})!

/**
 * `map` passes the position as second argument, which becomes the key of each child. `Input` gets
 * no children, because React throws when an `input` element has any.
 */
const byHand = ({ children = [], text, type }: ComponentNode, key = 0): ReactNode =>
  type === 'Text'
    ? createElement('span', { key }, text)
    : createElement(
        COMPONENT_PALETTE.get(type) as ComponentType<{ key: number }>,
        { key },
        ...(type === 'Input' ? [] : [text, ...children.map(byHand)]),
      )

/**
 * `flushSync` makes React finish before the next line, and asking for the bounds forces the
 * layout, so both are in the time. Emptying the root first, outside the clock, makes this a fresh
 * mount and not an update.
 */
function timeToDraw(content: ReactNode): number {
  flushSync(() => root.render(null))
  const start = performance.now()
  flushSync(() => root.render(content))
  document.body.getBoundingClientRect()
  return performance.now() - start
}

Object.assign(globalThis, {
  measureCards: async (count: number): Promise<Times> => ({
    baseline: await pan(count, false),
    ours: await pan(count, true),
  }),
  measureTree: (): Times => {
    const ours = <ComponentTreeRenderer tabId="" tree={tree} workspaceTabs={[]} />
    const baseline = <TooltipProvider>{byHand(tree.root)}</TooltipProvider>
    // The two take turns, so a slow spell of the machine falls on both.
    const times = Array.from({ length: 15 }, () => ({
      baseline: timeToDraw(baseline),
      ours: timeToDraw(ours),
    }))
    // Of 15 sorted times, position 7 is the median; a slow first drawing has no weight in it.
    const middle = (name: keyof Times) => times.map(time => time[name]).sort((a, b) => a - b)[7]!
    return { baseline: middle('baseline'), ours: middle('ours') }
  },
})
