import { useEditor, useValue } from 'tldraw'

/**
 * What one pulls at what is selected, for the pointer alone: the kit draws it over everything, but a text field of a card
 * below it would have the press.
 */
export function SelectionHandles() {
  const editor = useEditor()
  const path = useValue(
    'selection handles',
    () =>
      editor.overlays
        .getCurrentOverlays()
        // Where one turns a shape, nothing is drawn.
        .filter(({ props, type }) => type === 'shape_handle' || props.overlayType === 'resize_handle')
        .map(handle => editor.overlays.getOverlayGeometry(handle)?.toSimpleSvgPath() ?? '')
        .join(' '),
    [editor],
  )
  return (
    <svg aria-hidden className="canvas-selection-handles">
      <path d={path} />
    </svg>
  )
}
