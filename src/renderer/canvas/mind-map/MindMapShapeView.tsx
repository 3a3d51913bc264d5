/*
 * Shows a mind map inside its shape, or a short notice if the data can't be read. The live part
 * builds the map on an element once that is in the page, and keeps it in state, so that the
 * toolbar and the later effects start only when it exists. Whether the shape is in use decides if
 * the map or the canvas gets the pointer.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { type Editor, HTMLContainer, type TLShape, useValue } from 'tldraw'
import { readableMindMap } from '../../../shared/canvas/mind-map-data.ts'
import { useCanvasTask } from '../canvas-task.tsx'
import { getScaledContentStyle } from '../content/index.ts'
import { useShapeInUse } from '../use-shape-in-use.ts'
import { MindMapNodeToolbar } from './MindMapNodeToolbar.tsx'
import { MindMap } from './mind-map.ts'
import './mind-map.css'

export interface MindMapShapeViewProps {
  editor: Editor
  shape: TLShape<'mind-elixir'>
}

export function MindMapShapeView(props: MindMapShapeViewProps) {
  const { data } = props.shape.props
  // Checked again only when the data changes, not at each render, such as when the shape moves.
  const isReadable = useMemo(() => readableMindMap(data) !== undefined, [data])
  if (!isReadable) {
    return (
      <HTMLContainer className="canvas-mind-map">
        <div className="canvas-mind-map__empty" style={getScaledContentStyle(props.shape)}>
          This mind map can't be shown.
        </div>
      </HTMLContainer>
    )
  }
  // A component of its own, so that data which turns unreadable unmounts it, and the map is
  // disposed of.
  return <LiveMindMap {...props} />
}

function LiveMindMap({ editor, shape }: MindMapShapeViewProps) {
  const { id } = shape
  const { holdEdits, noteEdit } = useCanvasTask()
  const elementRef = useRef<HTMLDivElement>(null)
  const [map, setMap] = useState<MindMap>()
  const isInUse = useShapeInUse(editor, id)
  const isSelected = useValue('is selected', () => editor.getSelectedShapeIds().includes(id), [editor, id])

  useEffect(() => {
    // Effects run after the element is mounted, so the ref is set. The shape itself is no
    // dependency: an edit changes its record, and must not build the map anew.
    const created = new MindMap({ editor, element: elementRef.current!, shapeId: id })
    setMap(created)
    return () => {
      // Cleared along with the disposal, so that no toolbar is left on a map that is gone.
      setMap(undefined)
      created.dispose()
    }
  }, [editor, id])
  // Gives the canvas task a way to have the map written; what `holdEdits` returns serves as the
  // cleanup.
  useEffect(() => map && holdEdits(() => map.stored.write()), [holdEdits, map])
  useEffect(() => {
    // Topics stay selected only while the shape is both selected and in use.
    if (!isSelected || !isInUse) map?.clearSelection()
  }, [isInUse, isSelected, map])

  // Out of use, the map lets presses through to the canvas, and `inert` keeps the focus out of it
  // as well.
  return (
    <>
      <HTMLContainer
        className="canvas-mind-map"
        data-selected={isSelected || undefined}
        inert={!isInUse}
        style={{ pointerEvents: isInUse ? 'all' : 'none' }}
      >
        <div
          ref={elementRef}
          className="canvas-mind-map__frame"
          style={getScaledContentStyle(shape)}
          onInput={noteEdit}
        />
      </HTMLContainer>
      {map && <MindMapNodeToolbar map={map} />}
    </>
  )
}
