import { Box, type Editor, type TLShape, type TLShapeId } from 'tldraw'
import { isCanvasInteractionBusy } from '../interaction.ts'

/** Small pictures of shapes for the list, a few at a time: first those that came into view last, from the top down. */

const CONCURRENCY = 2
const MAX_SIZE = 144

/** The records that a picture shows. The kit replaces a record when it changes, so they tell whether it is still right. */
export type LayerRevision = readonly TLShape[]

interface Job {
  id: TLShapeId
  revision: LayerRevision
  subscribers: Set<(url: string | undefined) => void>
}

interface Thumbnails {
  cache: Map<TLShapeId, { revision: LayerRevision; url: string }>
  isWaiting: boolean
  /** How many of the queue were asked for together, and last. */
  latest: number
  queue: Job[]
  running: Set<Job>
}

const states = new WeakMap<Editor, Thumbnails>()

function stateOf(editor: Editor): Thumbnails {
  const state = states.get(editor) ?? {
    cache: new Map(),
    isWaiting: false,
    latest: 0,
    queue: [],
    running: new Set(),
  }
  states.set(editor, state)
  return state
}

export const isSameRevision = (a: LayerRevision, b: LayerRevision): boolean =>
  a.length === b.length && a.every((record, index) => record === b[index])

/** The shape and everything in it. */
export function layerRevision(editor: Editor, id: TLShapeId): LayerRevision {
  return [...editor.getShapeAndDescendantIds([id])].flatMap(one => editor.getShape(one) ?? [])
}

/** Calls back once, at once when the picture is there. The answered function gives the request up. */
export function requestLayerThumbnail(
  editor: Editor,
  id: TLShapeId,
  revision: LayerRevision,
  show: (url: string | undefined) => void,
): () => void {
  const state = stateOf(editor)
  const { cache, queue, running } = state
  const known = cache.get(id)
  if (known && isSameRevision(known.revision, revision)) {
    show(known.url)
    return () => undefined
  }
  let job = [...queue, ...running].find(one => one.id === id && isSameRevision(one.revision, revision))
  if (!job) {
    job = { id, revision, subscribers: new Set() }
    queue.splice(state.latest, 0, job)
    state.latest += 1
  }
  const { subscribers } = job
  subscribers.add(show)
  pumpSoon(editor)
  return () => subscribers.delete(show)
}

/** Drawing them holds the page up: the list is there first, and nobody's hand waits for them. */
function pumpSoon(editor: Editor): void {
  const state = stateOf(editor)
  if (state.isWaiting) return
  state.isWaiting = true
  requestIdleCallback(() => {
    state.isWaiting = false
    state.latest = 0
    if (editor.isDisposed) return
    if (isCanvasInteractionBusy(editor)) pumpSoon(editor)
    else pump(editor)
  })
}

function pump(editor: Editor): void {
  const { cache, queue, running } = stateOf(editor)
  while (running.size < CONCURRENCY) {
    const job = queue.shift()
    if (!job) return
    if (job.subscribers.size === 0) continue
    running.add(job)
    void draw(editor, job)
      .catch(() => undefined)
      .then(url => {
        running.delete(job)
        if (url !== undefined && job.subscribers.size > 0) cache.set(job.id, { revision: job.revision, url })
        for (const show of job.subscribers) show(url)
        pumpSoon(editor)
      })
  }
}

async function draw(editor: Editor, { revision }: Job): Promise<string> {
  const ids = revision.map(({ id }) => id)
  const bounds = Box.Common(ids.flatMap(id => editor.getShapePageBounds(id) ?? []))
  const { url } = await editor.toImageDataUrl(ids, {
    background: true,
    format: 'webp',
    padding: 8,
    pixelRatio: 1,
    scale: Math.min(1, MAX_SIZE / Math.max(bounds.w, bounds.h, 1)),
  })
  return url
}
