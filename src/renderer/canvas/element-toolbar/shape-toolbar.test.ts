/*
 * Runs a real tldraw editor with the app's own shape utils and checks that what the writers store
 * is what the toolbar state then shows. A fresh editor is made before each test and disposed of
 * after it. Most tests draw one shape under a fixed id, call a writer with that id, and read the
 * result from the shape's props, its meta or the toolbar state.
 */
import {
  createShapeId,
  createTLStore,
  DefaultDashStyle,
  defaultAddFontsFromNode,
  defaultBindingUtils,
  defaultShapeTools,
  defaultShapeUtils,
  defaultTools,
  Editor,
  type TLGeoShape,
  type TLShapePartial,
  tipTapDefaultExtensions,
  toRichText,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { canvasThemes } from '../canvas-fonts.ts'
import { withFillImages } from '../fills/copied-fills.ts'
import { FrameStyledShapeUtil } from '../fills/FrameStyledShapeUtil.tsx'
import { copyShapesAsTheyAre, GeoFillShapeUtil } from '../fills/GeoFillShapeUtil.tsx'
import { ImageEffectsShapeUtil } from '../fills/ImageEffectsShapeUtil.tsx'
import { NoteTextStyleShapeUtil } from '../fills/NoteTextStyleShapeUtil.tsx'
import { StyledTextShapeUtil } from '../fills/StyledTextShapeUtil.tsx'
import { beginStyleDrag, endStyleDrag } from '../style/style-step.ts'
import {
  applyFill,
  applyLinePath,
  applyNoteColor,
  applyShapeColor,
  applyShapeTextProperty,
  applyStrokeWidth,
  resizeShapeTo,
  toggleShapeLock,
} from './shape-writers.ts'
import { shapeStyleToolbarState } from './toolbar-state.ts'

/**
 * These take the place of the kit's utils for the same types.
 */
const STYLED = [
  FrameStyledShapeUtil,
  GeoFillShapeUtil,
  ImageEffectsShapeUtil,
  NoteTextStyleShapeUtil,
  StyledTextShapeUtil,
]
/**
 * The kit's util has to go where a styled one has the same `type`, so that one util serves each
 * type.
 */
const shapeUtils = [
  ...defaultShapeUtils.filter(util => !STYLED.some(({ type }) => type === util.type)),
  ...STYLED,
]

let editor: Editor
/**
 * One id serves all tests, since no shape outlives its editor.
 */
const id = createShapeId('one')
/**
 * A function, not a value: the state is computed anew at every call and so shows what the last
 * writer did.
 */
const shown = () => shapeStyleToolbarState(editor)
const props = () => editor.getShape(id)!.props as Record<string, unknown>

/**
 * Selects the shape, because the toolbar state and the kit's style calls go by the selection. The
 * history is cleared last, so that undo reaches what the test does and not the drawing itself.
 */
function draw(shape: Omit<TLShapePartial, 'id'>): void {
  editor.createShape({ id, ...shape } as TLShapePartial)
  editor.select(id)
  editor.clearHistory()
}

beforeEach(() => {
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  editor = new Editor({
    ...options,
    // The editor mounts into the page's body, so these tests need a DOM.
    getContainer: () => document.body,
    initialState: 'select',
    options: {
      text: {
        addFontsFromNode: defaultAddFontsFromNode,
        tipTapConfig: { extensions: tipTapDefaultExtensions },
      },
    },
    store: createTLStore(options),
    themes: canvasThemes([]),
    tools: [...defaultTools, ...defaultShapeTools],
  })
})
afterEach(() => editor.dispose())

test('stands over one shape that can be styled, and over nothing else', () => {
  draw({ props: { h: 60, w: 100 }, type: 'geo' })
  // The drawing named no outline, so 'transparent' is what a new shape is given.
  expect(shown()).toMatchObject({ height: 60, strokeColor: 'transparent', width: 100 })
  const other = createShapeId()
  editor.createShape({ id: other, type: 'geo' })
  editor.select(id, other)
  expect(shown()).toBeNull()
  // Grouping selects the group, which is refused by its type. Before that it was the number of
  // shapes that counted.
  editor.groupShapes([id, other])
  expect(shown()).toBeNull()
  editor.select(id)
  editor.setCurrentTool('hand')
  expect(shown()).toBeNull()
})

test('a copy of a shape that was drawn elsewhere keeps the outline it is shown with', () => {
  copyShapesAsTheyAre(editor)
  draw({ type: 'geo' })
  const shape = editor.getShape(id) as TLGeoShape
  // Takes the outline props off, to get a shape like one made without them.
  const { strokeColor: _color, strokeWidth: _width, ...kitProps } = shape.props
  // Puts the record straight into the store, because creating the shape would fill the outline
  // props in again.
  editor.store.put([{ ...shape, props: kitProps }])
  editor.duplicateShapes([id])
  editor.putContentOntoCurrentPage(editor.getContentFromCurrentPage([id])!)
  // The original, its duplicate and the pasted copy: none of the three has gained an outline.
  expect(editor.getCurrentPageShapes().map(({ props }) => props)).toEqual([kitProps, kitProps, kitProps])
  // A shape that is newly created does get its outline props, so the exception holds for copies
  // alone.
  editor.createShape({ type: 'geo' })
  expect(editor.getCurrentPageShapesSorted().at(-1)!.props).toMatchObject({ strokeWidth: 0 })
})

test('whatever a drag changes on its way is one step', () => {
  draw({ type: 'geo' })
  beginStyleDrag(editor)
  for (const color of ['#111111', '#222222', '#333333']) applyShapeColor(editor, id, 'fill', color)
  endStyleDrag(editor)
  // Comes after the drag has ended, so it is a step of its own.
  applyShapeColor(editor, id, 'stroke', 'red')
  // An outline that nobody could see gets a width, too.
  expect(props()).toMatchObject({ strokeColor: 'red', strokeWidth: 2 })
  // Takes back the colour and the width together, as one step wrote both.
  editor.undo()
  expect(props()).toMatchObject({ fillColor: '#333333', strokeColor: 'transparent', strokeWidth: 0 })
  editor.undo()
  // The second undo goes past all three dragged colours at once, back to no fill colour rather
  // than to '#222222'.
  expect(props().fillColor).toBeUndefined()
  editor.redo()
  expect(props().fillColor).toBe('#333333')
})

test('what only has the palette’s colours and sizes takes the nearest', () => {
  draw({ props: { dash: 'solid' }, type: 'draw' })
  // A drawn line stores style names, not free values: '#f00000' becomes 'red' and a width of 7
  // becomes 'l'.
  applyShapeColor(editor, id, 'stroke', '#f00000')
  applyStrokeWidth(editor, id, 7)
  expect(props()).toMatchObject({ color: 'red', size: 'l' })
  // Taking the fill away leaves the colour alone, since the line itself still needs it.
  applyShapeColor(editor, id, 'fill', 'transparent')
  expect(props()).toMatchObject({ color: 'red', fill: 'none' })
})

test('a note keeps colours of the palette in its props, and all others in its meta', () => {
  draw({ type: 'note' })
  applyNoteColor(editor, id, 'color', '#2563EB')
  expect(shown()).toMatchObject({ fillColor: '#2563EB', textColor: 'black' })
  // The free colour went to the meta, so the prop still has the value the note was drawn with.
  expect(props().color).toBe('black')
  applyNoteColor(editor, id, 'color', 'blue')
  expect(editor.getShape(id)).toMatchObject({ meta: {}, props: { color: 'blue' } })
  // `toMatchObject` accepts any meta where an empty object is expected, so the missing key is
  // checked by itself.
  expect(editor.getShape(id)!.meta).not.toHaveProperty('corvana:note-background-color')
  // What the kit calls a black note is yellow.
  applyNoteColor(editor, id, 'color', 'black')
  expect(editor.getShape(id)!.meta).toMatchObject({ 'corvana:note-background-color': 'black' })
  // Nobody has coloured its words yet. Who wants them black has them black.
  expect(shown()?.textColor).toBe('white')
  applyNoteColor(editor, id, 'labelColor', 'black')
  expect(shown()?.textColor).toBe('black')
  // Two writes in a row: the size has to survive the weight that comes after it.
  applyShapeTextProperty(editor, id, { fontSize: 40 }, 'font-size')
  applyShapeTextProperty(editor, id, { fontWeight: '700' }, 'font-weight')
  expect(shown()?.text).toMatchObject({ fontSize: 40, fontWeight: '700', textAlign: 'middle' })
})

test('a scaled text is as large as it looks', () => {
  draw({ props: { fontSize: 20, richText: toRichText('Hi'), scale: 2 } as object, type: 'text' })
  // The prop says 20 and the scale is 2, so 40 is shown. Writing 30 below stores 30 / 2 = 15.
  expect(shown()?.text.fontSize).toBe(40)
  applyShapeTextProperty(editor, id, { fontSize: 30 }, 'font-size')
  expect(props().fontSize).toBe(15)
})

// A straight arrow gets a bend of 20 to become a curve, one that is bent already keeps its bend
// with its sign, and a straight line sets the bend to 0.
test.each([
  ['curve', 0, { bend: 20, kind: 'arc' }],
  ['curve', -35, { bend: -35, kind: 'arc' }],
  ['elbow', 5, { kind: 'elbow' }],
  ['straight', 5, { bend: 0, kind: 'arc' }],
] as const)('an arrow runs in a %s line from a bend of %s', (path, bend, expected) => {
  draw({ props: { bend }, type: 'arrow' })
  applyLinePath(editor, id, path)
  expect(props()).toMatchObject(expected)
})

test('a typed size keeps the corner at the top left, and a locked shape its selection', () => {
  draw({ props: { h: 50, w: 100 }, type: 'geo', x: 30, y: 40 })
  resizeShapeTo(editor, id, 'w', 250)
  expect(editor.getShape(id)).toMatchObject({ props: { h: 50, w: 250 }, x: 30, y: 40 })
  // A width of 0 is refused, not clamped, so the last good width stays.
  resizeShapeTo(editor, id, 'w', 0)
  expect(props().w).toBe(250)
  toggleShapeLock(editor, id, 'lock')
  expect(editor.getOnlySelectedShape()).toMatchObject({ id, isLocked: true })
  // Resizing does nothing to a locked shape, though the unlocking further down still gets through.
  resizeShapeTo(editor, id, 'w', 10)
  expect(props().w).toBe(250)
  toggleShapeLock(editor, id, 'unlock')
  expect(editor.getShape(id)!.isLocked).toBe(false)
})

test('a frame is white until it is filled, and its picture comes along when it is copied', async () => {
  draw({ type: 'frame' })
  expect(shown()?.fillColor).toBe('white')
  const asset = {
    id: 'asset:picture',
    meta: {},
    props: { h: 1, isAnimated: false, mimeType: 'image/png', name: 'a', src: 'data:,', w: 1 },
    type: 'image',
    typeName: 'asset',
  }
  editor.createAssets([asset as Parameters<Editor['createAssets']>[0][0]])
  applyFill(editor, id, { assetId: asset.id, fill: 'solid', fillType: 'image' }, 'fill-image')
  const content = editor.getContentFromCurrentPage([id])!
  // The kit does not list the picture by itself, because it belongs to the frame's fill and not to
  // an image shape. `withFillImages` adds it.
  expect(content.assets).toEqual([])
  const copied = await withFillImages({ content, editor })
  expect(copied?.assets.map(({ id }) => id)).toEqual([asset.id])
})

test('a corner is dragged up to half of the shorter side, from 50 % zoom on', () => {
  draw({ props: { h: 60, w: 100 }, type: 'geo' })
  const util = editor.getShapeUtil('geo')
  const handles = () => editor.getShapeHandles(id) ?? []
  // Calls the util's drag handler directly with a handle at the given point and returns the radius
  // it proposes, without changing the shape.
  const radius = (x: number, y: number) => {
    const shape = editor.getShape<TLGeoShape>(id)!
    const handle = { ...handles()[0]!, x, y }
    const drag = { handle, initial: shape, isCreatingShape: false, isPrecise: false }
    const change = util.onHandleDrag?.(shape, drag) as TLShapePartial<TLGeoShape>
    return change.props?.cornerRadius
  }
  // The sides are 100 and 60, so the radius stops at 60 / 2 = 30, however far the handle is
  // dragged. At the corner itself it is 0.
  expect([radius(26, 22), radius(90, 90), radius(0, 0)]).toEqual([6, 30, 0])
  editor.setCamera({ x: 0, y: 0, z: 0.4 })
  expect(handles()).toEqual([])
  editor.setCamera({ x: 0, y: 0, z: 1 })
  // At full zoom again, so it is the ellipse that has no corner to drag.
  editor.updateShape({ id, props: { geo: 'ellipse' }, type: 'geo' })
  expect(handles()).toEqual([])
})

test('an old hand-drawn line can be made solid without a step to undo', () => {
  draw({ props: { dash: 'draw' }, type: 'draw' })
  // With its history ignored, the change is made but leaves nothing to undo.
  editor.run(() => editor.setStyleForSelectedShapes(DefaultDashStyle, 'solid'), { history: 'ignore' })
  expect([props().dash, editor.getCanUndo()]).toEqual(['solid', false])
})

test('the note tool puts a note where it is pressed', () => {
  editor.setCurrentTool('note')
  const at = { x: 200, y: 200, z: 0.5 }
  const press = { accelKey: false, altKey: false, button: 0, ctrlKey: false, isPen: false, metaKey: false }
  const pointer = {
    ...press,
    point: at,
    pointerId: 1,
    shiftKey: false,
    target: 'canvas',
    type: 'pointer',
  } as const
  // Down and up at the same point, with no move between, make a plain click.
  editor.dispatch({ ...pointer, name: 'pointer_down' })
  editor.dispatch({ ...pointer, name: 'pointer_up' })
  expect(editor.getCurrentPageShapes().map(({ type }) => type)).toEqual(['note'])
})
