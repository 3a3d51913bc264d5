import { useState } from 'react'
import {
  type CanvasPalette,
  colorToHsv,
  hsvToCssColor,
  type PickerState,
  resolveColor,
} from './color-values.ts'

interface Held {
  /** The colour that was shown when the thumbs were placed. */
  shown: string
  /** What the picker has mixed last. */
  given?: string
  /** It is being moved: the next colour to come is its own, even where it had to become another one. */
  isMoving: boolean
  state: PickerState
}

export interface PickerStateControl {
  end: () => void
  /** Answers the mixed colour. */
  mix: (change: Partial<PickerState>) => string
  state: PickerState
}

/**
 * Where the thumbs of the picker stand. They follow the shape, but not when it only takes what the picker gives it: black
 * has no hue and grey no saturation, so the way back would end at red.
 */
export function usePickerState(palette: CanvasPalette, shownColor: string): PickerStateControl {
  const shown = resolveColor(palette, shownColor)
  const [held, setHeld] = useState<Held>(() => ({ isMoving: false, shown, state: colorToHsv(shown) }))
  let current = held
  if (held.shown !== shown) {
    const isOwn = held.isMoving || shown.toLowerCase() === held.given
    current = { ...held, shown, state: isOwn ? held.state : colorToHsv(shown) }
    setHeld(current)
  }
  return {
    end: () => setHeld(last => ({ ...last, isMoving: false })),
    mix(change) {
      // Whoever mixes a colour where there was none wants to see it.
      const state = { ...current.state, ...(shown === 'transparent' && { alpha: 1 }), ...change }
      const given = hsvToCssColor(state)
      setHeld(last => ({ ...last, given, isMoving: true, state }))
      return given
    },
    state: current.state,
  }
}
