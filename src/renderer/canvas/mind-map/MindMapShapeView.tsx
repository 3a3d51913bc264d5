import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type Editor, HTMLContainer, type TLShape, useSvgExportContext, useValue } from 'tldraw'
import { isPlainRecord } from '../../../shared/canvas/snapshot.ts'
import { useCanvasTask } from '../canvas-task.tsx'
import { getScaledContentStyle } from '../content/index.ts'
import { MindMapNodeToolbar } from './MindMapNodeToolbar.tsx'
import { MindMap } from './mind-map.ts'
import './mind-map.css'

export interface MindMapShapeViewProps {
  editor: Editor
  shape: TLShape<'mind-elixir'>
}

export function MindMapShapeView(props: MindMapShapeViewProps) {
  const isExported = useSvgExportContext() !== null
  const { data } = props.shape.props
  if (!isPlainRecord(data) || !isPlainRecord(data.nodeData)) {
    return (
      <HTMLContainer className="canvas-mind-map">
        <div className="canvas-mind-map__empty" style={getScaledContentStyle(props.shape)}>
          This mind map can't be shown.
        </div>
      </HTMLContainer>
    )
  }
  return isExported ? <MindMapPicture {...props} /> : <LiveMindMap {...props} />
}

function LiveMindMap({ editor, shape }: MindMapShapeViewProps) {
  const { id } = shape
  const { holdEdits } = useCanvasTask()
  const elementRef = useRef<HTMLDivElement>(null)
  const [map, setMap] = useState<MindMap>()
  // With any other tool one draws across the map.
  const isInUse = useValue(
    'map takes the pointer',
    () =>
      editor.getCurrentToolId() === 'select' &&
      !editor.isShapeOrAncestorLocked(id) &&
      !editor.getIsReadonly(),
    [editor, id],
  )
  const isSelected = useValue('is selected', () => editor.getSelectedShapeIds().includes(id), [editor, id])

  useEffect(() => {
    const created = new MindMap({ editor, element: elementRef.current!, shapeId: id })
    setMap(created)
    return () => {
      setMap(undefined)
      created.dispose()
    }
  }, [editor, id])
  useEffect(() => map && holdEdits(() => map.stored.write()), [holdEdits, map])
  useEffect(() => {
    if (!isSelected || !isInUse) map?.clearSelection()
  }, [isInUse, isSelected, map])

  return (
    <>
      <HTMLContainer
        className="canvas-mind-map"
        data-selected={isSelected || undefined}
        inert={!isInUse}
        style={{ pointerEvents: isInUse ? 'all' : 'none' }}
      >
        <div ref={elementRef} className="canvas-mind-map__frame" style={getScaledContentStyle(shape)} />
      </HTMLContainer>
      {map && <MindMapNodeToolbar map={map} />}
    </>
  )
}

/** For a picture of the canvas: the map as it stands there. */
function MindMapPicture({ editor, shape }: MindMapShapeViewProps) {
  const elementRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const shown = editor.getContainer().querySelector(`[data-shape-id="${shape.id}"] .canvas-mind-map__frame`)
    const picture = shown?.cloneNode(true) as Element | undefined
    for (const selected of picture?.querySelectorAll('.selected, #input-box') ?? []) {
      if (selected.id) selected.remove()
      selected.classList.remove('selected')
    }
    elementRef.current?.replaceChildren(...(picture?.childNodes ?? []))
  }, [editor, shape.id])
  return (
    <HTMLContainer className="canvas-mind-map canvas-mind-map--picture">
      <div
        ref={elementRef}
        className="canvas-mind-map__frame"
        // The kit's pictures leave out a size that is the browser's own, and lie in a smaller one.
        style={{ ...getScaledContentStyle(shape), fontSize: 16 }}
      />
    </HTMLContainer>
  )
}
