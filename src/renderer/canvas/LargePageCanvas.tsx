import { isValidElement, memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import {
  atom,
  computed,
  DefaultCanvas,
  type Editor,
  isUninitialized,
  RESET_VALUE,
  type RecordsDiff,
  react,
  ShapeUtil,
  type Signal,
  type TLCanvasComponentProps,
  type TLRenderingShape,
  type TLShape,
  type TLShapeId,
  useEditor,
  unsafe__withoutCapture as withoutCapture,
} from 'tldraw'
import { keepOrder } from './page-order.ts'
import { shapesInPictures } from './pictures.ts'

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
    buildFromScratch: () => void
    rbush: {
      entries: () => Iterable<[TLShapeId, unknown]>
      getElement: (id: TLShapeId) => Record<'maxX' | 'maxY' | 'minX' | 'minY', number> | undefined
    }
  }
  _getShapesInReadingOrder: (shapes: TLShape[]) => TLShape[]
  getUnorderedRenderingShapes: (isOnScreen: boolean) => TLRenderingShape[]
}

export function leaveOthersAlone(editor: Editor): void {
  const kit = editor as unknown as KitEditor
  keepOrder(editor)
  followShapeInHand(editor, 'getEditingShapeId')
  followShapeInHand(editor, 'getOnlySelectedShapeId')
  const looks = followLooks(editor)
  const shapes = followShapes(editor, looks)
  const zoom = followZoom(editor)
  Object.assign(editor, { getEfficientZoomLevel: () => zoom.get(), getRenderingShapes: () => shapes.get() })

  const spatialIndex = kit._spatialIndex
  const { rbush } = spatialIndex
  const followers = computed('shapes that follow others', () => {
    looks.get()
    const page = editor.getCurrentPageId()
    return withoutCapture(() => editor.getCurrentPageShapesSorted())
      .filter(({ parentId, type }) => parentId !== page || !STANDS_ALONE.has(type))
      .map(({ id }) => id)
  })
  rbush.entries = () =>
    followers.get().flatMap(id => {
      const element = rbush.getElement(id)
      return element ? [[id, element]] : []
    })

  // Asked for all of them once, it would ask each again with every move of the pointer.
  const indexPage = spatialIndex.buildFromScratch.bind(spatialIndex)
  const history = editor.store.query.filterHistory('shape')
  spatialIndex.buildFromScratch = () => {
    history.get()
    editor.getCurrentPageId()
    for (const id of followers.get()) editor.getShapePageBounds(id)
    withoutCapture(indexPage)
  }

  const isEachCulled = Object.values(editor.shapeUtils).every(
    util => util?.canCull === ShapeUtil.prototype.canCull,
  )
  if (isEachCulled) {
    const unseen = followUnseen(editor)
    editor.getNotVisibleShapes = () => unseen.get()
  }

  // The kit asks each shape where it lies whenever one is selected, to tell its place among them.
  const getShapePageBounds = ({ id }: TLShape) => {
    const element = rbush.getElement(id)
    if (!element) return editor.getShapePageBounds(id)
    const { maxX, maxY, minX, minY } = element
    return { center: { x: (minX + maxX) / 2, y: (minY + maxY) / 2 } }
  }
  const asIndexed = Object.create(editor, { getShapePageBounds: { value: getShapePageBounds } }) as KitEditor
  editor.getCurrentPageShapesInReadingOrder = () => {
    editor.getShapeIdsInsideBounds(editor.getViewportPageBounds())
    const page = editor.getCurrentPageId()
    return asIndexed._getShapesInReadingOrder(
      editor.getCurrentPageShapesSorted().filter(({ parentId }) => parentId === page),
    )
  }
}

/** As the kit finds them, but without reading each from the store whenever one has changed. */
function followUnseen(editor: Editor) {
  const pictured = shapesInPictures(editor)
  let ids: ReadonlySet<TLShapeId> | undefined
  let seen: ReadonlySet<TLShapeId> = new Set()
  return computed<Set<TLShapeId>>('shapes out of view', last => {
    const known = { ids, seen }
    ids = editor.getCurrentPageShapeIds()
    seen = editor.getShapeIdsInsideBounds(editor.getViewportPageBounds())
    if (pictured.get().size > 0) seen = new Set([...seen, ...pictured.get()])
    if (!isUninitialized(last) && ids === known.ids && isSameSet(seen, known.seen)) return last
    return new Set([...ids].filter(id => !seen.has(id)))
  })
}

const isSameSet = (a: ReadonlySet<TLShapeId>, b: ReadonlySet<TLShapeId>) =>
  a.size === b.size && [...a].every(id => b.has(id))

/**
 * Each shape asks whether it is the one that is edited or selected alone, and only two of them get another answer. By
 * itself the kit has all of them ask again whenever the pointer is over another shape or the view comes to rest.
 */
function followShapeInHand(editor: Editor, name: 'getEditingShapeId' | 'getOnlySelectedShapeId'): void {
  const current = editor[name].bind(editor)
  const known = atom(name, current())
  // At once, as the rest of a step may depend on it, and after what comes without a word, such as an undo.
  const follow = () => void known.set(withoutCapture(current))
  editor.disposables.add(editor.sideEffects.registerAfterChangeHandler('instance_page_state', follow))
  editor.disposables.add(react(name, () => void known.set(current())))
  editor[name] = () => {
    known.get()
    return withoutCapture(current)
  }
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
  const parts = new Parts()
  let erased: readonly TLShapeId[] | undefined
  let top: TLRenderingShape | undefined
  return computed<TLRenderingShape[]>('shapes in parts', (last, epoch) => {
    looks.get()
    editor.getCurrentPageId()
    const erasing = editor.getErasingShapeIds()
    const isKnown = !isUninitialized(last) && erasing === erased
    erased = erasing
    // `looks` tells when this has to be done again: by itself the history would with each move of the pen.
    withoutCapture(() => {
      const changes = isKnown ? history.getDiffSince(epoch) : RESET_VALUE
      const added = isNothingElse(changes) ? drawnOnTop(editor, top, changes) : undefined
      const shapes = added ?? kit.getUnorderedRenderingShapes(true)
      if (added) parts.add(added)
      else parts.divide(shapes)
      top = shapes.at(-1) ?? (added && top)
    })
    return drawnInParts(parts.all)
  })
}

/** A line that is begun lies on top, like most of what is new. Answers nothing when the order has to be looked up. */
function drawnOnTop(
  editor: Editor,
  last: TLRenderingShape | undefined,
  changes: readonly RecordsDiff<TLShape>[],
): readonly TLRenderingShape[] | undefined {
  const drawn: TLRenderingShape[] = []
  const page = editor.getCurrentPageId()
  const added = changes.flatMap(change => Object.values(change.added))
  for (const shape of added.sort((a, b) => (a.index < b.index ? -1 : 1))) {
    const top = drawn.at(-1) ?? last
    if (top?.shape.parentId !== page || shape.parentId !== page || shape.index <= top.shape.index)
      return undefined
    if (editor.isShapeHidden(shape)) return undefined
    const { id, opacity } = shape
    const [index, backgroundIndex] = [top.index + 1, top.backgroundIndex + 1]
    drawn.push({ backgroundIndex, id, index, opacity, shape, util: editor.getShapeUtil(shape) })
  }
  return drawn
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
class Parts {
  all: readonly TLRenderingShape[][] = []

  divide(shapes: readonly TLRenderingShape[]): void {
    const fresh = new Map(shapes.map(shape => [shape.id, shape]))
    this.all = this.all.map(part => {
      const next = part.flatMap(known => {
        const shape = fresh.get(known.id)
        fresh.delete(known.id)
        if (!shape) return []
        return isDrawnAlike(known, shape) ? known : shape
      })
      return next.length === part.length && next.every((shape, index) => shape === part[index]) ? part : next
    })
    this.add([...fresh.values()])
  }

  add(shapes: readonly TLRenderingShape[]): void {
    const all = [...this.all]
    for (const shape of shapes) {
      const last = all.at(-1)
      if (last && last.length < PART_SIZE) all[all.length - 1] = [...last, shape]
      else all.push([shape])
    }
    this.all = all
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

/**
 * With an element of its own that is gone as long as none of its shapes is in view: whatever the whole canvas passes on,
 * such as another cursor, the browser would bring to each of thousands.
 */
const Part = memo(
  ({ make, shapes }: PartProps) => {
    const editor = useEditor()
    const element = useRef<HTMLDivElement>(null)
    useLayoutEffect(
      () =>
        react('part of the page in view', () => {
          const unseen = editor.getCulledShapes()
          element.current!.style.display = shapes.every(({ id }) => unseen.has(id)) ? 'none' : 'contents'
        }),
      [editor, shapes],
    )
    return <div ref={element}>{shapes.map(make)}</div>
  },
  (before, after) => before.shapes === after.shapes,
)
