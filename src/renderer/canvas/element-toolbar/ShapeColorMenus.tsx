/*
 * Builds the colour swatches at the head of the bar and the pickers that open from them. The type
 * of the shape decides which menus there are: text and notes, frames, and the rest with fill and
 * stroke. Geo shapes and frames also get a fill editor for gradients and images, while other
 * shapes get a row of palette colours instead. Each choice goes through the shape writers, and the
 * swatch follows once the editor's state comes back as props.
 */
import { DefaultFillStyle, type Editor, useEditor } from 'tldraw'
import {
  isGradientFillType,
  readFillImageAdjustments,
  resolveShapeFill,
} from '../../../shared/canvas/fill-model.ts'
import { frameFillSpec, frameImageAdjustments } from '../../../shared/canvas/shape-style.ts'
import { drawnFillColor } from '../fills/GeoFillShapeUtil.tsx'
import { useAssetUrl } from '../fills/use-asset-url.ts'
import {
  CanvasColorPicker,
  type CanvasColorPickerProps,
  type FillEditor,
} from '../style/CanvasColorPicker.tsx'
import { ColorMenu } from '../style/ColorMenu.tsx'
import { Swatch, SwatchButton } from '../style/ColorSwatch.tsx'
import { fillToCss, resolveColor } from '../style/color-values.ts'
import { paletteColorNames } from '../style/editor-palette.ts'
import { asStyleStep } from '../style/style-step.ts'
import {
  applyFill,
  applyNoteColor,
  applyShapeColor,
  applyShapeProps,
  applyStrokeWidth,
  applyStyle,
  uploadFill,
} from './shape-writers.ts'
import { type ShapeStyleToolbarState, sharedStyleValue } from './toolbar-state.ts'

interface MenusProps {
  menuSide: 'bottom' | 'top'
  state: ShapeStyleToolbarState
}

/** The swatches at the head of the bar. Which there are depends on what the shape is. */
export function ShapeColorMenus(props: MenusProps) {
  const { fill, hasColor, shape } = props.state
  // Comes before the general case, because for these types the colour menus don't depend on `fill`
  // or `hasColor`.
  if (shape.type === 'text' || shape.type === 'note') return <TextColorMenus {...props} />
  // A frame gets its fill menu whatever `state.fill` says, and no stroke menu.
  if (shape.type === 'frame') return <FillMenu {...props} label="Fill" />
  return (
    <>
      {fill && <FillMenu {...props} label="Fill style" />}
      {hasColor && <StrokeMenu {...props} />}
    </>
  )
}

/**
 * The icon of a text or note menu. A missing colour is drawn as black.
 */
const round = (palette: object, color: string | null) => (
  <Swatch background={resolveColor(palette, color ?? 'black')} />
)

/**
 * One colour menu for a text, two for a note: its background and its text.
 */
function TextColorMenus({ menuSide, state: { fillColor, palette, shape, textColor } }: MenusProps) {
  const editor = useEditor()
  const isNote = shape.type === 'note'
  const label = isNote ? 'Background color' : 'Fill'
  // Shared by both menus, so the text colour of a note is also picked as a `fill`. That is why its
  // handler ignores the kind and names `labelColor` itself.
  const picker = { kind: 'fill', showStrokeControls: false, themeColors: palette } as const
  return (
    <>
      <ColorMenu icon={round(palette, fillColor)} label={label} side={menuSide}>
        {close => (
          <CanvasColorPicker
            {...picker}
            currentColor={fillColor}
            title={label}
            onApplyColor={(kind, color) => applyShapeColor(editor, shape.id, kind, color)}
            onClose={close}
          />
        )}
      </ColorMenu>
      {isNote && (
        <ColorMenu icon={round(palette, textColor)} label="Text color" side={menuSide}>
          {close => (
            <CanvasColorPicker
              {...picker}
              currentColor={textColor}
              title="Text color"
              onApplyColor={(_kind, color) => applyNoteColor(editor, shape.id, 'labelColor', color)}
              onClose={close}
            />
          )}
        </ColorMenu>
      )}
    </>
  )
}

/** For the shapes that can be filled with more than a colour. */
function fillEditorOf(editor: Editor, { shape }: ShapeStyleToolbarState): FillEditor | undefined {
  const { id } = shape
  // The same for frames and geo shapes: what differs is how the present fill is read, not how it
  // is written.
  const writers = {
    onChange: (changes: object, action: string) => applyFill(editor, id, changes, action),
    onUploadImage: (file: File) => uploadFill(editor, id, file),
  }
  if (shape.type === 'frame')
    return { ...writers, fill: frameFillSpec(shape), imageSettings: frameImageAdjustments(shape) }
  // Undefined tells the fill menu to offer the palette swatches instead.
  if (shape.type !== 'geo') return undefined
  const { props } = shape
  return { ...writers, fill: resolveShapeFill(props), imageSettings: readFillImageAdjustments(props) }
}

function FillMenu({ label, menuSide, state }: MenusProps & { label: string }) {
  const editor = useEditor()
  const { fillColor, palette, shape } = state
  // Despite its name it is set for frames, too. It also decides on the extra content: with a fill
  // editor there are no palette swatches.
  const geoFill = fillEditorOf(editor, state)
  // A geo shape is asked for the colour that is actually drawn from its props; the others use the
  // colour in the toolbar state.
  const color = shape.type === 'geo' ? drawnFillColor(palette, shape.props) : fillColor
  return (
    <ColorMenu icon={<FillSwatch fill={geoFill} state={state} />} label={label} side={menuSide}>
      {close => (
        <CanvasColorPicker
          currentColor={color}
          currentFill={sharedStyleValue(state.fill)}
          extraContent={geoFill ? undefined : <PaletteSwatches kind="fill" state={state} />}
          geoFill={geoFill}
          kind="fill"
          showStrokeControls={false}
          themeColors={palette}
          title="Fill"
          onApplyColor={(kind, color) => applyShapeColor(editor, shape.id, kind, color)}
          onApplyStyle={(style, value) => applyStyle(editor, style, value)}
          onClose={close}
        />
      )}
    </ColorMenu>
  )
}

function FillSwatch({ fill, state }: { fill: FillEditor | undefined; state: ShapeStyleToolbarState }) {
  const { fillColor, palette } = state
  // Called with null when the fill is no image, since a hook can't be skipped. It also has to come
  // before the early return for mixed fills.
  const url = useAssetUrl(fill?.fill.type === 'image' ? fill.fill.imageAssetId : null)
  // A frame counts as solid without a look at `state.fill`, so it never shows as mixed or empty.
  const style = state.shape.type === 'frame' ? 'solid' : sharedStyleValue(state.fill)
  // Null means that there is no single fill style, so no swatch could stand for it.
  if (style === null) return <span className="text-xs">Mixed</span>
  // The plain colour comes first and may be replaced below. It is also what shows while an image
  // has no URL yet.
  let background = style === 'none' ? 'transparent' : resolveColor(palette, fillColor ?? 'black')
  // `JSON.stringify` puts the URL in quotes and escapes those inside it, so brackets or quotes in
  // it can't end the CSS value early.
  if (url) background = `center / cover url(${JSON.stringify(url)})`
  else if (fill && isGradientFillType(fill.fill.type)) background = fillToCss(fill.fill, palette)
  // A `semi` fill is drawn at 0.45, whether the background is a colour, a gradient or an image.
  return <Swatch background={background} opacity={style === 'semi' ? 0.45 : 1} />
}

function StrokeMenu({ menuSide, state }: MenusProps) {
  const editor = useEditor()
  const { palette, shape, strokeColor } = state
  const { id } = shape
  // For these the picker leaves out its stroke controls, as path, dash and thickness have a menu
  // of their own in the bar.
  const isLine = shape.type === 'arrow' || shape.type === 'line'
  // Only these have an outline apart from their fill.
  const ownStroke: Partial<CanvasColorPickerProps> = state.supportsIndependentColors
    ? {
        onApplyStrokeAlign: strokeAlign =>
          applyShapeProps(editor, id, 'geo', { strokeAlign }, 'stroke-align'),
        onApplyStrokeJoin: strokeJoin => applyShapeProps(editor, id, 'geo', { strokeJoin }, 'stroke-join'),
      }
    : { extraContent: <PaletteSwatches kind="stroke" state={state} />, showTransparentSwatch: false }
  // Null is shown in words here, unlike in the text menus, where it would turn into black.
  const icon =
    strokeColor === null ? (
      <span className="text-xs">Mixed</span>
    ) : (
      <Swatch background={resolveColor(palette, strokeColor)} className="canvas-swatch--ring" />
    )
  return (
    <ColorMenu icon={icon} label="Stroke" side={menuSide}>
      {close => (
        <CanvasColorPicker
          {...ownStroke}
          currentColor={strokeColor}
          currentDash={sharedStyleValue(state.dash)}
          currentStrokeAlign={state.strokeAlign}
          currentStrokeJoin={state.strokeJoin}
          currentStrokeWidth={state.strokeWidth}
          kind="stroke"
          showStrokeControls={!isLine}
          showStrokeDash={state.dash !== undefined}
          themeColors={palette}
          onApplyColor={(kind, color) => applyShapeColor(editor, id, kind, color)}
          onApplyStrokeWidth={width => applyStrokeWidth(editor, id, width)}
          onApplyStyle={(style, value) => applyStyle(editor, style, value)}
          onClose={close}
        />
      )}
    </ColorMenu>
  )
}

/** The only colours that lines, strokes and markers can have. */
function PaletteSwatches({ kind, state }: { kind: 'fill' | 'stroke'; state: ShapeStyleToolbarState }) {
  const editor = useEditor()
  const { palette, shape } = state
  // Marks the active swatch. A null colour matches no name, so none is marked.
  const current = kind === 'fill' ? state.fillColor : state.strokeColor
  const choose = (name: string) =>
    asStyleStep(editor, () => {
      applyShapeColor(editor, shape.id, kind, name)
      // On a shape without a fill the new colour wouldn't show, so it becomes solid. Other styles,
      // `semi` for example, stay as they are, and so does a mixed one.
      if (kind === 'fill' && sharedStyleValue(state.fill) === 'none')
        applyStyle(editor, DefaultFillStyle, 'solid')
    })
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings looks and rules of a form along
    <div role="group" aria-label="Palette" className="flex flex-wrap gap-1.5">
      {paletteColorNames(palette)
        .filter(name => name !== 'black' && name !== 'white')
        .map(name => (
          <SwatchButton
            key={name}
            background={resolveColor(palette, name)}
            isActive={name === current}
            label={name}
            onChoose={() => choose(name)}
          />
        ))}
    </div>
  )
}
