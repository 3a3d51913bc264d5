/*
 * Edits the look of an arrow or a line: its heads, path, dash, thickness and label. The values
 * come from the toolbar state, and each choice is written to the editor, from where it returns as
 * new props. Dash and size are written as styles without naming a shape, while path and heads go
 * to this shape by its id. Arrowheads, the elbow path and the label button are for arrows alone.
 * The menus share small glyphs that draw each option instead of naming it.
 */
import { ArrowLeftRightIcon, TypeIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { DefaultDashStyle, DefaultSizeStyle, startEditingShapeWithRichText, useEditor } from 'tldraw'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { FloatingToolbarButton } from '../controls.tsx'
import {
  ARROWHEAD_OPTIONS,
  type Arrowhead,
  DASH_OPTIONS,
  LINE_PATH_OPTIONS,
  type LinePath,
  STROKE_SIZE_OPTIONS,
  type StrokeSize,
  type StyleOption,
  shownDash,
} from '../style/style-options.ts'
import { markStyleStep } from '../style/style-step.ts'
import { ArrowheadGlyph, LineStyleGlyph } from './line-glyphs.tsx'
import { applyLinePath, applyShapeProps, applyStyle } from './shape-writers.ts'
import { type ShapeStyleToolbarState, sharedStyleValue } from './toolbar-state.ts'

interface LineControlsProps {
  menuSide: 'bottom' | 'top'
  state: ShapeStyleToolbarState
}

/** The ends of an arrow, and how a line runs. */
export function ShapeLineControls({ menuSide, state }: LineControlsProps) {
  const editor = useEditor()
  // The swap button writes both heads in one call and from this one render, so neither overwrites
  // the value that the other needs.
  const { arrowheadEnd, arrowheadStart, linePath, shape } = state
  // `sharedStyleValue` boils a style down to one value. Null stands for a mixed one, which the
  // colour menus label as such.
  const dash = sharedStyleValue(state.dash)
  const size = sharedStyleValue(state.size)
  // A mixed dash or size has no single value to show, so the whole set is left out, heads and
  // label button included. An undefined value isn't stopped here.
  if (dash === null || size === null) return null
  const { id } = shape
  // Decides on three things below: the arrowhead menus, the elbow path and the label button.
  const isArrow = shape.type === 'arrow'
  return (
    <fieldset aria-label="Line properties" className="contents">
      <span className="canvas-toolbar-separator" />
      {isArrow && arrowheadStart && arrowheadEnd && (
        <>
          <ArrowheadMenu
            isStart
            label="Start style"
            side={menuSide}
            value={arrowheadStart}
            onChange={head =>
              applyShapeProps(editor, id, 'arrow', { arrowheadStart: head }, 'line-arrowhead-start')
            }
          />
          <FloatingToolbarButton
            label="Swap arrowheads"
            onClick={() =>
              applyShapeProps(
                editor,
                id,
                'arrow',
                { arrowheadEnd: arrowheadStart, arrowheadStart: arrowheadEnd },
                'line-swap-arrowheads',
              )
            }
          >
            <ArrowLeftRightIcon aria-hidden strokeWidth={1.5} />
          </FloatingToolbarButton>
          <ArrowheadMenu
            label="End style"
            side={menuSide}
            value={arrowheadEnd}
            onChange={head =>
              applyShapeProps(editor, id, 'arrow', { arrowheadEnd: head }, 'line-arrowhead-end')
            }
          />
        </>
      )}
      <LineStyleMenu
        dash={shownDash(dash)}
        hasElbow={isArrow}
        path={linePath}
        side={menuSide}
        size={size as StrokeSize}
        onDashChange={value => applyStyle(editor, DefaultDashStyle, value)}
        onPathChange={path => applyLinePath(editor, id, path)}
        onSizeChange={value => applyStyle(editor, DefaultSizeStyle, value)}
      />
      {isArrow && (
        <FloatingToolbarButton
          label="Add or edit line label"
          onClick={() => {
            markStyleStep(editor, 'canvas-shape-toolbar:line-label')
            // All of the label is selected, so typing replaces it at once.
            startEditingShapeWithRichText(editor, id, { selectAll: true })
          }}
        >
          <TypeIcon aria-hidden strokeWidth={1.5} />
        </FloatingToolbarButton>
      )}
    </fieldset>
  )
}

/**
 * A button that shows the present head and opens a row of all the others to pick from. Used once
 * for each end of the arrow.
 */
function ArrowheadMenu({
  isStart = false,
  label,
  onChange,
  side,
  value,
}: {
  /**
   * Goes to the glyph on the button as well as to those in the menu, so both are drawn for the
   * same end.
   */
  isStart?: boolean
  label: string
  onChange: (value: Arrowhead) => void
  side: 'bottom' | 'top'
  value: Arrowhead
}) {
  // Held here rather than left to the popover, because a choice has to close it from code.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <FloatingToolbarButton label={label}>
          <ArrowheadGlyph isStart={isStart} value={value} />
        </FloatingToolbarButton>
      </PopoverTrigger>
      <PopoverContent
        aria-label={`${label} menu`}
        className="flex w-auto gap-0.5 p-1"
        side={side}
        sideOffset={10}
      >
        {ARROWHEAD_OPTIONS.map(option => (
          <FloatingToolbarButton
            key={option.value}
            active={option.value === value}
            label={`${label}: ${option.label}`}
            tooltip={option.label}
            onClick={() => {
              onChange(option.value)
              // One head is one choice, so the menu is done. The line style menu has three rows
              // and stays open between choices.
              setIsOpen(false)
            }}
          >
            <ArrowheadGlyph isStart={isStart} value={option.value} />
          </FloatingToolbarButton>
        ))}
      </PopoverContent>
    </Popover>
  )
}

/**
 * Three rows in one popover, for thickness, path and dash. The button shows all three combined, as
 * the line looks now.
 */
function LineStyleMenu({
  dash,
  hasElbow,
  onDashChange,
  onPathChange,
  onSizeChange,
  path,
  side,
  size,
}: {
  /**
   * Already passed through `shownDash`, so it can be compared with the values of the dash options.
   */
  dash: string
  hasElbow: boolean
  onDashChange: (dash: string) => void
  onPathChange: (path: LinePath) => void
  onSizeChange: (size: StrokeSize) => void
  path: LinePath
  side: 'bottom' | 'top'
  size: StrokeSize
}) {
  // A plain line loses the elbow option; an arrow keeps the full list.
  const paths = LINE_PATH_OPTIONS.filter(({ value }) => hasElbow || value !== 'elbow')
  // No open state is passed, so the popover minds itself and several properties can be set in one
  // go.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <FloatingToolbarButton label="Line style">
          <LineStyleGlyph dash={dash} path={path} size={size} />
        </FloatingToolbarButton>
      </PopoverTrigger>
      <PopoverContent
        aria-label="Line style menu"
        className="grid w-auto gap-1 p-1"
        side={side}
        sideOffset={10}
      >
        <GlyphRow
          glyph={value => <LineStyleGlyph size={value} />}
          label="Line thickness"
          options={STROKE_SIZE_OPTIONS}
          value={size}
          onChange={onSizeChange}
        />
        <GlyphRow
          glyph={value => <LineStyleGlyph path={value} />}
          label="Line path"
          options={paths}
          value={path}
          onChange={onPathChange}
        />
        <GlyphRow
          glyph={value => <LineStyleGlyph dash={value} />}
          label="Line style"
          options={DASH_OPTIONS}
          value={dash}
          onChange={onDashChange}
        />
      </PopoverContent>
    </Popover>
  )
}

/**
 * One row of options that exclude each other. The type parameter ties the options to the callback,
 * so a row of paths can't report a thickness.
 */
function GlyphRow<Value extends string>({
  glyph,
  label,
  onChange,
  options,
  value,
}: {
  /**
   * Called once per option with that option's value alone. What the row isn't about, such as the
   * dash in the row of paths, is left to the glyph's defaults.
   */
  glyph: (value: Value) => ReactNode
  label: string
  onChange: (value: Value) => void
  options: readonly StyleOption<Value>[]
  /**
   * Wider than `Value` on purpose of the types: the dash arrives as a plain string. If it equals
   * no option, no button is marked as active.
   */
  value: string
}) {
  return (
    <fieldset aria-label={label} className="flex gap-0.5">
      {options.map(option => (
        <FloatingToolbarButton
          key={option.value}
          active={option.value === value}
          className="w-11"
          label={option.label}
          onClick={() => onChange(option.value)}
        >
          {glyph(option.value)}
        </FloatingToolbarButton>
      ))}
    </fieldset>
  )
}
