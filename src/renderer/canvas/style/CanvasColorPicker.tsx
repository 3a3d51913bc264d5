/*
 * Draws the panel for choosing a colour, an outline or a shape's fill, and reports choices through
 * callbacks. With a geoFill, tabs offer colour, gradient and image, and changes go to its
 * onChange; without one the panel stays in colour mode and calls onApplyColor. Since the mode is
 * derived from the fill passed in, a tab switches only once the owner hands back a changed fill.
 * ColorMode adds the picker's position, the recent colours and the colour being mixed.
 */
import { XIcon } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { DefaultDashStyle, DefaultFillStyle, type StyleProp, useEditor } from 'tldraw'
import {
  type FillImageAdjustments,
  type FillProps,
  isGradientFillType,
  type ShapeFill,
} from '../../../shared/canvas/fill-model.ts'
import type { StrokeAlign, StrokeJoin } from '../../../shared/canvas/shape-style.ts'
import { Button } from '../../controls/button.tsx'
import { Tabs, TabsList, TabsTrigger } from '../../controls/tabs.tsx'
import { ColorAreas } from './ColorAreas.tsx'
import { SwatchButton } from './ColorSwatch.tsx'
import { type CanvasPalette, hsvToOpaqueHex, resolveColor } from './color-values.ts'
import { GradientEditor } from './GradientEditor.tsx'
import { ImageFillEditor } from './ImageFillEditor.tsx'
import { pushRecentColor, readRecentColors } from './recent-colors.ts'
import { StrokeControls } from './StrokeControls.tsx'
import { asStyleStep } from './style-step.ts'
import { usePickerState } from './use-picker-state.ts'

export type ColorKind = 'fill' | 'stroke'

/** The fill of a shape that can have more than a colour, and how it changes. */
export interface FillEditor {
  fill: ShapeFill
  imageSettings: FillImageAdjustments
  /** `action` names what is being done, for the history. */
  onChange: (changes: FillProps, action: string) => void
  onUploadImage: (file: File) => Promise<void>
}

export interface CanvasColorPickerProps {
  currentColor: string | null
  currentDash?: string | null
  currentFill?: string | null
  currentStrokeAlign?: StrokeAlign
  currentStrokeJoin?: StrokeJoin
  currentStrokeWidth?: number
  /** Shown in place of the current colour. */
  displayColor?: string
  /** Stands below the swatches. */
  extraContent?: ReactNode
  /**
   * Its presence turns on the mode tabs, and colours then go to its onChange instead of
   * onApplyColor.
   */
  geoFill?: FillEditor
  kind: ColorKind
  onApplyColor: (kind: ColorKind, color: string) => void
  onApplyStrokeAlign?: (align: StrokeAlign) => void
  onApplyStrokeJoin?: (join: StrokeJoin) => void
  onApplyStrokeWidth?: (width: number) => void
  onApplyStyle?: (style: StyleProp<string>, value: string) => void
  onClose?: () => void
  showHeader?: boolean
  showStrokeControls?: boolean
  showStrokeDash?: boolean
  showStrokeJoin?: boolean
  showTransparentSwatch?: boolean
  themeColors: CanvasPalette
  title?: string
}

const NEUTRAL_COLOR_NAMES = ['transparent', 'black', 'white']

/**
 * The values for colour and image are sent on as fillType unchanged; the one for gradient stands
 * for several types and is translated first.
 */
const FILL_MODES = [
  { label: 'Fill', value: 'color' },
  { label: 'Gradient', value: 'gradient' },
  { label: 'Image', value: 'image' },
] as const
type FillMode = (typeof FILL_MODES)[number]['value']

function fillModeOf({ type }: ShapeFill): FillMode {
  if (type === 'image') return 'image'
  return isGradientFillType(type) ? 'gradient' : 'color'
}

/** The panel in which a shape's colour, outline and fill are chosen. It only tells what was chosen. */
export function CanvasColorPicker(props: CanvasColorPickerProps) {
  const { geoFill, kind, onClose, showHeader = true, showStrokeControls = true } = props
  const { title = kind === 'stroke' ? 'Stroke' : 'Fill' } = props
  const mode = geoFill ? fillModeOf(geoFill.fill) : 'color'
  return (
    <div role="dialog" aria-label={`${title} settings`} className="canvas-color-picker">
      {showHeader && (
        <header className="flex items-center justify-between">
          <span className="font-medium">{title}</span>
          <Button aria-label="Close" size="icon-sm" title="Close" variant="ghost" onClick={onClose}>
            <XIcon aria-hidden />
          </Button>
        </header>
      )}
      {geoFill && <FillModeTabs fill={geoFill} mode={mode} />}
      {geoFill && mode === 'gradient' && <GradientEditor fill={geoFill} themeColors={props.themeColors} />}
      {geoFill && mode === 'image' && <ImageFillEditor fill={geoFill} />}
      {kind === 'stroke' && showStrokeControls && (
        <StrokeControls
          align={props.currentStrokeAlign}
          dash={props.currentDash}
          join={props.currentStrokeJoin}
          showDash={props.showStrokeDash}
          showJoin={props.showStrokeJoin}
          width={props.currentStrokeWidth}
          onAlignChange={props.onApplyStrokeAlign}
          onDashChange={dash => props.onApplyStyle?.(DefaultDashStyle, dash)}
          onJoinChange={props.onApplyStrokeJoin}
          onWidthChange={props.onApplyStrokeWidth}
        />
      )}
      {mode === 'color' && <ColorMode {...props} />}
    </div>
  )
}

function FillModeTabs({ fill: { fill, onChange }, mode }: { fill: FillEditor; mode: FillMode }) {
  const choose = (next: string) => {
    // A gradient keeps its own kind when its tab is chosen, so a radial fill sends radial again. A
    // fill of another type starts as linear-horizontal.
    const gradient = isGradientFillType(fill.type) ? fill.type : 'linear-horizontal'
    onChange({ fill: 'solid', fillType: next === 'gradient' ? gradient : next }, 'fill-type')
  }
  return (
    <Tabs value={mode} onValueChange={choose}>
      <TabsList aria-label="Shape fill type" className="w-full">
        {FILL_MODES.map(({ label, value }) => (
          <TabsTrigger key={value} value={value}>
            {label}
          </TabsTrigger>
        ))}
      </TabsList>
    </Tabs>
  )
}

function ColorMode({
  currentColor,
  currentFill,
  displayColor,
  extraContent,
  geoFill,
  kind,
  onApplyColor,
  onApplyStyle,
  showTransparentSwatch = true,
  themeColors,
}: CanvasColorPickerProps) {
  const editor = useEditor()
  // The displayed colour wins over the current one, and grey serves when both are missing. The
  // active swatch is still judged by currentColor alone.
  const shown = displayColor ?? currentColor ?? 'grey'
  const picker = usePickerState(themeColors, shown)
  // The function itself is passed, so the recent colours are read on the first render only and
  // later come from pushRecentColor.
  const [recentColors, setRecentColors] = useState(readRecentColors)
  // The last colour mixed in the areas during the present gesture. A ref will do, as nothing drawn
  // depends on it and onEnd must read it without waiting for a render.
  const mixed = useRef<string>(undefined)

  const apply = (color: string) => {
    // The type and the solid style go along with the colour, so that one call describes the whole
    // plain fill.
    if (geoFill) geoFill.onChange({ fill: 'solid', fillColor: color, fillType: 'color' }, 'fill-color')
    else onApplyColor(kind, color)
  }
  // For the swatches, which set the colour and the fill style within one asStyleStep callback.
  // Mixing in the areas calls apply directly.
  const choose = (color: string) =>
    asStyleStep(editor, () => {
      apply(color)
      // Without a geoFill, the fill style is separate from the colour: transparent sets it to
      // none, and white, say, to solid, so that a shape that had no fill shows what was chosen.
      // Strokes leave it alone.
      if (!geoFill && kind === 'fill')
        onApplyStyle?.(DefaultFillStyle, color === 'transparent' ? 'none' : 'solid')
    })
  const neutral = NEUTRAL_COLOR_NAMES.filter(name => showTransparentSwatch || name !== 'transparent')
  return (
    <>
      <ColorAreas
        state={picker.state}
        onChange={change => {
          // Runs for each change while dragging. The colour is applied at once but only noted
          // here, so that the recent colours don't fill up with every shade passed on the way.
          const color = picker.mix(change)
          mixed.current = color
          apply(color)
        }}
        onEnd={() => {
          picker.end()
          // Only the last shade of a gesture joins the recent colours. One that changed nothing
          // leaves mixed unset and adds nothing.
          if (mixed.current) setRecentColors(pushRecentColor(mixed.current))
          mixed.current = undefined
        }}
        onStart={() => {
          // What is mixed for a shape without a fill should be seen.
          if (kind === 'fill' && currentFill === 'none' && !geoFill) onApplyStyle?.(DefaultFillStyle, 'solid')
        }}
      />
      <div className="flex flex-wrap gap-1.5">
        {[...neutral, ...recentColors].map(color => (
          <SwatchButton
            key={color}
            background={resolveColor(themeColors, color)}
            isActive={color === currentColor}
            label={color === 'transparent' ? 'Transparent' : color}
            onChoose={() => choose(color)}
          />
        ))}
      </div>
      {extraContent}
      <div className="canvas-color-picker__value">
        <span># {hsvToOpaqueHex(picker.state).slice(1).toUpperCase()}</span>
        <span>{Math.round(picker.state.alpha * 100)}%</span>
      </div>
    </>
  )
}
