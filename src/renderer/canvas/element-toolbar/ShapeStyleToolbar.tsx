/*
 * Draws the bar for the selected shape and decides which controls belong in it, by the type of the
 * shape and whether it is locked. `ShapeStyleToolbar` derives the state from the editor and hands
 * it to `Toolbar`, which is mounted anew for each shape and passes the state on to the controls.
 * Those write to the editor, and the changed state comes back by the same way. Position and side
 * come from two hooks, and a ref tells the position hook to hold still after a font was chosen.
 */
import { Settings2Icon } from 'lucide-react'
import { type PointerEvent, useCallback, useEffect, useRef } from 'react'
import { DefaultDashStyle, DefaultFontStyle, type TLShapeId, useEditor, useValue } from 'tldraw'
import { FloatingToolbarButton } from '../controls.tsx'
import { roundToText } from '../style/numeric-input.ts'
import { MEDIA_SHAPE_TYPES } from '../style/style-options.ts'
import { ValueScrubber } from '../style/ValueScrubber.tsx'
import { CanvasAiToolbarSlot } from './CanvasAiToolbarSlot.tsx'
import { CanvasElementToolbar } from './CanvasElementToolbar.tsx'
import { FrameToolbarControls } from './FrameToolbarControls.tsx'
import { ImageToolbarControls } from './ImageToolbarControls.tsx'
import { ShapeLineControls } from './LineToolbarControls.tsx'
import { ShapeColorMenus } from './ShapeColorMenus.tsx'
import { applyShapeProps, applyShapeTextProperty, applyStyle, resizeShapeTo } from './shape-writers.ts'
import { TextToolbarControls } from './TextToolbarControls.tsx'
import { type ShapeStyleToolbarState, shapeStyleToolbarState, sharedStyleValue } from './toolbar-state.ts'
import { useToolbarPosition, useToolbarSide } from './use-toolbar-position.ts'
import '../style/style.css'

/** Which panel of properties is open beside the canvas, and how the bar opens one. Without a callback there is none. */
export interface ShapeStyleToolbarProps {
  /**
   * The panels are owned outside. The bar reports the wanted state and shows what it is given.
   */
  elementPropertiesOpen?: boolean
  framePropertiesOpen?: boolean
  onElementPropertiesOpenChange?: (open: boolean) => void
  onFramePropertiesOpenChange?: (open: boolean) => void
  onTextPropertiesOpenChange?: (open: boolean) => void
  textPropertiesOpen?: boolean
}

/** Colours, lines, type and size of the selected shape, right above it. */
export function ShapeStyleToolbar(props: ShapeStyleToolbarProps) {
  const editor = useEditor()
  const state = useValue('shape style toolbar', () => shapeStyleToolbarState(editor), [editor])
  // Runs before the check for null below, because hooks must be called at each render.
  useSolidDash(state)
  // The key gives another shape a fresh bar: an open menu, a half-written alt text or a held
  // position doesn't pass to it.
  return state && <Toolbar key={state.shape.id} {...props} state={state} />
}

/** Strokes that were drawn by hand in another program look like all others here. Nobody did this, so nobody undoes it. */
function useSolidDash(state: ShapeStyleToolbarState | null): void {
  const editor = useEditor()
  const id = state?.shape.id
  // Looks for one shared value. A mixed dash yields null and is left alone, even if `draw` is part
  // of the mix.
  const isHandDrawn = sharedStyleValue(state?.dash) === 'draw'
  useEffect(() => {
    if (!id || !isHandDrawn || !editor.isIn('select')) return
    // Once written, the dash is no longer `draw`, so the effect doesn't set itself off again.
    // Ignoring the history keeps this change from becoming a step of its own for undo.
    editor.run(() => editor.setStyleForSelectedShapes(DefaultDashStyle, 'solid'), { history: 'ignore' })
  }, [editor, id, isHandDrawn])
}

/**
 * Shapes without the width and height fields. A frame has its ratio menu instead, and an image its
 * own tools.
 */
const WITHOUT_SIZE = ['text', 'note', 'frame', 'arrow', 'line', 'image']

function Toolbar({ state, ...panels }: ShapeStyleToolbarProps & { state: ShapeStyleToolbarState }) {
  const editor = useEditor()
  const box = useRef<HTMLDivElement>(null)
  // Menus get the opposite of this: `top` here opens them to the bottom, anything else to the top.
  const side = useToolbarSide()
  // A font that was just chosen may make the text larger: the bar shouldn't run away from the pointer.
  const isHeld = useRef(false)
  // The callback reads a ref, so it can stay the same function and still report the latest value.
  // Setting the ref causes no render.
  useToolbarPosition(
    box,
    useCallback(() => isHeld.current, []),
  )
  const { isLocked, type } = state.shape
  const id: TLShapeId = state.shape.id
  // Gates colours, lines and text. The frame controls aren't behind it, because a locked frame
  // needs its unlock button, and the settings buttons stay for locked shapes, too.
  const isStyled = !isLocked && !MEDIA_SHAPE_TYPES.includes(type)

  return (
    <div ref={box} className="canvas-shape-toolbar">
      <CanvasElementToolbar label="Shape style toolbar" wheelPassthroughEditor={editor}>
        <CanvasAiToolbarSlot resetKey={id}>
          {isStyled && <ShapeColorMenus menuSide={side === 'top' ? 'bottom' : 'top'} state={state} />}
          {isStyled && (type === 'arrow' || type === 'line') && (
            <ShapeLineControls menuSide={side === 'top' ? 'bottom' : 'top'} state={state} />
          )}
          {isStyled && (type === 'text' || type === 'note') && (
            <TextToolbarControls
              {...state.text}
              onApplyFont={font => {
                // Set before the font is written, so that it already holds when the new text size
                // arrives. It isn't reset here: it lasts until the bar is mounted for another
                // shape.
                isHeld.current = true
                // A note's font is written into its own props by id, a text's font as a style.
                if (type === 'note')
                  applyShapeProps(editor, id, 'note', { font: font as 'draw' }, 'note-font')
                else applyStyle(editor, DefaultFontStyle, font)
              }}
              onApplyTextProperty={(change, action) => applyShapeTextProperty(editor, id, change, action)}
            />
          )}
          {type === 'frame' && (
            <FrameToolbarControls
              frame={state.shape}
              isPropertiesOpen={panels.framePropertiesOpen}
              menuSide={side === 'top' ? 'bottom' : 'top'}
              onPropertiesOpenChange={panels.onFramePropertiesOpenChange}
            />
          )}
          {type === 'image' && !isLocked && <ImageToolbarControls shapeId={id} />}
          {!isLocked && !WITHOUT_SIZE.includes(type) && <SizeFields state={state} />}
          {type !== 'text' && type !== 'frame' && (
            <PanelButton
              isOpen={panels.elementPropertiesOpen}
              label="Element settings"
              onOpenChange={panels.onElementPropertiesOpenChange}
            />
          )}
          {type === 'text' && (
            <PanelButton
              isOpen={panels.textPropertiesOpen}
              label="Text settings"
              onOpenChange={panels.onTextPropertiesOpenChange}
            />
          )}
        </CanvasAiToolbarSlot>
      </CanvasElementToolbar>
    </div>
  )
}

/**
 * Two fields that each resize along one axis. The minimum of 0.01 keeps a shape from being set to
 * no width or height at all.
 */
function SizeFields({ state: { height, shape, width } }: { state: ShapeStyleToolbarState }) {
  const editor = useEditor()
  return (
    <>
      <ValueScrubber
        className="w-18"
        formatValue={roundToText}
        label="Width"
        minimum={0.01}
        prefix="W"
        value={width}
        onCommit={value => resizeShapeTo(editor, shape.id, 'w', value)}
      />
      <ValueScrubber
        className="w-18"
        formatValue={roundToText}
        label="Height"
        minimum={0.01}
        prefix="H"
        value={height}
        onCommit={value => resizeShapeTo(editor, shape.id, 'h', value)}
      />
    </>
  )
}

/**
 * Opens and closes a panel of properties, for a pointer and for the keyboard alike. A press with
 * the pointer toggles on `pointerdown`, and the click that follows has a `detail` of 1 or more and
 * is ignored. A click from the keyboard has a `detail` of 0 and toggles by itself. Without that
 * check one press of the mouse would open the panel and close it again.
 */
export function PanelButton({
  isOpen = false,
  label,
  onOpenChange,
}: {
  isOpen?: boolean
  label: string
  onOpenChange?: (open: boolean) => void
}) {
  // Without a callback there is no panel to open, so the button is left out.
  if (!onOpenChange) return null
  return (
    <FloatingToolbarButton
      active={isOpen}
      label={label}
      onClick={event => {
        // The keyboard presses without a pointer.
        if (event.detail === 0) onOpenChange(!isOpen)
      }}
      onPointerDown={(event: PointerEvent) => {
        // Keeps the press from moving the focus to the button. The click still comes, which is why
        // it has to be told apart above.
        event.preventDefault()
        // Asks for the opposite of what was last rendered. The button itself remembers nothing, so
        // it changes its look when the owner passes a new `isOpen`.
        onOpenChange(!isOpen)
      }}
    >
      <Settings2Icon aria-hidden strokeWidth={1.5} />
    </FloatingToolbarButton>
  )
}
