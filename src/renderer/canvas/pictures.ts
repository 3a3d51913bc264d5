import { atom, computed, type Editor, type Signal, type TLShape, type TLShapeId } from 'tldraw'
import { isTakenFromPage, surfaceOf } from './content/index.ts'

/** How exports, copies, thumbnails and previews are drawn. */

/** What takes longer to appear than anybody waits for a picture is drawn as if it weren't there. */
const MAX_WAIT_MS = 5000

const lists = new WeakMap<Editor, ReturnType<typeof createList>>()
const createList = () => atom<readonly (readonly TLShapeId[])[]>('shapes in pictures', [])

function listOf(editor: Editor) {
  const list = lists.get(editor) ?? createList()
  lists.set(editor, list)
  return list
}

/** These are to be drawn wherever they lie: a picture of them is being made. */
export function shapesInPictures(editor: Editor): Signal<ReadonlySet<TLShapeId>> {
  const list = listOf(editor)
  return computed('all shapes in pictures', () => new Set(list.get().flat()))
}

/**
 * The kit leaves a frame out of its own picture and draws only what lies in it. Here a frame has colours, so whoever saves
 * or copies one wants to see them. Named twice it counts as a shape like any other.
 */
export function drawWholePictures(editor: Editor): void {
  const draw = editor.getSvgElement.bind(editor)
  editor.getSvgElement = async (shapes, options) => {
    const ids = shapes.map(shape => (typeof shape === 'string' ? shape : shape.id))
    const isFrame = ids.length === 1 && editor.getShape(ids[0]!)?.type === 'frame'
    const leave = await bringIntoView(editor, ids, options?.scale)
    try {
      const picture = await draw(isFrame ? [...ids, ...ids] : ids, options)
      // The outline of documents, tables and maps, which stands around their box, would be cut off.
      for (const box of picture?.svg.querySelectorAll('foreignObject') ?? []) {
        box.style.overflow = 'visible'
        writeOutStyles(box)
      }
      // The kit gives them all the width that there is, and a list in the middle would begin at the left.
      for (const text of picture?.svg.querySelectorAll<HTMLElement>('.tl-rich-text-svg > div > div') ?? [])
        Object.assign(text.style, { maxWidth: '100%', width: 'fit-content' })
      return picture
    } finally {
      leave()
    }
  }
}

/** Some shapes are drawn only when somebody comes near them, and are copied from the page. */
async function bringIntoView(editor: Editor, ids: readonly TLShapeId[], scale = 1): Promise<() => void> {
  const shapes = [...editor.getShapeAndDescendantIds([...ids])]
    .flatMap(id => editor.getShape(id) ?? [])
    .filter(shape => isTakenFromPage(shape, scale) && !editor.isShapeHidden(shape))
  const culled = editor.getCulledShapes()
  const isDrawn = (shape: TLShape) => surfaceOf(editor, shape) !== undefined
  if (shapes.every(shape => !culled.has(shape.id) && isDrawn(shape))) return () => undefined
  const list = listOf(editor)
  const own = shapes.map(({ id }) => id)
  list.update(all => [...all, own])
  for (const end = Date.now() + MAX_WAIT_MS; Date.now() < end && !shapes.every(isDrawn); ) await nextFrame()
  // They are laid out, and then drawn according to that.
  for (const _ of [1, 2]) await nextFrame()
  return () => list.update(all => all.filter(one => one !== own))
}

/** No window that is out of sight has frames. */
const nextFrame = () =>
  new Promise<void>(resolve => {
    requestAnimationFrame(() => resolve())
    setTimeout(resolve, 100)
  })

/** What an element passes on to those in it, and what browsers give to buttons, fields and drawings. */
const LEFT_OUT = [
  'border-color',
  'border-width',
  'color',
  'direction',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'letter-spacing',
  'line-height',
  'overflow',
  'text-align',
  'text-transform',
  'white-space-collapse',
]

/**
 * The kit writes no style that an element has by itself or in common with the one around it. But the one around it may
 * pass on something else, and headings and buttons look otherwise by themselves. As long as the picture is on the page its
 * elements still know how they should look.
 */
function writeOutStyles(box: Element): void {
  const elements = [...box.querySelectorAll<HTMLElement | SVGElement>('*')]
  const looks = elements.map(element => {
    const style = getComputedStyle(element)
    return LEFT_OUT.map(name => [name, style.getPropertyValue(name)] as const)
  })
  for (const [index, { style }] of elements.entries())
    for (const [name, value] of looks[index]!) style.setProperty(name, value)
}
