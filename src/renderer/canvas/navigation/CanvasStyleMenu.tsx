/*
 * Shows a round button that opens a popover with the background swatches and the pattern choice.
 * The caller holds whether it is open, while the chosen values come from useCanvasAppearance and
 * go back through its setters. Nothing here closes the popover after a choice, so several can be
 * tried in a row.
 */
import { CircleIcon } from 'lucide-react'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import {
  backgroundSwatchStyle,
  CANVAS_BACKGROUND_THEMES,
  CANVAS_PATTERN_MODES,
} from '../appearance/canvas-appearance.ts'
import { useCanvasAppearance } from '../appearance/use-canvas-appearance.ts'
import { CanvasPanelHeader, CanvasPanelSegmented, FloatingToolbarButton } from '../controls.tsx'

/**
 * The empty anchor of size 0 takes the button's place for positioning: the popover lines up with
 * the top left corner of the nearest positioned ancestor, 14 pixels above it, wherever the button
 * stands in the bar.
 */
export function CanvasStyleMenu({
  onOpenChange,
  open,
}: {
  onOpenChange: (open: boolean) => void
  open: boolean
}) {
  return (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverAnchor className="absolute top-0 left-0 size-0" />
      <PopoverTrigger asChild>
        <FloatingToolbarButton active={open} label="Canvas style">
          <CircleIcon aria-hidden strokeWidth={1.5} />
        </FloatingToolbarButton>
      </PopoverTrigger>
      <PopoverContent align="start" className="w-auto p-0" side="top" sideOffset={14}>
        <CanvasStyleMenuContent />
      </PopoverContent>
    </Popover>
  )
}

/**
 * As a component of its own it calls the hook only while the popover renders its content.
 * `aria-pressed` also drives the ring around the chosen swatch.
 */
function CanvasStyleMenuContent() {
  const { backgroundTheme, patternMode, setBackgroundTheme, setPatternMode } = useCanvasAppearance()
  return (
    <div className="w-[220px] divide-y">
      <section className="pb-3">
        <CanvasPanelHeader>Canvas background color</CanvasPanelHeader>
        <div className="flex gap-1 px-2">
          {CANVAS_BACKGROUND_THEMES.map(theme => (
            <button
              key={theme.id}
              type="button"
              aria-label={theme.label}
              aria-pressed={theme.id === backgroundTheme}
              className="focus-ring flex size-7 items-center justify-center rounded-full aria-pressed:ring-2 aria-pressed:ring-blue"
              title={theme.label}
              onClick={() => setBackgroundTheme(theme.id)}
            >
              <span className="size-5 rounded-full border" style={backgroundSwatchStyle(theme)} />
            </button>
          ))}
        </div>
      </section>
      <section className="p-3">
        <CanvasPanelSegmented
          label="Canvas pattern"
          options={CANVAS_PATTERN_MODES}
          value={patternMode}
          onValueChange={setPatternMode}
        />
      </section>
    </div>
  )
}
