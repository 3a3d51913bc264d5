import { useState } from 'react'
import {
  computed,
  DefaultCanvas,
  type Editor,
  isUninitialized,
  RESET_VALUE,
  type TLCanvasComponentProps,
  type TLShape,
  type TLShapeId,
  useEditor,
  unsafe__withoutCapture as withoutCapture,
} from 'tldraw'

/**
 * The kit's canvas, on which a line drawn by hand doesn't wait for thousands of shapes around it. By itself the kit looks at
 * all of them after each change of one.
 */
export function LargePageCanvas(props: TLCanvasComponentProps) {
  const editor = useEditor()
  // Before the first shape is drawn: each keeps asking whom it asked then.
  useState(() => leaveOthersAlone(editor))
  return <DefaultCanvas {...props} />
}

export function leaveOthersAlone(editor: Editor): void {
  const kit = editor as unknown as KitEditor
  const collect = kit.getUnorderedRenderingShapes.bind(editor)
  const looks = followLooks(editor)
  const zoom = computed('zoom that shapes are drawn for', () => {
    const { size } = withoutCapture(() => editor.getCurrentPageShapeIds())
    return size > editor.options.debouncedZoomThreshold
      ? editor.getDebouncedZoomLevel()
      : editor.getZoomLevel()
  })
  Object.assign(editor, {
    getEfficientZoomLevel: () => zoom.get(),
    getUnorderedRenderingShapes(isOnScreen: boolean) {
      if (!isOnScreen) return collect(false)
      looks.get()
      editor.getCurrentPageId()
      editor.getErasingShapeIds()
      return withoutCapture(() => collect(true))
    },
  })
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

/** What the kit keeps to itself. */
interface KitEditor {
  _spatialIndex: { rbush: { entries: () => Iterable<[TLShapeId, unknown]> } }
  getUnorderedRenderingShapes: (isOnScreen: boolean) => unknown[]
}

/** These lie where their own record says, whatever happens to others. The kit looks at them when that changes. */
const STANDS_ALONE = new Set<TLShape['type']>(['draw', 'frame', 'geo', 'highlight', 'image', 'line', 'video'])

/** Another number whenever the page has to be drawn anew, and not only a shape in its place. */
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
  return before.type !== 'draw' || after.type !== 'draw' || before.props.fill !== after.props.fill
}
