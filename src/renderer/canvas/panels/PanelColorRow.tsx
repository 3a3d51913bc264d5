/*
 * Shows a swatch that opens the colour picker, and beside it the value in words. With a `geoFill`
 * the words only describe the fill and the picker edits it; without one they are a text field,
 * which reports a typed colour through the same onChange as the picker. A `stroke` adds the stroke
 * controls to the picker. The text field keeps a draft that counts only for the colour it was
 * typed against.
 */
import { useState } from 'react'
import { DefaultDashStyle, useEditor, useValue } from 'tldraw'
import { isGradientFillType } from '../../../shared/canvas/fill-model.ts'
import type { StrokeAlign, StrokeDash, StrokeJoin } from '../../../shared/canvas/shape-style.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { useAssetUrl } from '../fills/use-asset-url.ts'
import { CanvasColorPicker, type ColorKind, type FillEditor } from '../style/CanvasColorPicker.tsx'
import { Swatch } from '../style/ColorSwatch.tsx'
import { fillToCss, resolveColor } from '../style/color-values.ts'
import { paletteColorNames, paletteOf } from '../style/editor-palette.ts'
import { describeFill, formatPanelColor, parsePanelColor } from './panel-color.ts'

/**
 * Passing this object at all is what makes the picker show its stroke controls.
 */
export interface StrokeSettings {
  align: StrokeAlign
  dash: StrokeDash
  join: StrokeJoin
  onAlignChange: (align: StrokeAlign) => void
  onDashChange: (dash: StrokeDash) => void
  onJoinChange: (join: StrokeJoin) => void
  onWidthChange: (width: number) => void
  width: number
}

export interface PanelColorRowProps {
  geoFill?: FillEditor
  kind: ColorKind
  label: string
  onChange?: (color: string) => void
  stroke?: StrokeSettings
  value: string
}

/** A colour with its name, and behind it everything that belongs to it. */
export function PanelColorRow({ geoFill, kind, label, onChange, stroke, value }: PanelColorRowProps) {
  const editor = useEditor()
  const palette = useValue('palette', () => paletteOf(editor), [editor])
  const [isOpen, setIsOpen] = useState(false)
  // A hook has to run on every render, so a fill that is no image passes null instead of skipping
  // the call.
  const url = useAssetUrl(geoFill?.fill.type === 'image' ? geoFill.fill.imageAssetId : null)
  const color = resolveColor(palette, value)
  // JSON.stringify quotes and escapes the address, so a bracket or quote inside it cannot end the
  // CSS url() early. While there is no address, the plain colour stands in.
  let background = url ? `center / cover url(${JSON.stringify(url)})` : color
  // A gradient takes precedence over both the image and the plain colour.
  if (geoFill && isGradientFillType(geoFill.fill.type)) background = fillToCss(geoFill.fill, palette)
  return (
    <div className="canvas-properties__color">
      <Popover open={isOpen} onOpenChange={setIsOpen}>
        <PopoverTrigger asChild>
          <button type="button" aria-label={label} className="focus-ring rounded-full" title={label}>
            <Swatch background={background} />
          </button>
        </PopoverTrigger>
        <PopoverContent align="start" className="w-auto" side="left" sideOffset={8}>
          <CanvasColorPicker
            currentColor={value}
            currentDash={stroke?.dash}
            currentStrokeAlign={stroke?.align}
            currentStrokeJoin={stroke?.join}
            currentStrokeWidth={stroke?.width}
            geoFill={geoFill}
            kind={kind}
            showStrokeControls={stroke !== undefined}
            themeColors={palette}
            title={label}
            onApplyColor={(_kind, next) => onChange?.(next)}
            onApplyStrokeAlign={stroke?.onAlignChange}
            onApplyStrokeJoin={stroke?.onJoinChange}
            onApplyStrokeWidth={stroke?.onWidthChange}
            onApplyStyle={(style, next) => {
              // The picker reports styles in a general form; only the dash is taken from here, and
              // other styles are ignored.
              if (style === DefaultDashStyle) stroke?.onDashChange(next as StrokeDash)
            }}
            onClose={() => setIsOpen(false)}
          />
        </PopoverContent>
      </Popover>
      {geoFill ? (
        <span className="truncate">{describeFill(geoFill.fill, color)}</span>
      ) : (
        <PanelColorValueField
          color={color}
          label={`${label} value`}
          names={paletteColorNames(palette)}
          onCommit={next => onChange?.(next)}
        />
      )}
    </div>
  )
}

function PanelColorValueField({
  color,
  label,
  names,
  onCommit,
}: {
  color: string
  label: string
  names: readonly string[]
  onCommit: (color: string) => void
}) {
  const shown = formatPanelColor(color)
  // `of` records which colour was shown when the text was typed. If the colour changes elsewhere,
  // `of` no longer equals `shown` and the field shows the new colour, with no effect needed to
  // reset the draft.
  const [typed, setTyped] = useState({ of: shown, text: shown })
  const type = (text: string) => setTyped({ of: shown, text })
  // Gets the text from the element itself, on blur as well as on Enter.
  const commit = (text: string) => {
    // The draft is dropped before parsing, so a text that parses to null falls back to the present
    // colour. An accepted one shows up once the new colour comes in through the props.
    type(shown)
    // Whoever only passes by has chosen nothing.
    const next = text === shown ? null : parsePanelColor(text, names)
    if (next !== null) onCommit(next)
  }
  return (
    <input
      aria-label={label}
      autoComplete="off"
      spellCheck={false}
      value={typed.of === shown ? typed.text : shown}
      onBlur={event => commit(event.currentTarget.value)}
      onChange={event => type(event.target.value)}
      onKeyDown={event => {
        if (event.key === 'Escape') {
          // The state reaches the field only with the next render. Setting the element as well
          // makes sure that a blur before then reads the old colour and commits nothing.
          event.currentTarget.value = shown
          type(shown)
        }
        if (event.key === 'Enter') {
          event.preventDefault()
          commit(event.currentTarget.value)
        }
      }}
    />
  )
}
