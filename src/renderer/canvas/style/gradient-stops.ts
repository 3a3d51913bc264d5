import { compareStopOffsets, type GradientStop } from '../../../shared/canvas/fill-model.ts'
import { type CanvasPalette, mixColors } from './color-values.ts'

/** How the stops of a gradient change. Each answers a new list and which of them is selected then. */

export interface StopEdit {
  selected: number
  stops: GradientStop[]
}

/** Between the selected stop and the next, in the colour that the gradient has there. */
export function addGradientStop(
  palette: CanvasPalette,
  stops: readonly GradientStop[],
  selected: number,
  id: string,
): StopEdit | undefined {
  const index = Math.min(selected, stops.length - 2)
  if (stops.length === 1) {
    const only = stops[0]!
    const copy = { ...only, id, offset: only.offset === 100 ? 0 : 100 }
    const sorted = [only, copy].sort(compareStopOffsets)
    return { selected: sorted.indexOf(copy), stops: sorted }
  }
  const before = stops[index]
  const after = stops[index + 1]
  if (!before || !after) return undefined
  const offset = Math.floor((before.offset + after.offset) / 2)
  const room = after.offset - before.offset
  const share = room === 0 ? 0.5 : (offset - before.offset) / room
  const added = {
    color: mixColors(palette, before.color, after.color, share),
    id,
    offset,
    opacity: Math.round(before.opacity + (after.opacity - before.opacity) * share),
  }
  return { selected: index + 1, stops: [...stops.slice(0, index + 1), added, ...stops.slice(index + 1)] }
}

/** The colours change places; where they lie and how much shines through stays. */
export function reverseGradientColors(stops: readonly GradientStop[]): GradientStop[] {
  return stops.map((stop, index) => ({ ...stop, color: stops.at(-1 - index)!.color }))
}

/** Keeps the stop selected that was, though it may have passed others on its way. */
export function changeGradientStop(
  stops: readonly GradientStop[],
  id: string,
  change: Partial<GradientStop>,
): StopEdit {
  const changed = stops.map(stop => (stop.id === id ? { ...stop, ...change } : stop)).sort(compareStopOffsets)
  return { selected: changed.findIndex(stop => stop.id === id), stops: changed }
}
