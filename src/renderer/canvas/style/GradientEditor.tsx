/*
 * Edits the gradient of a fill: each action works out new stops or settings and hands them to
 * onChange with a name for the history. The stops belong to the owner; what is kept here is the
 * selected index, the open popover and the order of first sight. A stop is shown twice, as a
 * handle on the track and as a row, and both change it by id. Its colour opens a
 * CanvasColorPicker, and as that module also imports this one, each must use the other only while
 * rendering.
 */
import { ArrowLeftRightIcon, MinusIcon, PlusIcon, RotateCwIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  type GradientFillType,
  type GradientStop,
  gradientStopsChange,
  isGradientFillType,
} from '../../../shared/canvas/fill-model.ts'
import { Button } from '../../controls/button.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { CanvasColorPicker, type FillEditor } from './CanvasColorPicker.tsx'
import { Swatch } from './ColorSwatch.tsx'
import {
  type CanvasPalette,
  clampUnit,
  gradientStopCssColor,
  gradientToCss,
  pickerColorToStop,
  resolveColor,
  stopToPickerColor,
} from './color-values.ts'
import { addGradientStop, changeGradientStop, reverseGradientColors } from './gradient-stops.ts'
import { OptionSelect } from './OptionSelect.tsx'
import { GRADIENT_KIND_OPTIONS } from './style-options.ts'
import { useDrag } from './use-drag.ts'
import { ValueScrubber } from './ValueScrubber.tsx'

interface GradientEditorProps {
  fill: FillEditor
  themeColors: CanvasPalette
}

/** A gradient's kind, direction and stops. */
export function GradientEditor({ fill: { fill, onChange }, themeColors }: GradientEditorProps) {
  const stops = fill.gradientStops
  const type: GradientFillType = isGradientFillType(fill.type) ? fill.type : 'linear-horizontal'
  const [selectedIndex, setSelectedIndex] = useState(0)
  // An id and not an index, so that the popover stays with its stop when the stops change places.
  const [openStop, setOpenStop] = useState<string>()
  const added = useRef(0)
  // The owner can pass a shorter list at any time, so the stored index is held within it: 3 with
  // two stops left gives 1.
  const selected = Math.min(selectedIndex, stops.length - 1)

  const commit = (next: readonly GradientStop[], action: string) =>
    onChange(gradientStopsChange(type, next), action)
  const change = (id: string, changes: Partial<GradientStop>, action: string) => {
    // Takes the stop by id, since moving it past another changes its index; the edit tells which
    // index to select afterwards.
    const edit = changeGradientStop(stops, id, changes)
    setSelectedIndex(edit.selected)
    commit(edit.stops, action)
  }
  const add = () => {
    added.current += 1
    // The counter keeps ids apart even when two stops are added within the same millisecond.
    const id = `gradient-stop-${Date.now()}-${added.current}`
    const edit = addGradientStop(themeColors, stops, selected, id)
    if (!edit) return
    setSelectedIndex(edit.selected)
    commit(edit.stops, 'fill-gradient-add-stop')
  }
  const remove = (index: number) => {
    const rest = stops.filter((_, other) => other !== index)
    // The next stop takes the place of the removed one. Removing the last of three, index 2,
    // selects index 1.
    setSelectedIndex(Math.min(index, rest.length - 1))
    commit(rest, 'fill-gradient-remove-stop')
  }
  // Only for drawing: palette names become CSS colours here, while the edits above go on using the
  // stops as stored.
  const drawn = stops.map(stop => ({ ...stop, color: resolveColor(themeColors, stop.color) }))
  // Each index is still the stop's place in stops, so it fits drawn and, as CSS order, shows the
  // rows in their true sequence without moving their elements.
  const inPlace = useSteadyOrder(stops)

  return (
    <>
      <div className="flex items-center gap-1.5">
        <OptionSelect
          label="Gradient type"
          options={GRADIENT_KIND_OPTIONS}
          value={type === 'radial' ? 'radial' : 'linear-horizontal'}
          onChange={fillType =>
            onChange(
              {
                fill: 'solid',
                fillType,
                ...(fillType === 'linear-horizontal' && { fillGradientRotation: 0 }),
              },
              'fill-gradient-type',
            )
          }
        />
        <Button
          aria-label="Reverse gradient"
          size="icon-sm"
          title="Reverse gradient"
          variant="ghost"
          onClick={() => commit(reverseGradientColors(stops), 'fill-gradient-reverse')}
        >
          <ArrowLeftRightIcon aria-hidden />
        </Button>
        <Button
          aria-label="Rotate gradient direction"
          disabled={type === 'radial'}
          size="icon-sm"
          title="Rotate gradient direction"
          variant="ghost"
          onClick={() =>
            onChange(
              { fill: 'solid', fillGradientRotation: fill.gradientRotation + 90 },
              'fill-gradient-rotate',
            )
          }
        >
          <RotateCwIcon aria-hidden />
        </Button>
      </div>
      <div className="canvas-gradient-track">
        <Swatch background={gradientToCss('linear-horizontal', drawn)} />
        {inPlace.map(({ index, stop }) => (
          <StopHandle
            key={stop.id}
            index={index}
            isSelected={index === selected}
            stop={drawn[index]!}
            onMove={offset => change(stop.id, { offset }, 'fill-gradient-stop-position')}
            onOpen={() => setOpenStop(stop.id)}
            onSelect={() => setSelectedIndex(index)}
          />
        ))}
      </div>
      <div className="flex items-center justify-between text-muted-foreground text-xs">
        Stops
        <Button
          aria-label="Add gradient stop"
          size="icon-xs"
          title="Add gradient stop"
          variant="ghost"
          onClick={add}
        >
          <PlusIcon aria-hidden />
        </Button>
      </div>
      <div className="grid gap-1">
        {inPlace.map(({ index, stop }) => (
          <div
            key={stop.id}
            className="canvas-gradient-stop"
            data-selected={index === selected || undefined}
            style={{ order: index }}
          >
            <StopNumber
              label={`Gradient stop ${index + 1} position`}
              value={stop.offset}
              onCommit={offset => change(stop.id, { offset }, 'fill-gradient-stop-position')}
              onDragStart={() => setSelectedIndex(index)}
            />
            <GradientStopColorButton
              index={index}
              isOpen={openStop === stop.id}
              stop={stop}
              themeColors={themeColors}
              onColor={color =>
                change(stop.id, pickerColorToStop(themeColors, color), 'fill-gradient-stop-color')
              }
              onOpenChange={open => {
                if (open) setSelectedIndex(index)
                setOpenStop(open ? stop.id : undefined)
              }}
            />
            <StopNumber
              label={`Gradient stop ${index + 1} opacity`}
              value={stop.opacity}
              onCommit={opacity => change(stop.id, { opacity }, 'fill-gradient-stop-opacity')}
              onDragStart={() => setSelectedIndex(index)}
            />
            {stops.length > 1 && (
              <Button
                aria-label={`Remove gradient stop ${index + 1}`}
                size="icon-xs"
                title="Remove"
                variant="ghost"
                onClick={() => remove(index)}
              >
                <MinusIcon aria-hidden />
              </Button>
            )}
          </div>
        ))}
      </div>
    </>
  )
}

/**
 * The stops in the order in which they were first seen: one that is dragged past another must not move in the page, or the
 * browser would let go of it.
 */
function useSteadyOrder(stops: readonly GradientStop[]): { index: number; stop: GradientStop }[] {
  // One map for the life of the component, changed in place. As its setter is left out, adding to
  // it causes no render.
  const [places] = useState(() => new Map<string, number>())
  // Entries are never taken out, so the size is a number not yet given, and a stop that comes back
  // under its old id regains its place.
  for (const { id } of stops) if (!places.has(id)) places.set(id, places.size)
  // The mapping makes a new array, so sorting leaves the owner's stops alone. If A and B have
  // become B and A, this returns A with index 1, then B with index 0.
  return stops
    .map((stop, index) => ({ index, stop }))
    .sort((a, b) => places.get(a.stop.id)! - places.get(b.stop.id)!)
}

/**
 * Position and opacity are both percentages from 0 to 100, so they share one field.
 */
function StopNumber(props: {
  label: string
  onCommit: (value: number) => void
  onDragStart: () => void
  value: number
}) {
  return <ValueScrubber maximum={100} minimum={0} prefix="%" prefixAsButton scrubInput {...props} />
}

/**
 * In pixels: a press that shifts by less than this still counts as a click.
 */
const CLICK_TOLERANCE = 2

/** On the track: moves its stop when it is dragged, and opens its colour when it is pressed. */
function StopHandle({
  index,
  isSelected,
  onMove,
  onOpen,
  onSelect,
  stop,
}: {
  index: number
  isSelected: boolean
  onMove: (offset: number) => void
  onOpen: () => void
  onSelect: () => void
  stop: GradientStop
}) {
  const hasMoved = useRef(false)
  const drag = useDrag<true>({
    onMove: (event, { dx }) => {
      // Stays true for the rest of the drag, so that a stop can be brought back to where it
      // started without this counting as a click.
      if (Math.abs(dx) >= CLICK_TOLERANCE) hasMoved.current = true
      const track = event.currentTarget.parentElement?.getBoundingClientRect()
      if (!hasMoved.current || !track?.width) return
      // On a track 200 pixels wide, a pointer 50 pixels from its left edge gives 25; one beyond
      // either end gives 0 or 100.
      onMove(Math.round(clampUnit((event.clientX - track.left) / track.width) * 100))
    },
    onStart: event => {
      event.preventDefault()
      // Reset on the press and not on the release, because the click comes after the release and
      // still has to read it.
      hasMoved.current = false
      onSelect()
      return true
    },
  })
  return (
    <button
      type="button"
      aria-label={`Edit gradient stop ${index + 1}`}
      aria-pressed={isSelected}
      className="canvas-gradient-handle focus-ring"
      style={{ backgroundColor: gradientStopCssColor({ ...stop, opacity: 100 }), left: `${stop.offset}%` }}
      onClick={() => {
        if (!hasMoved.current) onOpen()
      }}
      onFocus={onSelect}
      onKeyDown={event => {
        // Other keys give undefined and keep their usual effect on a button.
        const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
        if (!direction) return
        event.preventDefault()
        // From 95, Shift with the right arrow stops at 100 instead of reaching 105.
        onMove(Math.min(100, Math.max(0, stop.offset + direction * (event.shiftKey ? 10 : 1))))
      }}
      {...drag}
    />
  )
}

/**
 * The nested picker gets no geoFill, so it offers plain colours without tabs, and no onApplyStyle,
 * so a choice reaches this stop through onColor alone.
 */
function GradientStopColorButton({
  index,
  isOpen,
  onColor,
  onOpenChange,
  stop,
  themeColors,
}: {
  index: number
  isOpen: boolean
  onColor: (color: string) => void
  onOpenChange: (open: boolean) => void
  stop: GradientStop
  themeColors: CanvasPalette
}) {
  const title = `Gradient stop ${index + 1} color`
  return (
    <Popover open={isOpen} onOpenChange={onOpenChange}>
      <PopoverTrigger asChild>
        <button
          type="button"
          aria-label={`Edit gradient stop ${index + 1} color`}
          className="canvas-gradient-stop__color focus-ring"
        >
          <Swatch background={resolveColor(themeColors, stop.color)} />
          <span className="truncate">{stop.color.replace(/^#/, '').toUpperCase()}</span>
        </button>
      </PopoverTrigger>
      <PopoverContent align="start" className="w-auto" side="left" sideOffset={8}>
        <CanvasColorPicker
          currentColor={stopToPickerColor(themeColors, stop)}
          kind="fill"
          showHeader={false}
          showStrokeControls={false}
          themeColors={themeColors}
          title={title}
          onApplyColor={(_kind, color) => onColor(color)}
        />
      </PopoverContent>
    </Popover>
  )
}
