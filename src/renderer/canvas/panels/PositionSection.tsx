/*
 * Shows where one shape lies and how far it is turned, with buttons to rotate and flip it. The
 * number fields write absolute values through the writer, while the buttons place a mark and call
 * the editor themselves. The row of buttons knows no shape and only reports what was pressed,
 * which lets a selection of several shapes use it too.
 */
import {
  CaretsToAxisDashedHorizontalIcon,
  CaretsToAxisDashedVerticalIcon,
  RotateCwSquareIcon,
} from 'lucide-react'
import { type TLShape, useEditor } from 'tldraw'
import { PanelGrid, PanelIconButton, PanelNumber, PanelSection } from './PropertiesPanel.tsx'
import type { PanelWriter } from './use-panel-writer.ts'

/**
 * Shapes store radians and the field shows degrees: dividing by this shows π/2 as 90, and
 * multiplying a typed 45 stores π/4.
 */
const DEGREE = Math.PI / 180

export interface PositionLabels {
  flipHorizontal: string
  flipVertical: string
  rotate: string
  rotation: string
  transforms: string
  x: string
  y: string
}

/** Where a shape lies and how it is turned. */
export function PositionSection({
  labels,
  shape,
  writer: { change, mark },
}: {
  labels: PositionLabels
  shape: TLShape
  writer: PanelWriter
}) {
  const editor = useEditor()
  // x and y are relative to the shape's parent, so inside a group or frame they are not page
  // coordinates.
  const { id, rotation, x, y } = shape
  return (
    <PanelSection title="Position">
      <PanelGrid>
        <PanelNumber label={labels.x} prefix="X" value={x} onCommit={x => change({ x }, 'position-x')} />
        <PanelNumber label={labels.y} prefix="Y" value={y} onCommit={y => change({ y }, 'position-y')} />
        <PanelNumber
          label={labels.rotation}
          prefix="↻"
          suffix="°"
          value={rotation / DEGREE}
          onCommit={degrees => change({ rotation: degrees * DEGREE }, 'rotation')}
        />
        <TransformButtons
          labels={labels}
          onFlip={direction => {
            // These calls bypass `change`, so the mark has to be placed by hand, and first.
            mark(`flip-${direction}`)
            editor.flipShapes([id], direction)
          }}
          onRotate={() => {
            mark('rotate-90')
            // Adds to the present rotation, whereas the field above replaces it.
            editor.rotateShapesBy([id], Math.PI / 2)
          }}
        />
      </PanelGrid>
    </PanelSection>
  )
}

export function TransformButtons({
  labels,
  onFlip,
  onRotate,
}: {
  /**
   * Picks just the labels the buttons need, so a caller without position fields need not invent
   * the others.
   */
  labels: Pick<PositionLabels, 'flipHorizontal' | 'flipVertical' | 'rotate' | 'transforms'>
  onFlip: (direction: 'horizontal' | 'vertical') => void
  onRotate: () => void
}) {
  // The icons are named after their dashed axis: flipping vertically mirrors across a horizontal
  // one, hence the crossed names.
  return (
    <fieldset aria-label={labels.transforms} className="flex justify-around">
      <PanelIconButton label={labels.rotate} tooltip="Rotate 90°" onClick={onRotate}>
        <RotateCwSquareIcon aria-hidden />
      </PanelIconButton>
      <PanelIconButton
        label={labels.flipVertical}
        tooltip="Flip vertically"
        onClick={() => onFlip('vertical')}
      >
        <CaretsToAxisDashedHorizontalIcon aria-hidden />
      </PanelIconButton>
      <PanelIconButton
        label={labels.flipHorizontal}
        tooltip="Flip horizontally"
        onClick={() => onFlip('horizontal')}
      >
        <CaretsToAxisDashedVerticalIcon aria-hidden />
      </PanelIconButton>
    </fieldset>
  )
}
