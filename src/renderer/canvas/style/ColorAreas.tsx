/*
 * Turns pointer and keyboard input on three sliders into partial changes of the picker state. All
 * three share ColorSlider, which works in fractions from 0 to 1 of its own box and leaves it to
 * toChange to say which fields these mean. No state is kept here: a thumb moves once the owner
 * passes a new state. A gesture reports onStart before its first onChange, and onEnd last.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { clampUnit, hsvToOpaqueHex, type PickerState } from './color-values.ts'
import { useDrag } from './use-drag.ts'

export interface ColorAreasProps {
  /** Called with what a press, a drag or a key changes. */
  onChange: (change: Partial<PickerState>) => void
  onEnd: () => void
  onStart: () => void
  state: PickerState
}

/** Saturation against brightness, and below it the hue and the opacity. */
export function ColorAreas({ state, ...handlers }: ColorAreasProps) {
  // The hue at full strength, as saturationY runs from 0 at the top, where colours are brightest,
  // to 1 at the black bottom.
  const hue = hsvToOpaqueHex({ ...state, saturationX: 1, saturationY: 0 })
  const opaque = hsvToOpaqueHex(state)
  return (
    <div className="canvas-color-areas">
      <ColorSlider
        {...handlers}
        className="canvas-color-areas__plane"
        label="Saturation and brightness"
        style={{
          background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, transparent), ${hue}`,
        }}
        thumb={{ color: opaque, x: state.saturationX, y: state.saturationY }}
        toChange={(saturationX, saturationY) => ({ saturationX, saturationY })}
      />
      <ColorSlider
        {...handlers}
        className="canvas-color-areas__track canvas-color-areas__hue"
        label="Hue"
        thumb={{ color: hue, x: state.hue }}
        toChange={hue => ({ hue })}
      />
      <ColorSlider
        {...handlers}
        className="canvas-color-areas__track canvas-checkered"
        label="Opacity"
        style={{ '--canvas-swatch': `linear-gradient(to right, transparent, ${opaque})` }}
        thumb={{ color: opaque, x: state.alpha }}
        toChange={alpha => ({ alpha })}
      />
    </div>
  )
}

interface ColorSliderProps extends Omit<ColorAreasProps, 'state'> {
  className: string
  label: string
  style?: object
  thumb: { color: string; x: number; y?: number }
  toChange: (x: number, y: number) => Partial<PickerState>
}

/**
 * One key press moves by a hundredth. Up is negative because y grows downwards.
 */
const STEPS: Record<string, [x: number, y: number]> = {
  ArrowDown: [0, 0.01],
  ArrowLeft: [-0.01, 0],
  ArrowRight: [0.01, 0],
  ArrowUp: [0, -0.01],
}

function ColorSlider({
  className,
  label,
  onChange,
  onEnd,
  onStart,
  style,
  thumb,
  toChange,
}: ColorSliderProps) {
  // A track has no y, so its thumb sits halfway down.
  const { color, x, y = 0.5 } = thumb
  const apply = (event: PointerEvent<HTMLElement>) => {
    const { height, left, top, width } = event.currentTarget.getBoundingClientRect()
    // A box without size would make the divisions below yield NaN or infinity.
    if (width === 0 || height === 0) return
    onChange(toChange(clampUnit((event.clientX - left) / width), clampUnit((event.clientY - top) / height)))
  }
  const drag = useDrag<true>({
    onEnd,
    onMove: apply,
    onStart: event => {
      event.preventDefault()
      onStart()
      apply(event)
      return true
    },
  })
  const press = (event: KeyboardEvent) => {
    const [stepX, stepY] = STEPS[event.key] ?? [0, 0]
    // Up and down on a track change nothing, so they keep their default effect in the browser, as
    // do keys not in STEPS.
    if (stepX === 0 && (stepY === 0 || thumb.y === undefined)) return
    event.preventDefault()
    // With Shift at x 0.95, the right arrow gives 1.05, which is clamped to 1.
    const times = event.shiftKey ? 10 : 1
    onStart()
    onChange(toChange(clampUnit(x + stepX * times), clampUnit(y + stepY * times)))
    onEnd()
  }
  return (
    <div
      role="slider"
      aria-label={label}
      aria-valuemax={100}
      aria-valuemin={0}
      aria-valuenow={Math.round(x * 100)}
      className={`focus-ring ${className}`}
      style={style}
      tabIndex={0}
      onKeyDown={press}
      {...drag}
    >
      <span
        className="canvas-color-areas__thumb"
        style={{ backgroundColor: color, left: `${x * 100}%`, top: `${y * 100}%` }}
      />
    </div>
  )
}
