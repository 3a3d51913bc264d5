/*
 * Renders the settings of the current selection: shared controls for several shapes, the full
 * sections for one, or a hint when there is nothing to edit. The selection is read from the
 * editor's signals, so a changed shape comes back as a new prop and the fields show what the store
 * holds. Most edits go through one PanelWriter that is handed down to the sections, each with a
 * field name. Size and fill go through the shape-writers helpers instead, which take the editor,
 * the shape's id and a mark from PANEL_MARKS.
 */
import { type Editor, type TLGeoShape, type TLShape, useEditor, useValue } from 'tldraw'
import {
  type FillProps,
  readFillImageAdjustments,
  resolveShapeFill,
  type ShapeFill,
} from '../../../shared/canvas/fill-model.ts'
import { largestCornerRadius, type StrokeAlign, type StrokeJoin } from '../../../shared/canvas/shape-style.ts'
import { applyFill, resizeShapeTo, uploadFill } from '../element-toolbar/shape-writers.ts'
import { drawnFillColor } from '../fills/GeoFillShapeUtil.tsx'
import { shapeName } from '../shape-names.ts'
import { paletteOf } from '../style/editor-palette.ts'
import { geoLabel, shownDash, visibleOutline } from '../style/style-options.ts'
import { ImagePropertiesControls } from './ImagePropertiesControls.tsx'
import { LockSection } from './LockSection.tsx'
import { MultiSelectionProperties } from './MultiSelectionProperties.tsx'
import { PanelColorRow } from './PanelColorRow.tsx'
import { PositionSection } from './PositionSection.tsx'
import {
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

/** For everything but frames and texts, and for several shapes at once. */
export function ElementPropertiesPanel({ onClose }: PanelProps) {
  // The keys in the markup below are made of the selected ids, so another selection mounts the
  // controls anew and no state of a field passes from one shape to the next.
  const editor = useEditor()
  const ids = useValue('selected ids', () => editor.getSelectedShapeIds(), [editor])
  // Null unless exactly one shape is selected, so this and the count of ids together tell none,
  // one and several apart.
  const shape = useValue('selected shape', () => editor.getOnlySelectedShape(), [editor])
  // A context node has no settings here: selected alone, it gets the same hint as an empty
  // selection.
  const target = shape?.type === 'context-node' ? null : shape
  // A geo shape is titled by its form, such as its rectangle, and others by their type. The count
  // replaces either when several are selected, as in "3 selected".
  let title = target?.type === 'geo' ? geoLabel(target.props.geo) : shapeName(target?.type ?? '', 'panel')
  if (ids.length > 1) title = `${ids.length} selected`
  return (
    <PropertiesPanel
      closeLabel="Close element settings panel"
      label="Element settings panel"
      title={title}
      onClose={onClose}
    >
      {ids.length > 1 && <MultiSelectionProperties key={ids.join()} ids={ids} />}
      {target && <ElementProperties key={target.id} shape={target} />}
      {ids.length <= 1 && !target && (
        <PanelEmptyState detail="Select an element to edit its settings." title="No element selected" />
      )}
    </PropertiesPanel>
  )
}

/**
 * The fieldset disables the form controls inside it all at once. The lock section and the export
 * controls stand outside it, so a locked shape can still be unlocked and exported.
 */
function ElementProperties({ shape }: { shape: TLShape }) {
  const editor = useEditor()
  const writer = usePanelWriter(shape)
  // Also true when only a parent is locked, so a child of a locked group can't be edited here
  // either.
  const isLocked = useValue('is locked', () => editor.isShapeOrAncestorLocked(shape), [editor, shape])
  // Bounds in the shape's own space, which rotation doesn't change: a rectangle of 100 by 50
  // turned by 90° still shows W 100 and H 50. They come from the geometry because not every shape
  // has w and h among its props.
  const bounds = useValue('bounds', () => editor.getShapeGeometry(shape).bounds, [editor, shape])
  const { id } = shape
  const name = shapeName(shape.type, 'panel')
  // Testing this constant also narrows the type of `shape`, which is what lets the radius field
  // read `props.cornerRadius`. Inlining only half of the condition would lose that or offer a
  // radius to other forms.
  const hasRadius = shape.type === 'geo' && shape.props.geo === 'rectangle'
  return (
    <>
      <fieldset className="contents" disabled={isLocked}>
        <PositionSection
          labels={{
            flipHorizontal: `Flip ${name} horizontally`,
            flipVertical: `Flip ${name} vertically`,
            rotate: `Rotate ${name} 90°`,
            rotation: `${name} rotation`,
            transforms: `${name} transforms`,
            x: `${name} X position`,
            y: `${name} Y position`,
          }}
          shape={shape}
          writer={writer}
        />
        <PanelSection title="Dimensions">
          <PanelGrid>
            <PanelNumber
              label={`${name} width`}
              minimum={1}
              prefix="W"
              value={bounds.w}
              onCommit={value => resizeShapeTo(editor, id, 'w', value, `${PANEL_MARKS.element}:width`)}
            />
            <PanelNumber
              label={`${name} height`}
              minimum={1}
              prefix="H"
              value={bounds.h}
              onCommit={value => resizeShapeTo(editor, id, 'h', value, `${PANEL_MARKS.element}:height`)}
            />
          </PanelGrid>
        </PanelSection>
        <PanelSection title="Appearance">
          <PanelGrid>
            <OpacityField label={`${name} opacity`} shape={shape} writer={writer} />
            {hasRadius && (
              <PanelNumber
                label={`${name} corner radius`}
                maximum={largestCornerRadius(bounds)}
                minimum={0}
                prefix="Radius"
                suffix="px"
                value={shape.props.cornerRadius ?? 0}
                onCommit={cornerRadius => writer.change({ props: { cornerRadius } }, 'corner-radius')}
              />
            )}
            {shape.type === 'image' && <ImagePropertiesControls shape={shape} writer={writer} />}
          </PanelGrid>
        </PanelSection>
        {shape.type === 'geo' && <GeoSections name={name} shape={shape} writer={writer} />}
      </fieldset>
      <LockSection name="element" shape={shape} />
      <ShapeExportControls id={id} />
    </>
  )
}

/**
 * The shape holds opacity from 0 to 1 and the field shows percent: 0.5 appears as 50, and an
 * entered 40 is written as 0.4. Both conversions must change together.
 */
export function OpacityField({
  label,
  shape,
  writer,
}: {
  label: string
  shape: TLShape
  writer: PanelWriter
}) {
  return (
    <PanelNumber
      label={label}
      maximum={100}
      minimum={0}
      prefix="Opacity"
      suffix="%"
      value={shape.opacity * 100}
      onCommit={value => writer.change({ opacity: value / 100 }, 'opacity')}
    />
  )
}

/**
 * The one colour that stands for a fill in its row. An image has none, so white is answered; a
 * plain colour is resolved with the editor's palette; what remains is shown by the colour its
 * gradient starts with.
 */
function shownFillColor(
  editor: Editor,
  { gradientStart, type }: ShapeFill,
  props: TLGeoShape['props'],
): string {
  if (type === 'image') return 'white'
  return type === 'color' ? drawnFillColor(paletteOf(editor), props) : gradientStart
}

function GeoSections({ name, shape, writer }: { name: string; shape: TLGeoShape; writer: PanelWriter }) {
  const editor = useEditor()
  const { id, props } = shape
  const fill = resolveShapeFill(props)
  // The parameter hides the shape's own `props`: only what is passed in gets written, under the
  // given field name.
  const change = (props: Partial<TLGeoShape['props']>, field: string) => writer.change({ props }, field)
  // For width and colour, visibleOutline works out the props to write from the present ones, the
  // changed one and the theme's stroke widths. Alignment, dash and join skip it and write just
  // their own prop.
  const outline = (changed: Parameters<typeof visibleOutline>[1], field: string) =>
    change(visibleOutline(props, changed, editor.getCurrentTheme().strokeWidth), field)
  return (
    <>
      <PanelSection title="Fill">
        <PanelColorRow
          geoFill={{
            fill,
            imageSettings: readFillImageAdjustments(props),
            // Fill changes bypass `writer`, so the mark that goes with this panel has to be passed
            // along.
            onChange: (changes: FillProps, field) =>
              applyFill(editor, id, changes, field, PANEL_MARKS.element),
            onUploadImage: file => uploadFill(editor, id, file, PANEL_MARKS.element),
          }}
          kind="fill"
          label={`${name} fill color`}
          value={shownFillColor(editor, fill, props)}
        />
      </PanelSection>
      <PanelSection title="Stroke">
        <PanelColorRow
          kind="stroke"
          label={`${name} stroke color`}
          stroke={{
            align: (props.strokeAlign ?? 'center') as StrokeAlign,
            dash: shownDash(props.dash),
            join: (props.strokeJoin ?? 'miter') as StrokeJoin,
            onAlignChange: strokeAlign => change({ strokeAlign }, 'stroke-align'),
            onDashChange: dash => change({ dash }, 'dash'),
            onJoinChange: strokeJoin => change({ strokeJoin }, 'stroke-join'),
            onWidthChange: strokeWidth => outline({ strokeWidth }, 'stroke-width'),
            width: props.strokeWidth ?? 0,
          }}
          value={props.strokeColor ?? props.color}
          onChange={strokeColor => outline({ strokeColor }, 'stroke-color')}
        />
      </PanelSection>
    </>
  )
}
