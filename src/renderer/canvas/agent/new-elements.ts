import { createShapeId, type Editor, type TLShape, type TLShapeId, toRichText } from 'tldraw'
import { GEO_KIND_BY_AGENT_KIND } from '../../../shared/agent-tools/index.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import { isRecord, membersOf, trimmedText } from '../../../shared/unknown-values.ts'
import { newOutline } from '../fills/GeoFillShapeUtil.tsx'
import { insertCanvasShape, insertShape } from '../insert-shape.ts'
import { placeInsertedContent } from '../placement.ts'
import { numberOf } from './canvas-elements.ts'

const USUAL_SIZE = 160

type NewShape = Pick<TLShape, 'props' | 'type'>
type AgentGeoKind = keyof typeof GEO_KIND_BY_AGENT_KIND

export function isAgentGeoKind(kind: string): kind is AgentGeoKind {
  return Object.hasOwn(GEO_KIND_BY_AGENT_KIND, kind)
}

/** Draws what `canvas_create_shape` asks for. */
export function createCanvasElement(editor: Editor, args: PlainRecord): TLShapeId {
  const kind = trimmedText(args.kind)
  const { h: usualHeight, text, w: usualWidth, ...style } = membersOf(args.props)
  const givenWidth = numberOf(args.width, numberOf(usualWidth, Number.NaN))
  const w = numberOf(givenWidth, USUAL_SIZE)
  const isEven = kind === 'circle' || kind === 'square'
  const h = isEven ? w : numberOf(args.height, numberOf(usualHeight, USUAL_SIZE))
  const richText = toRichText(typeof args.text === 'string' ? args.text.trim() : trimmedText(text))

  const shape = drawnShape(editor, kind, { h, w }, { ...style, richText })
  // Without a width a text is as wide as its words.
  if (kind === 'text' && Number.isNaN(givenWidth)) Object.assign(shape.props, { autoSize: true })
  const { position } = args
  if (isRecord(position)) {
    const point = { x: numberOf(position.x, 0), y: numberOf(position.y, 0) }
    const place = { ...point, pageBounds: { ...point, h, w }, parentId: editor.getCurrentPageId() }
    return insertShape(editor, shape, place)
  }
  const id = insertShape(editor, shape, placeInsertedContent(editor, { h, w }))
  if (kind === 'text' || kind === 'note') keepCentred(editor, id, w)
  return id
}

/** The props carry the style as the canvas stores it, and the words. */
function drawnShape(
  editor: Editor,
  kind: string,
  { h, w }: { h: number; w: number },
  props: PlainRecord,
): NewShape {
  const shape = (type: string, own: PlainRecord) =>
    ({ props: { ...props, ...own }, type }) as unknown as NewShape
  if (isAgentGeoKind(kind)) {
    const outline = newOutline(editor, props)
    return shape('geo', { ...outline, ...props, geo: GEO_KIND_BY_AGENT_KIND[kind], h, w })
  }
  if (kind === 'text') return shape(kind, { autoSize: false, w })
  if (kind === 'note') return shape(kind, {})
  if (kind === 'arrow') return shape(kind, { end: { x: w, y: h }, start: { x: 0, y: 0 } })
  throw new Error(`Unsupported canvas element type: ${kind}`)
}

/** Texts and notes have a width of their own, which is known only once they are there. */
function keepCentred(editor: Editor, id: TLShapeId, placedWidth: number): void {
  const shape = editor.getShape(id)
  if (!shape) return
  const { w } = editor.getShapeGeometry(shape).bounds
  editor.updateShape({ ...shape, x: shape.x + (placedWidth - w) / 2 })
}

const DESIGN_SIZE = { h: 720, w: 1280 }

/** A page, card or slide that an agent has designed. */
export function createDomComponentShape(editor: Editor, args: PlainRecord): TLShapeId {
  const html = trimmedText(args.html)
  const h = numberOf(args.height, DESIGN_SIZE.h)
  const w = numberOf(args.width, DESIGN_SIZE.w)
  if (h <= 0 || w <= 0) throw new Error('DOM component width and height must be positive.')
  if (!html) throw new Error('HTML content cannot be empty.')
  const title = trimmedText(args.title) || 'Design Preview'
  return insertCanvasShape(editor, 'dom-component', { css: trimmedText(args.css), h, html, title, w })
}

/** Joins two shapes by an arrow that follows both. The view stays. */
export function connectShapesWithArrow(editor: Editor, sourceId: TLShapeId, targetId: TLShapeId): TLShapeId {
  const source = editor.getShape(sourceId)
  const target = editor.getShape(targetId)
  const isHere = (shape: TLShape | undefined): shape is TLShape =>
    shape !== undefined && editor.getAncestorPageId(shape) === editor.getCurrentPageId()
  if (!isHere(source) || !isHere(target) || source === target)
    throw new Error('Choose two distinct shapes on the active canvas page.')
  const canBind = (toShape: TLShape) =>
    editor.canBindShapes({ binding: 'arrow', fromShape: 'arrow', toShape })
  if (!canBind(source) || !canBind(target)) throw new Error('Both shapes must support arrow connections.')
  const from = editor.getShapePageBounds(source)
  const to = editor.getShapePageBounds(target)
  if (!from || !to) throw new Error('Cannot resolve connector endpoint geometry.')

  const id = createShapeId()
  editor.createShape({
    id,
    parentId: editor.getCurrentPageId(),
    props: {
      arrowheadEnd: 'arrow',
      arrowheadStart: 'none',
      end: { x: to.minX, y: to.midY },
      start: { x: from.maxX, y: from.midY },
    },
    type: 'arrow',
    x: 0,
    y: 0,
  })
  const bind = (terminal: 'end' | 'start', toId: TLShapeId, x: number) => ({
    fromId: id,
    props: { isExact: true, isPrecise: true, normalizedAnchor: { x, y: 0.5 }, terminal },
    toId,
    type: 'arrow' as const,
  })
  editor.createBindings([bind('start', sourceId, 1), bind('end', targetId, 0)])
  editor.select(id)
  return id
}
