/*
 * Fills the properties panel for one selected text: position, size, typography, colour, opacity,
 * lock and export. The outer component follows the selection, and the inner one makes a single
 * writer for the shape, which its sections share. What they show is derived from the shape, its
 * geometry and the theme, and size changes take the text's scale into account on their way back.
 * The list buttons are the exception: they command the rich text editor directly and so work only
 * while this text is being edited.
 */
import {
  AlignCenterIcon,
  AlignLeftIcon,
  AlignRightIcon,
  AlignVerticalJustifyCenterIcon,
  AlignVerticalJustifyEndIcon,
  AlignVerticalJustifyStartIcon,
  ListIcon,
  ListOrderedIcon,
} from 'lucide-react'
import { useEffect, useReducer, useRef } from 'react'
import { type Editor, type TLShape, useEditor, useValue } from 'tldraw'
import type { CanvasTextProps } from '../../../shared/canvas/shape-props.ts'
import { Button } from '../../controls/button.tsx'
import { Select, SelectContent, SelectItem, SelectSeparator, SelectTrigger } from '../../controls/select.tsx'
import { resolveColor } from '../style/color-values.ts'
import { paletteOf } from '../style/editor-palette.ts'
import { OptionSelect } from '../style/OptionSelect.tsx'
import { pushRecentColor } from '../style/recent-colors.ts'
import { FONT_WEIGHT_OPTIONS, fontOptionLabel, LIST_ALIGN_REASON } from '../style/style-options.ts'
import { loadSystemFonts } from '../style/system-fonts.ts'
import {
  shapeTextStyleForToolbar,
  type TextStyleChange,
  textScaleOf,
  unscaledTextChange,
} from '../style/text-style.ts'
import { useFontOptions } from '../style/use-font-options.ts'
import { OpacityField } from './ElementPropertiesPanel.tsx'
import { LockSection } from './LockSection.tsx'
import { PositionSection } from './PositionSection.tsx'
import {
  PanelCaption,
  PanelEmptyState,
  PanelGrid,
  PanelIconButton,
  PanelNumber,
  type PanelProps,
  PanelSection,
  PropertiesPanel,
} from './PropertiesPanel.tsx'
import { toOpaqueHex } from './panel-color.ts'
import { ShapeExportControls } from './ShapeExportControls.tsx'
import { type PanelWriter, usePanelWriter } from './use-panel-writer.ts'

/**
 * Narrows tldraw's union of shapes, so that `props` has the fields of a text.
 */
type TextShape = Extract<TLShape, { type: 'text' }>

interface SectionProps {
  text: TextShape
  writer: PanelWriter
}

const LABELS = {
  flipHorizontal: 'Flip text horizontally',
  flipVertical: 'Flip text vertically',
  rotate: 'Rotate text 90°',
  rotation: 'Rotation',
  transforms: 'Text transforms',
  x: 'X position',
  y: 'Y position',
}

export function TextPropertiesPanel({ onClose }: PanelProps) {
  const editor = useEditor()
  // Null when nothing or more than one shape is selected; both cases, like a shape of another
  // type, end in the empty state.
  const shape = useValue('selected text', () => editor.getOnlySelectedShape(), [editor])
  return (
    <PropertiesPanel
      closeLabel="Close text properties panel"
      label="Text properties panel"
      title="Text"
      onClose={onClose}
    >
      {shape?.type === 'text' ? (
        <TextProperties key={shape.id} text={shape} />
      ) : (
        <PanelEmptyState
          detail="The panel stays open and follows the canvas selection."
          title="Select a text box"
        />
      )}
    </PropertiesPanel>
  )
}

/**
 * Mounted with the shape's id as its key, so choosing another text builds the fields anew and no
 * half-typed value carries over.
 */
function TextProperties({ text }: { text: TextShape }) {
  const editor = useEditor()
  const writer = usePanelWriter(text)
  // Also true when a parent is locked. The disabled fieldset then silences every field within it
  // at once, while the lock and export sections stand outside it, so a locked text can still be
  // unlocked and exported.
  const isLocked = useValue('is locked', () => editor.isShapeOrAncestorLocked(text), [editor, text])
  return (
    <>
      <fieldset className="contents" disabled={isLocked}>
        <PositionSection labels={LABELS} shape={text} writer={writer} />
        <LayoutSection text={text} writer={writer} />
        <TypographySection text={text} writer={writer} />
        <PanelSection title="Appearance">
          <PanelCaption>Fill</PanelCaption>
          <PanelGrid>
            <TextColorField text={text} writer={writer} />
            <OpacityField label="Opacity" shape={text} writer={writer} />
          </PanelGrid>
        </PanelSection>
      </fieldset>
      <LockSection name="text" shape={text} />
      <ShapeExportControls id={text.id} />
    </>
  )
}

/** A box that was given a size keeps it. */
function LayoutSection({ text, writer }: SectionProps) {
  const editor = useEditor()
  // Read from the geometry and not from the props, so that a text which sizes itself shows the
  // room it really takes.
  const bounds = useValue('bounds', () => editor.getShapeGeometry(text).bounds, [editor, text])
  // The stored size is unscaled, the shown one scaled. At a scale of 2, a typed width of 300 is
  // stored as 150.
  const scale = textScaleOf(text.props)
  // Setting either dimension turns autoSize off. A new height therefore writes the present width
  // along with it: the stored width need not match what an auto-sized text showed, and the box
  // could jump sideways once that value counts.
  const resize = (props: Partial<CanvasTextProps>, field: string) =>
    writer.change({ props: { autoSize: false, ...props } }, field)
  return (
    <PanelSection title="Layout">
      <PanelCaption>Dimensions</PanelCaption>
      <PanelGrid>
        <PanelNumber
          label="Text box width"
          minimum={1}
          prefix="W"
          value={bounds.w}
          onCommit={value => resize({ w: value / scale }, 'width')}
        />
        <PanelNumber
          label="Text box height"
          minimum={1}
          prefix="H"
          value={bounds.h}
          onCommit={value => resize({ h: value / scale, w: bounds.w / scale }, 'height')}
        />
      </PanelGrid>
    </PanelSection>
  )
}

function TypographySection({ text, writer }: SectionProps) {
  const editor = useEditor()
  const theme = useValue('theme', () => editor.getCurrentTheme(), [editor])
  // Derived from the shape and the theme together, so the theme is watched above and a change of
  // it renders these fields again.
  const shown = shapeTextStyleForToolbar(text, null, theme)
  // Hands the edit and the text's scale to unscaledTextChange before writing. The font family has
  // no size to convert, so it goes to the writer directly.
  const change = (changes: TextStyleChange, field: string) =>
    writer.change({ props: unscaledTextChange(changes, textScaleOf(text.props)) }, field)
  return (
    <PanelSection title="Typography">
      <PanelCaption>Font</PanelCaption>
      <FontSelect value={shown.font} onChange={font => writer.change({ props: { font } }, 'font-family')} />
      <PanelGrid>
        <OptionSelect
          label="Properties panel font weight"
          options={FONT_WEIGHT_OPTIONS}
          value={shown.fontWeight}
          onChange={fontWeight => change({ fontWeight }, 'font-weight')}
        />
        <PanelNumber
          label="Properties panel font size"
          minimum={1}
          prefix="Size"
          value={shown.fontSize}
          onCommit={fontSize => change({ fontSize }, 'font-size')}
        />
      </PanelGrid>
      <PanelCaption>Spacing</PanelCaption>
      <PanelGrid>
        <PanelNumber
          dragStep={0.1}
          label="Line height"
          minimum={0.5}
          prefix="Line"
          value={shown.lineHeight}
          onCommit={lineHeight => change({ lineHeight }, 'line-height')}
        />
        <PanelNumber
          label="Letter spacing"
          minimum={-100}
          prefix="Letter"
          value={shown.letterSpacing}
          onCommit={letterSpacing => change({ letterSpacing }, 'letter-spacing')}
        />
      </PanelGrid>
      <PanelCaption>Alignment</PanelCaption>
      <AlignmentButtons hasList={shown.hasList} text={text} writer={writer} />
      <PanelCaption>Lists</PanelCaption>
      <ListButtons text={text} />
    </PanelSection>
  )
}

function FontSelect({ onChange, value }: { onChange: (font: string) => void; value: string }) {
  const { own, system } = useFontOptions()
  const item = ({ label, value }: { label: string; value: string }) => (
    <SelectItem key={value} value={value}>
      {label}
    </SelectItem>
  )
  // System fonts are requested when the list opens, not when the panel does. The call is not
  // awaited, so the list opens at once, and the separator is left out as long as there are no
  // system fonts. The trigger makes its label from the value itself, so it has a name to show even
  // for a font that is not in the list.
  return (
    <Select value={value} onOpenChange={open => open && void loadSystemFonts()} onValueChange={onChange}>
      <SelectTrigger aria-label="Properties panel font" className="w-full" size="sm">
        <span>{fontOptionLabel(value)}</span>
      </SelectTrigger>
      <SelectContent className="max-h-80">
        {own.map(item)}
        {system.length > 0 && <SelectSeparator />}
        {system.map(item)}
      </SelectContent>
    </Select>
  )
}

/**
 * The values are the ones stored in textAlign; the labels serve as key, spoken name and tooltip.
 */
const HORIZONTAL = [
  { icon: AlignLeftIcon, label: 'Left', value: 'start' },
  { icon: AlignCenterIcon, label: 'Center', value: 'middle' },
  { icon: AlignRightIcon, label: 'Right', value: 'end' },
] as const
/**
 * 'start' and 'end' mean top and bottom here, in verticalAlign, which a list does not restrict.
 */
const VERTICAL = [
  { icon: AlignVerticalJustifyStartIcon, label: 'Top', value: 'start' },
  { icon: AlignVerticalJustifyCenterIcon, label: 'Middle', value: 'middle' },
  { icon: AlignVerticalJustifyEndIcon, label: 'Bottom', value: 'end' },
] as const

/**
 * While the text holds a list, Left is shown as pressed whatever textAlign says, and Center and
 * Right are disabled. The stored value is not touched: a text set to 'middle' shows Left while it
 * has a list and Center again once the list is gone.
 */
function AlignmentButtons({ hasList, text: { props }, writer }: SectionProps & { hasList: boolean }) {
  return (
    <fieldset aria-label="Properties panel text alignment" className="grid grid-cols-6 justify-items-center">
      {HORIZONTAL.map(({ icon: Icon, label, value }) => {
        const isDisabled = hasList && value !== 'start'
        // The reason hangs on the span around the button, so that it can still be read while the
        // button itself is disabled.
        return (
          <span key={label} title={isDisabled ? LIST_ALIGN_REASON : undefined}>
            <PanelIconButton
              active={hasList ? value === 'start' : props.textAlign === value}
              disabled={isDisabled}
              label={label}
              onClick={() => writer.change({ props: { textAlign: value } }, 'text-align')}
            >
              <Icon aria-hidden />
            </PanelIconButton>
          </span>
        )
      })}
      {VERTICAL.map(({ icon: Icon, label, value }) => (
        <PanelIconButton
          key={label}
          active={props.verticalAlign === value}
          label={label}
          onClick={() => writer.change({ props: { verticalAlign: value } }, 'vertical-align')}
        >
          <Icon aria-hidden />
        </PanelIconButton>
      ))}
    </fieldset>
  )
}

/** The text as it is being written. Its commands come with the kit, whose types don't name them. */
interface RichTextWriter {
  /**
   * Commands are looked up by name, so the type cannot promise that a given one exists.
   */
  chain: () => { focus: () => Record<string, () => { run: () => boolean }> }
  isActive: (name: string) => boolean
  /**
   * Needs the very function that was given to `on`, or the listener stays.
   */
  off: (event: string, listener: () => void) => void
  on: (event: string, listener: () => void) => void
}

/**
 * Gives the rich text editor only if this very shape is being edited, and null otherwise, so that
 * the buttons cannot reach into another text.
 */
const writerOf = (editor: Editor, { id }: TextShape) =>
  editor.getEditingShapeId() === id ? (editor.getRichTextEditor() as RichTextWriter | null) : null

/**
 * `command` is the method called on the chain and `type` the name asked of isActive. Both must
 * match what the rich text editor knows.
 */
const LISTS = [
  { command: 'toggleBulletList', icon: ListIcon, label: 'Bulleted list', type: 'bulletList' },
  { command: 'toggleOrderedList', icon: ListOrderedIcon, label: 'Numbered list', type: 'orderedList' },
] as const

function ListButtons({ text }: { text: TextShape }) {
  const editor = useEditor()
  // Only the id is used from the shape, so the id alone is a dependency; edits that replace the
  // shape object do not matter here.
  const writer = useValue('text editor', () => writerOf(editor, text), [editor, text.id])
  // The number is never read. Raising it forces a render, so that isActive is asked again: moving
  // the caret from a list into a plain paragraph changes no prop and would otherwise leave the
  // button pressed. React keeps the dispatch function the same between renders, so `on` and `off`
  // receive one and the same listener.
  const [, followCaret] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    writer?.on('selectionUpdate', followCaret)
    writer?.on('update', followCaret)
    // Runs when editing ends or moves to another editor, and takes the listeners off the one they
    // were added to.
    return () => {
      writer?.off('selectionUpdate', followCaret)
      writer?.off('update', followCaret)
    }
  }, [writer])
  // A click focuses the text and toggles the list in one chain. If the editor has no such command,
  // the optional call ends the chain and nothing runs. Without a writer the buttons are disabled
  // and count as not pressed.
  return (
    <PanelGrid>
      {LISTS.map(({ command, icon: Icon, label, type }) => (
        <Button
          key={type}
          aria-pressed={writer?.isActive(type) ?? false}
          className="aria-pressed:bg-accent"
          disabled={!writer}
          size="sm"
          title={label}
          variant="outline"
          onClick={() => writer?.chain().focus()[command]?.().run()}
          // The caret stays in the text.
          onPointerDown={event => event.preventDefault()}
        >
          <Icon aria-hidden />
          {label}
        </Button>
      ))}
    </PanelGrid>
  )
}

/** The page's own colour field tells of every colour on the way, but not where the way begins and ends. */
const SAME_CHOICE_MS = 1000

/**
 * Shows the colour twice: the swatch as an opaque hex value, the only form assumed to fit a native
 * colour field, and the text beside it exactly as stored, which may be a palette name.
 */
function TextColorField({ text: { props }, writer }: SectionProps) {
  const editor = useEditor()
  const palette = useValue('palette', () => paletteOf(editor), [editor])
  // Minus infinity makes the first gap endless, so the first change always begins a new choice. A
  // ref is enough, since nothing on screen depends on it.
  const lastChange = useRef(Number.NEGATIVE_INFINITY)
  return (
    <div className="canvas-properties__color">
      <input
        aria-label="Text color"
        type="color"
        value={toOpaqueHex(resolveColor(palette, props.color))}
        onChange={event => {
          const color = event.target.value
          // Measured from the previous change, not the first, so a long drag stays one choice as
          // long as it never pauses for a second. Changes at 5000, 5400, 6300 and 7600 ms have
          // gaps of 400, 900 and 1300, so the fourth begins a new choice.
          const isOnTheWay = event.timeStamp - lastChange.current < SAME_CHOICE_MS
          // Has to follow the comparison; set earlier, the gap would be 0 and every change would
          // seem to be on the way.
          lastChange.current = event.timeStamp
          pushRecentColor(color)
          // Only the change that opens a choice carries the name 'text-color'; those that follow
          // within the second pass undefined.
          writer.change({ props: { color } }, isOnTheWay ? undefined : 'text-color')
        }}
      />
      <span className="truncate">{props.color}</span>
    </div>
  )
}
