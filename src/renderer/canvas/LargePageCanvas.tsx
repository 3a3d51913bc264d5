import { isValidElement, memo, type ReactNode, useState } from 'react'
import {
  atom,
  computed,
  DefaultCanvas,
  type Editor,
  isUninitialized,
  RESET_VALUE,
  type RecordsDiff,
  react,
  type Signal,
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
  /** Where each shape lies. After a change the kit looks through all entries for what has moved along. */
  _spatialIndex: {
    rbush: {
      entries: () => Iterable<[TLShapeId, unknown]>
      getElement: (id: TLShapeId) => unknown
    }
  }
  getUnorderedRenderingShapes: (isOnScreen: boolean) => TLRenderingShape[]
}

export function leaveOthersAlone(editor: Editor): void {
  const kit = editor as unknown as KitEditor
  const looks = followLooks(editor)
  const shapes = followShapes(editor, looks)
  const zoom = followZoom(editor)
  Object.assign(editor, { getEfficientZoomLevel: () => zoom.get(), getRenderingShapes: () => shapes.get() })

  const { rbush } = kit._spatialIndex
  const followers = computed('shapes that follow others', () => {
    looks.get()
    const page = editor.getCurrentPageId()
    return [...editor.getCurrentPageShapeIds()].filter(id => {
      const shape = editor.store.unsafeGetWithoutCapture(id)
      return shape?.parentId !== page || !STANDS_ALONE.has(shape.type)
    })
  })
  rbush.entries = () =>
    followers.get().flatMap(id => {
      const element = rbush.getElement(id)
      return element ? [[id, element]] : []
    })
}

/** These lie where their own record says, whatever happens to others, and the kit hears of that. */
const STANDS_ALONE = new Set<TLShape['type']>(['draw', 'frame', 'geo', 'highlight', 'image', 'line', 'video'])

type Changes = RecordsDiff<TLShape>[] | typeof RESET_VALUE

/** Another number whenever the page has to be drawn anew, and not only a shape moved or a line drawn on. */
function followLooks(editor: Editor) {
  const history = editor.store.query.filterHistory('shape')
  return computed<number>('looks of the page', (last, epoch) => {
    if (isUninitialized(last)) return history.get()
    const changes = history.getDiffSince(epoch)
    const isNew = !isNothingElse(changes) || changes.some(({ added }) => Object.keys(added).length > 0)
    return isNew ? history.get() : last
  })
}

/** Shapes may have come, but those that were there look as they did. */
function isNothingElse(changes: Changes): changes is RecordsDiff<TLShape>[] {
  return (
    changes !== RESET_VALUE &&
    changes.every(
      ({ removed, updated }) =>
        Object.keys(removed).length === 0 &&
        !Object.values(updated).some(([before, after]) => looksDifferent(before, after)),
    )
  )
}

function looksDifferent(before: TLShape, after: TLShape): boolean {
  if (before.index !== after.index || before.parentId !== after.parentId) return true
  if (before.meta !== after.meta || before.opacity !== after.opacity) return true
  if (before.props === after.props) return false
  // `HandDrawnShapeUtil` follows the rest by itself.
  return before.type !== 'draw' || after.type !== 'draw' || before.props.fill !== after.props.fill
}

/** What the kit draws, each shape with its place in the order of the page. */
function followShapes(editor: Editor, looks: Signal<number>) {
  const kit = editor as unknown as KitEditor
  const history = editor.store.query.filterHistory('shape')
  const divide = createParts()
  let erased: readonly TLShapeId[] | undefined
  let order: readonly TLRenderingShape[] = []
  return computed<TLRenderingShape[]>('shapes in parts', (last, epoch) => {
    looks.get()
    editor.getCurrentPageId()
    const erasing = editor.getErasingShapeIds()
    const isKnown = !isUninitialized(last) && erasing === erased
    erased = erasing
    // `looks` tells when this has to be done again: by itself the history would with each move of the pen.
    order = withoutCapture(() => {
      const changes = isKnown ? history.getDiffSince(epoch) : RESET_VALUE
      return (
        (isNothingElse(changes) && withAdded(editor, order, changes)) || kit.getUnorderedRenderingShapes(true)
      )
    })
    return drawnInParts(divide(order))
  })
}

/** A line that is begun lies on top, like most of what is new. Answers nothing when the order has to be looked up. */
function withAdded(
  editor: Editor,
  order: readonly TLRenderingShape[],
  changes: readonly RecordsDiff<TLShape>[],
): readonly TLRenderingShape[] | undefined {
  const next = [...order]
  const added = changes.flatMap(change => Object.values(change.added))
  for (const shape of added.sort((a, b) => (a.index < b.index ? -1 : 1))) {
    const top = next.at(-1)
    const page = editor.getCurrentPageId()
    if (top?.shape.parentId !== page || shape.parentId !== page || shape.index <= top.shape.index)
      return undefined
    if (editor.isShapeHidden(shape)) return undefined
    const { id, opacity } = shape
    const [index, backgroundIndex] = [top.index + 1, top.backgroundIndex + 1]
    next.push({ backgroundIndex, id, index, opacity, shape, util: editor.getShapeUtil(shape) })
  }
  return next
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
