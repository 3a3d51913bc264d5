/*
 * Draws the bar of an embedded shape: its title, which is also the drag handle, and buttons to
 * regenerate, edit and expand. `EmbeddedShapeToolbar` picks where the bar stands: inside the full
 * screen, in the canvas container at the place from `toolbarPlace`, or within the shape if there
 * is no such place. `Toolbar` and `ToolbarTitle` draw the same content in all three cases. State
 * stays with the caller, who gets each press through callbacks.
 */
import {
  FileTextIcon,
  LayersIcon,
  type LucideIcon,
  MaximizeIcon,
  MinimizeIcon,
  MoveIcon,
  PencilIcon,
  RefreshCwIcon,
  Table2Icon,
  WorkflowIcon,
} from 'lucide-react'
import { type PointerEvent, type SyntheticEvent, useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { type Editor, type TLShape, useValue } from 'tldraw'
import { cn } from '../../../controls/cn.ts'
import { FloatingToolbarButton } from '../../controls.tsx'
import { CanvasAiToolbarSlot } from '../../element-toolbar/CanvasAiToolbarSlot.tsx'
import { CanvasElementToolbar } from '../../element-toolbar/CanvasElementToolbar.tsx'
import { moveEmbeddedShape } from './move-embedded-shape.ts'
import { toolbarPlace } from './toolbar-place.ts'

/**
 * The keys are the values that the `icon` prop accepts, so a new entry here widens the prop as
 * well.
 */
const ICONS = {
  context: LayersIcon,
  document: FileTextIcon,
  flow: WorkflowIcon,
  table: Table2Icon,
} satisfies Record<string, LucideIcon>

/** Above the shape where its place on the screen isn't known. */
const FALLBACK_OFFSET = 10
/**
 * Keeps the division by the zoom finite: the bar is enlarged 1000 times at most.
 */
const MIN_ZOOM = 0.001

export interface EmbeddedShapeToolbarProps {
  editor: Editor
  icon: keyof typeof ICONS
  /** Names the handle that the shape is moved by. */
  label: string
  shape: TLShape
  title: string
  /** Called before every button's action. */
  onActivate: (options: { selectShape: boolean }) => void
  /** Called when the handle is pressed, in place of `onActivate`. */
  onSelect?: () => void
  expanded?: boolean
  collapseLabel?: string
  expandLabel?: string
  /** Without it the shape has no full screen. */
  onExpandedChange?: (expanded: boolean) => void
  /**
   * Left out, it follows `editing`: the button can't be pressed while the shape is being edited.
   */
  editDisabled?: boolean
  editIcon?: LucideIcon
  editing?: boolean
  editingLabel?: string
  editLabel?: string
  onEdit?: () => void
  onRegenerate?: () => void
  regenerateDisabled?: boolean
  regenerateLabel?: string
}

/** Stands above a selected shape, or at the top of its full screen. Whoever shows it says when. */
export function EmbeddedShapeToolbar(props: EmbeddedShapeToolbarProps) {
  const { editor, expanded = false, shape } = props
  // No selection counts as alone too; only two or more selected shapes hide the bar.
  const isAlone = useValue('one shape selected', () => editor.getSelectedShapeIds().length <= 1, [editor])
  const place = useValue('toolbar place', () => toolbarPlace(editor, shape.id), [editor, shape.id])
  // Only the fallback needs the zoom. With a place the value stays 1, so zooming causes no render
  // through this hook.
  const zoom = useValue('zoom', () => (place ? 1 : editor.getZoomLevel()), [editor, place])
  // Checked before the selection, so the bar of a full screen stays whatever is selected. The
  // hooks stand above the returns because they must run on each render.
  if (expanded) return <Toolbar {...props} />
  if (!isAlone) return null
  if (!place) {
    // Cancels the scale of the canvas: at zoom 0.5 it is `scale(2)`. The shift is scaled along
    // with the bar, so the gap stays 10 pixels on the screen.
    const transform = `scale(${1 / Math.max(MIN_ZOOM, zoom)}) translateY(calc(-100% - ${FALLBACK_OFFSET}px))`
    return (
      <div className="canvas-embedded-toolbar" style={{ left: 0, top: 0, transform }}>
        <Toolbar {...props} />
      </div>
    )
  }
  // Outside the scaled canvas no counter-scale is needed. The transform centres the bar on the
  // place and puts its lower edge there.
  return createPortal(
    <div
      className="canvas-embedded-toolbar"
      style={{ left: place.x, top: place.y, transform: 'translate(-50%, -100%)' }}
    >
      <Toolbar {...props} />
    </div>,
    editor.getContainer(),
  )
}

function Toolbar(props: EmbeddedShapeToolbarProps) {
  const { editor, expanded = false, onActivate, onEdit, onExpandedChange, onRegenerate, shape } = props
  // `editing` has to come first, as the default of `editDisabled` reads it.
  const { editing = false, editDisabled = editing, editIcon: EditIcon = PencilIcon } = props
  // Activates before it acts, so the action finds the shape selected and an empty `onEdit` still
  // makes a working button.
  const activated = (act: () => void) => () => {
    onActivate({ selectShape: true })
    act()
  }
  // Marks the event on its way up, after the handle has had it, so the canvas doesn't take the
  // press for its own.
  const markHandled = (event: SyntheticEvent) => editor.markEventAsHandled(event)
  const ToggleIcon = expanded ? MinimizeIcon : MaximizeIcon
  const toggleLabel = expanded ? (props.collapseLabel ?? 'Restore') : (props.expandLabel ?? 'Expand')
  return (
    <CanvasElementToolbar
      className="canvas-embedded-toolbar__bar"
      data-corvana-embedded-shape-drag-handle=""
      data-expanded={expanded}
      label={props.title}
      wheelPassthroughEditor={expanded ? undefined : editor}
      // The canvas around it in React hears of them, though the toolbar lies elsewhere on the page.
      onContextMenu={event => event.stopPropagation()}
      onPointerDown={markHandled}
      onPointerUp={markHandled}
    >
      <CanvasAiToolbarSlot
        resetKey={shape.id}
        trailing={
          onExpandedChange && (
            <FloatingToolbarButton label={toggleLabel} onClick={activated(() => onExpandedChange(!expanded))}>
              <ToggleIcon aria-hidden strokeWidth={1.5} />
            </FloatingToolbarButton>
          )
        }
      >
        <ToolbarTitle {...props} />
        {onRegenerate && !expanded && (
          <FloatingToolbarButton
            className="w-auto gap-1.5 px-2"
            disabled={props.regenerateDisabled}
            label={props.regenerateLabel ?? 'Regenerate'}
            onClick={activated(onRegenerate)}
          >
            <RefreshCwIcon aria-hidden strokeWidth={1.5} />
            {props.regenerateLabel ?? 'Regenerate'}
          </FloatingToolbarButton>
        )}
        {onEdit && !expanded && (
          <FloatingToolbarButton
            active={editing}
            className="w-auto gap-1.5 px-2"
            disabled={editDisabled}
            label={editing ? (props.editingLabel ?? 'Editing') : (props.editLabel ?? 'Edit')}
            onClick={activated(onEdit)}
          >
            <EditIcon aria-hidden strokeWidth={1.5} />
            {editing ? (props.editingLabel ?? 'Editing') : (props.editLabel ?? 'Edit')}
          </FloatingToolbarButton>
        )}
      </CanvasAiToolbarSlot>
    </CanvasElementToolbar>
  )
}

/** What the shape is, and the handle that it is moved by. */
function ToolbarTitle(props: EmbeddedShapeToolbarProps) {
  const { editor, expanded = false, icon, label, onActivate, shape, title } = props
  // Without `onSelect` a press on the handle activates the shape like a button does.
  const { onSelect = () => onActivate({ selectShape: true }) } = props
  // Ends the move begun last. It is in a ref because a new render must not lose it.
  const cancelMove = useRef<() => void>(undefined)
  // Looks into the ref only on unmount, so it cancels the move that is running then and not one
  // from the first render.
  useEffect(() => () => cancelMove.current?.(), [])
  const Icon = ICONS[icon]
  const content = (
    <>
      <Icon aria-hidden className="canvas-embedded-toolbar__icon" data-icon={icon} strokeWidth={1.5} />
      {!expanded && <MoveIcon aria-hidden className="canvas-embedded-toolbar__grab" strokeWidth={1.5} />}
      <span className="truncate">{title}</span>
    </>
  )
  // In full screen there is nothing to move, so the title is plain text without a handler.
  if (expanded) return <div className="canvas-embedded-toolbar__title">{content}</div>
  const press = (event: PointerEvent) => {
    // A move that is still open ends before the next begins, so two don't drag the shape at once.
    // The shape is selected before the new move starts.
    cancelMove.current?.()
    onSelect()
    cancelMove.current = moveEmbeddedShape({ editor, event, shape })
  }
  return (
    <button
      aria-label={label}
      className={cn('canvas-embedded-toolbar__title', 'canvas-embedded-toolbar__title--handle')}
      title={label}
      type="button"
      onPointerDown={press}
    >
      {content}
    </button>
  )
}
