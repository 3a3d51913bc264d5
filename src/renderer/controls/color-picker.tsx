/*
 * Lets the user choose any colour, with a square for saturation and brightness and a slider for
 * the hue. Colours come in and go out as hex, but `ColorPopover` works on an HSV copy: both
 * controls send partial changes to `choose`, which merges them, keeps the result and reports it as
 * hex. The copy is read afresh from `color` when the popover opens, so a new `color` doesn't move
 * the thumb while it is open.
 */
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { cn } from './cn.ts'
import { type HsvColor, hexToHsv, hsvToHex } from './hsv-color.ts'
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx'
import { Slider } from './slider.tsx'

/**
 * Ends on the colour that it begins with, so the ring closes without a seam.
 */
const RAINBOW = 'conic-gradient(#e979ac, #8f82d7, #67b8db, #70cfab, #e9c578, #e979ac)'

/**
 * A drag can go on outside the square, where a position of 130 becomes 100 and one of -5 becomes
 * 0.
 */
const percent = (value: number) => Math.min(100, Math.max(0, value))

export interface CustomColorPickerProps {
  /** Of the form `#rrggbb`. */
  color: string
  isSelected: boolean
  /** Called with every new colour, also while the pointer still moves. */
  onChange: (color: string) => void
  /** The swatch was pressed: whoever opens the picker means this colour. */
  onSelect: () => void
}

/** A swatch for a colour of the user's own, with the field in which it is chosen. */
export function CustomColorPicker({ color, isSelected, onChange, onSelect }: CustomColorPickerProps) {
  // The rainbow is an inline style, which would win over the `bg-blue` class, so it has to go when
  // the swatch is selected.
  return (
    <ColorPopover color={color} onChange={onChange}>
      <button
        type="button"
        aria-label="Pick custom color"
        aria-pressed={isSelected}
        className={cn('focus-ring size-8 shrink-0 rounded-full p-0.75', isSelected && 'bg-blue')}
        style={isSelected ? undefined : { background: RAINBOW }}
        title="Pick custom color"
        onClick={onSelect}
      >
        <span
          className="block size-full rounded-full border-2 border-background"
          style={{ backgroundColor: color }}
        />
      </button>
    </ColorPopover>
  )
}

export interface ColorPopoverProps extends Pick<CustomColorPickerProps, 'color' | 'onChange'> {
  /** The button that opens it. */
  children: ReactNode
}

/** The field in which any colour is chosen, beside the button that it belongs to. */
export function ColorPopover({ children, color, onChange }: ColorPopoverProps) {
  // The colour alone doesn't tell where the thumb stands: grey has no hue and black no saturation.
  const [hsv, setHsv] = useState(() => hexToHsv(color))

  function choose(changes: Partial<HsvColor>) {
    // At saturation 0 a new hue gives the same grey in hex. It is kept here all the same, so the
    // slider moves and the hue shows as soon as saturation rises.
    const next = { ...hsv, ...changes }
    setHsv(next)
    onChange(hsvToHex(next))
  }

  // The colour is read on opening only. Reading it after each change would send the copy through
  // hex and lose the hue of a grey.
  return (
    <Popover onOpenChange={open => open && setHsv(hexToHsv(color))}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverContent align="end" aria-label="Custom color picker" className="w-60" sideOffset={10}>
        <ColorArea hsv={hsv} onChange={choose} />
        <Slider
          aria-label="Hue"
          className={cn(
            'mt-3 [&>span:first-child>span]:hidden [&>span:first-child]:h-2',
            '[&>span:first-child]:bg-[linear-gradient(to_right,#f00,#ff0,#0f0,#0ff,#00f,#f0f,#f00)]',
          )}
          max={360}
          value={[hsv.hue]}
          onValueChange={([hue = 0]) => choose({ hue })}
        />
      </PopoverContent>
    </Popover>
  )
}

const STEPS: Record<string, [keyof HsvColor, 1 | -1]> = {
  ArrowRight: ['saturation', 1],
  ArrowLeft: ['saturation', -1],
  ArrowUp: ['brightness', 1],
  ArrowDown: ['brightness', -1],
}

/** Saturation from left to right, brightness from bottom to top. */
function ColorArea({ hsv, onChange }: { hsv: HsvColor; onChange: (changes: Partial<HsvColor>) => void }) {
  const area = useRef<HTMLDivElement>(null)
  // A ref and not state, because the next move must see the change at once and nothing drawn
  // depends on it.
  const isDragging = useRef(false)

  function apply(event: PointerEvent) {
    const { height, left, top, width } = area.current!.getBoundingClientRect()
    // Without a size the divisions below would give NaN or infinity.
    if (width === 0 || height === 0) return
    // In a square of 200 pixels at left 100 and top 50, a pointer at (250, 100) gives saturation
    // 75 and brightness 75. Brightness is subtracted from 100 because screen coordinates grow
    // downwards.
    onChange({
      saturation: percent(((event.clientX - left) / width) * 100),
      brightness: percent(100 - ((event.clientY - top) / height) * 100),
    })
  }

  function handleKey(event: KeyboardEvent) {
    const step = STEPS[event.key]
    if (!step) return
    // Keeps the arrow keys from scrolling. Other keys have returned by now, so Tab still moves the
    // focus.
    event.preventDefault()
    const [field, direction] = step
    // With Shift a step is 10, and from 95 it stops at 100.
    onChange({ [field]: percent(hsv[field] + direction * (event.shiftKey ? 10 : 1)) })
  }

  const end = () => {
    isDragging.current = false
  }
  const saturation = Math.round(hsv.saturation)
  // The background lays black from the bottom over white from the left over the pure hue, which
  // matches how `apply` reads a position. A slider has only one value, so `aria-valuenow` gives
  // the saturation and the text names both.
  return (
    <div
      ref={area}
      className="relative aspect-square w-full touch-none rounded-md"
      style={{
        background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, transparent), hsl(${hsv.hue} 100% 50%)`,
      }}
      onPointerCancel={end}
      onPointerDown={event => {
        isDragging.current = true
        // Capture sends moves and the release to the square even when the pointer has left it.
        // Otherwise a release outside would go unnoticed and the drag would carry on when the
        // pointer came back.
        event.currentTarget.setPointerCapture(event.pointerId)
        apply(event)
      }}
      onPointerMove={event => isDragging.current && apply(event)}
      onPointerUp={end}
    >
      <div
        role="slider"
        aria-label="Color position"
        aria-valuemax={100}
        aria-valuemin={0}
        aria-valuenow={saturation}
        aria-valuetext={`Saturation ${saturation}%, brightness ${Math.round(hsv.brightness)}%`}
        className="focus-ring absolute size-4 -translate-x-1/2 translate-y-1/2 rounded-full border-2 border-white shadow-floating"
        style={{
          backgroundColor: hsvToHex(hsv),
          bottom: `${hsv.brightness}%`,
          left: `${hsv.saturation}%`,
        }}
        tabIndex={0}
        onKeyDown={handleKey}
      />
    </div>
  )
}
