import { isValidElement, memo, type ReactNode, useState } from 'react'
import {
  atom,
  computed,
  DefaultCanvas,
  type Editor,
  isUninitialized,
  RESET_VALUE,
  react,
  type TLCanvasComponentProps,
  type TLRenderingShape,
  type TLShape,
  type TLShapeId,
  useEditor,
  unsafe__withoutCapture as withoutCapture,
} from 'tldraw'

/**
 * The kit's canvas, on which neither a line drawn by hand nor a new shape waits for thousands of others. By itself the kit
 * looks at each shape of the page after every change of one.
 */
export function LargePageCanvas(props: TLCanvasComponentProps) {
  const editor = useEditor()
  // Before the first shape is drawn: each keeps asking whom it asked then.
  useState(() => leaveOthersAlone(editor))
  return <DefaultCanvas {...props} />
}

/** What the kit keeps to itself. */
interface KitEditor {
  _spatialIndex: { rbush: { entries: () => Iterable<[TLShapeId, unknown]> } }
  getUnorderedRenderingShapes: (isOnScreen: boolean) => TLRenderingShape[]
}

export function leaveOthersAlone(editor: Editor): void {
  const kit = editor as unknown as KitEditor
  const looks = followLooks(editor)
  const divide = createParts()
  const shapes = computed('shapes in parts', () => {
    looks.get()
    editor.getCurrentPageId()
    editor.getErasingShapeIds()
    return drawnInParts(divide(withoutCapture(() => kit.getUnorderedRenderingShapes(true))))
  })
  const zoom = followZoom(editor)
  Object.assign(editor, { getEfficientZoomLevel: () => zoom.get(), getRenderingShapes: () => shapes.get() })

  const { rbush } = kit._spatialIndex
  const all = rbush.entries.bind(rbush)
  rbush.entries = function* () {
    const page = editor.getCurrentPageId()
    for (const entry of all()) {
      const shape = editor.store.unsafeGetWithoutCapture(entry[0])
      if (shape?.parentId !== page || !STANDS_ALONE.has(shape.type)) yield entry
    }
  }
}

/** These lie where their own record says, whatever happens to others, and the kit hears of that. */
const STANDS_ALONE = new Set<TLShape['type']>(['draw', 'frame', 'geo', 'highlight', 'image', 'line', 'video'])

/** Another number whenever the page has to be drawn anew, and not only a shape moved or a line drawn on. */
function followLooks(editor: Editor) {
  const history = editor.store.query.filterHistory('shape')
  return computed<number>('looks of the page', (last, epoch) => {
    if (isUninitialized(last)) return history.get()
    const changes = history.getDiffSince(epoch)
    const isNew =
      changes === RESET_VALUE ||
      changes.some(
        ({ added, removed, updated }) =>
          Object.keys(added).length > 0 ||
          Object.keys(removed).length > 0 ||
          Object.values(updated).some(([before, after]) => looksDifferent(before, after)),
      )
    return isNew ? history.get() : last
  })
}

function looksDifferent(before: TLShape, after: TLShape): boolean {
  if (before.index !== after.index || before.parentId !== after.parentId) return true
  if (before.meta !== after.meta || before.opacity !== after.opacity) return true
  if (before.props === after.props) return false
  // `HandDrawnShapeUtil` follows the rest by itself.
  return before.type !== 'draw' || after.type !== 'draw' || before.props.fill !== after.props.fill
}

/** Most shapes ask for it. They hear only of what changes it, and not of each step of the camera or shape that comes. */
function followZoom(editor: Editor) {
  const current = () => {
    const { size } = withoutCapture(() => editor.getCurrentPageShapeIds())
    return size > editor.options.debouncedZoomThreshold
      ? editor.getDebouncedZoomLevel()
      : editor.getZoomLevel()
  }
  const zoom = atom('zoom that shapes are drawn for', current())
  editor.disposables.add(react('follow the zoom', () => void zoom.set(current())))
  return zoom
}

const PART_SIZE = 64

/** Divides what is drawn. A shape stays in its part and in its place there, as moving its element would load it anew. */
function createParts() {
  let parts: TLRenderingShape[][] = []
  return (shapes: readonly TLRenderingShape[]) => {
    const fresh = new Map(shapes.map(shape => [shape.id, shape]))
    parts = parts.map(part => {
      const next = part.flatMap(known => {
        const shape = fresh.get(known.id)
        fresh.delete(known.id)
        if (!shape) return []
        return isDrawnAlike(known, shape) ? known : shape
      })
      return next.length === part.length && next.every((shape, index) => shape === part[index]) ? part : next
    })
    for (const shape of fresh.values()) {
      const last = parts.at(-1)
      if (last && last.length < PART_SIZE) parts[parts.length - 1] = [...last, shape]
      else parts.push([shape])
    }
    return parts
  }
}

function isDrawnAlike(a: TLRenderingShape, b: TLRenderingShape): boolean {
  const isSame = a.shape.props === b.shape.props && a.shape.meta === b.shape.meta && a.opacity === b.opacity
  return isSame && a.index === b.index && a.backgroundIndex === b.backgroundIndex
}

/** The kit makes an element of each shape. In parts React passes over those in which nothing is new. */
function drawnInParts(parts: readonly TLRenderingShape[][]): TLRenderingShape[] {
  const shapes = parts.flat()
  const map = (make: (shape: TLRenderingShape, index: number) => unknown) => {
    if (!shapes[0] || !isValidElement(make(shapes[0], 0))) return Array.from(shapes, make)
    // biome-ignore lint/suspicious/noArrayIndexKey: a part keeps its place
    return parts.map((part, index) => <Part key={index} make={make as PartProps['make']} shapes={part} />)
  }
  return Object.assign(shapes, { map })
}

interface PartProps {
  make: (shape: TLRenderingShape, index: number) => ReactNode
  shapes: readonly TLRenderingShape[]
}

const Part = memo(
  ({ make, shapes }: PartProps) => shapes.map(make),
  (before, after) => before.shapes === after.shapes,
)
