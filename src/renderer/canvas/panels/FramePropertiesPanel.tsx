/*
 * Renders the settings of a single selected frame, or a hint for any other selection. A frame
 * keeps its size in its props but its corner radius and stroke in its meta, under the FRAME_ keys,
 * so the sections write to one or the other through a shared PanelWriter. Fill goes through
 * applyFill and uploadFill with the frame's id instead. Each edit returns as a changed frame from
 * the selection signal, from which the fields are filled again.
 */
import { ScanIcon } from 'lucide-react'
import { fitFrameToContent, type TLFrameShape, useEditor, useValue } from 'tldraw'
import {
  FRAME_CORNER_RADIUS_KEY,
  FRAME_STROKE_ALIGN_KEY,
  FRAME_STROKE_COLOR_KEY,
  FRAME_STROKE_DASH_KEY,
  FRAME_STROKE_JOIN_KEY,
  FRAME_STROKE_WIDTH_KEY,
  frameFillColor,
  frameFillSpec,
  frameImageAdjustments,
  frameStrokeAlign,
  frameStrokeDash,
  frameStrokeJoin,
  frameStrokeWidth,
  largestCornerRadius,
  readNumber,
  readText,
} from '../../../shared/canvas/shape-style.ts'
import { Button } from '../../controls/button.tsx'
import { FrameRatioSelect } from '../element-toolbar/FrameToolbarControls.tsx'
import { applyFill, uploadFill } from '../element-toolbar/shape-writers.ts'
import { frameDisplayValues } from '../fills/FrameStyledShapeUtil.tsx'
import { heightFromAspectRatio } from '../style/style-options.ts'
import { OpacityField } from './ElementPropertiesPanel.tsx'
import { PanelColorRow } from './PanelColorRow.tsx'
import { PositionSection } from './PositionSection.tsx'
import {
  PanelCaption,
  PanelEmptyState,
  PanelGrid,
  PanelNumber,
  type PanelProps,
  PanelSection,
  PropertiesPanel,
} from './PropertiesPanel.tsx'
import { PANEL_MARKS } from './properties-panel.ts'
import { ShapeExportControls } from './ShapeExportControls.tsx'
import { type PanelWriter, usePanelWriter } from './use-panel-writer.ts'

/**
 * Space left on each side of the children when the frame is fitted: content of 300 by 200 gives a
 * frame of 400 by 300.
 */
const CONTENT_PADDING = 50

/**
 * Fixed texts, as only frames come here; the element panel builds the same keys from the name of
 * the shape.
 */
const LABELS = {
  flipHorizontal: 'Flip horizontally',
  flipVertical: 'Flip vertically',
  rotate: 'Rotate 90°',
  rotation: 'Frame rotation',
  transforms: 'Frame transforms',
  x: 'Frame X position',
  y: 'Frame Y position',
}

export function FramePropertiesPanel({ onClose }: PanelProps) {
  const editor = useEditor()
  // Null when nothing or more than one shape is selected. The type check below sends those cases,
  // and single shapes that are no frames, to the hint.
  const shape = useValue('selected frame', () => editor.getOnlySelectedShape(), [editor])
  return (
    <PropertiesPanel
      closeLabel="Close Frame properties panel"
      label="Frame properties panel"
      title="Frame"
      onClose={onClose}
    >
      {shape?.type === 'frame' ? (
        <FrameProperties key={shape.id} frame={shape} />
      ) : (
        <PanelEmptyState
          detail="The panel stays open and follows the canvas selection."
          title="Select a Frame"
        />
      )}
    </PropertiesPanel>
  )
}

/**
 * Width and height are written one at a time, so neither field keeps the ratio. Choosing a ratio
 * keeps the width and derives the height from it. While the frame is locked the fieldset disables
 * these controls, but not the export below it.
 */
function FrameProperties({ frame }: { frame: TLFrameShape }) {
  const editor = useEditor()
  const writer = usePanelWriter(frame)
  // Asks for ancestors too, so a frame within a locked parent is disabled as well.
  const isLocked = useValue('is locked', () => editor.isShapeOrAncestorLocked(frame), [editor, frame])
  const { id, meta, props } = frame
  return (
    <>
      <fieldset className="contents" disabled={isLocked}>
        <PositionSection labels={LABELS} shape={frame} writer={writer} />
        <PanelSection title="Frame">
          <PanelCaption>Ratio</PanelCaption>
          <FrameRatioSelect
            className="w-full text-xs"
            size={props}
            onChange={ratio =>
              writer.change({ props: { h: heightFromAspectRatio(props.w, ratio) } }, 'ratio')
            }
          />
          <PanelGrid>
            <PanelNumber
              label="Frame width"
              minimum={1}
              prefix="W"
              value={props.w}
              onCommit={w => writer.change({ props: { w } }, 'width')}
            />
            <PanelNumber
              label="Frame height"
              minimum={1}
              prefix="H"
              value={props.h}
              onCommit={h => writer.change({ props: { h } }, 'height')}
            />
          </PanelGrid>
        </PanelSection>
        <FitContent frame={frame} writer={writer} />
        <PanelSection title="Appearance">
          <PanelGrid>
            <OpacityField label="Frame opacity" shape={frame} writer={writer} />
            <PanelNumber
              label="Frame corner radius"
              minimum={0}
              prefix="Radius"
              value={readNumber(meta, FRAME_CORNER_RADIUS_KEY) ?? 0}
              onCommit={value => {
                // The field itself sets only a minimum, so the upper limit is applied here, from
                // the frame's present size: if the largest radius is 40, an entered 90 is stored
                // as 40.
                const radius = Math.min(value, largestCornerRadius(props))
                writer.change({ meta: { [FRAME_CORNER_RADIUS_KEY]: radius } }, 'corner-radius')
              }}
            />
          </PanelGrid>
        </PanelSection>
        <PanelSection title="Fill">
          <PanelColorRow
            geoFill={{
              fill: frameFillSpec(frame),
              imageSettings: frameImageAdjustments(frame),
              // The mark is the frame panel's own, while the helper is the same one that the
              // element panel calls for geo shapes.
              onChange: (changes, field) => applyFill(editor, id, changes, field, PANEL_MARKS.frame),
              onUploadImage: file => uploadFill(editor, id, file, PANEL_MARKS.frame),
            }}
            kind="fill"
            label="Frame fill color"
            value={frameFillColor(frame)}
          />
        </PanelSection>
        <StrokeSection frame={frame} writer={writer} />
      </fieldset>
      <ShapeExportControls id={id} />
    </>
  )
}

/**
 * Takes only the id from the frame, since the children are looked up in the editor and not on the
 * frame's record.
 */
function FitContent({ frame: { id }, writer }: { frame: TLFrameShape; writer: PanelWriter }) {
  const editor = useEditor()
  // Reduced to a boolean inside the signal, so the button renders again when the frame becomes
  // empty or gets its first child, but not for a second or third.
  const hasContent = useValue('has content', () => editor.getSortedChildIdsForParent(id).length > 0, [
    editor,
    id,
  ])
  return (
    <PanelSection title="Content">
      <Button
        aria-label="Fit Frame to content"
        className="w-full"
        disabled={!hasContent}
        size="sm"
        title={hasContent ? 'Fit Frame to content' : 'Frame has no content'}
        variant="outline"
        onClick={() => {
          // The fit changes the editor directly and not through `writer.change`, so the mark is
          // set by hand. It must come first, to stand before the changes it belongs to.
          writer.mark('fit-content')
          fitFrameToContent(editor, id, { padding: CONTENT_PADDING })
        }}
      >
        <ScanIcon aria-hidden />
        Fit content
      </Button>
      {!hasContent && <p className="text-muted-foreground text-xs">Frame has no content.</p>}
    </PanelSection>
  )
}

/**
 * The stroke lies wholly in the frame's meta, so each control needs just a key and a field name,
 * and no calculation over the other stroke values as geo shapes have for width and colour.
 */
function StrokeSection({ frame, writer }: { frame: TLFrameShape; writer: PanelWriter }) {
  const editor = useEditor()
  // Makes the handler for one meta key: the stroke width's handler, called with 4, writes a meta
  // object with 4 under FRAME_STROKE_WIDTH_KEY. The field name only labels the edit for the
  // writer.
  const set = (key: string, field: string) => (value: number | string) =>
    writer.change({ meta: { [key]: value } }, field)
  // Resolved for the current theme and colour mode, and used for the stroke colour alone: it fills
  // the row when the frame's meta holds no colour of its own.
  const drawn = frameDisplayValues(editor, frame, editor.getCurrentTheme(), editor.getColorMode())
  return (
    <PanelSection title="Stroke">
      <PanelColorRow
        kind="stroke"
        label="Frame stroke color"
        stroke={{
          align: frameStrokeAlign(frame),
          dash: frameStrokeDash(frame),
          join: frameStrokeJoin(frame),
          onAlignChange: set(FRAME_STROKE_ALIGN_KEY, 'stroke-align'),
          onDashChange: set(FRAME_STROKE_DASH_KEY, 'stroke-dash'),
          onJoinChange: set(FRAME_STROKE_JOIN_KEY, 'stroke-join'),
          onWidthChange: set(FRAME_STROKE_WIDTH_KEY, 'stroke-width'),
          width: frameStrokeWidth(frame),
        }}
        value={readText(frame.meta, FRAME_STROKE_COLOR_KEY) ?? drawn.showColorsStrokeColor!}
        onChange={set(FRAME_STROKE_COLOR_KEY, 'stroke-color')}
      />
    </PanelSection>
  )
}
