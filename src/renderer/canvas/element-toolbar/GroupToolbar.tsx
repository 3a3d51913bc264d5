/*
 * Puts a bar above several selected shapes or above one group, with buttons that run the kit's own
 * actions. The mode comes from the selection while the select tool is idle, and without a mode
 * nothing is drawn. The anchor function measures the bar in the DOM and moves the box that the kit
 * places it by, so the bar keeps clear of panels and tools. The controls sit in the AI slot, which
 * takes them away while a prompt is typed and mounts them anew afterwards.
 */
import {
  AlignCenterHorizontalIcon,
  AlignCenterVerticalIcon,
  AlignEndHorizontalIcon,
  AlignEndVerticalIcon,
  AlignHorizontalSpaceAroundIcon,
  AlignStartHorizontalIcon,
  AlignStartVerticalIcon,
  AlignVerticalSpaceAroundIcon,
  GroupIcon,
  type LucideIcon,
  UngroupIcon,
} from 'lucide-react'
import { useCallback, useState } from 'react'
import { Box, type Editor, TldrawUiContextualToolbar, useActions, useEditor, useValue } from 'tldraw'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { FloatingToolbarButton } from '../controls.tsx'
import { aboveTools, coveredEdges } from '../covered-edges.ts'
import { CanvasAiToolbarSlot } from './CanvasAiToolbarSlot.tsx'
import { CanvasElementToolbar } from './CanvasElementToolbar.tsx'
import { groupToolbarMode } from './group-toolbar-mode.ts'
import { PanelButton } from './ShapeStyleToolbar.tsx'

interface ToolbarAction {
  icon: LucideIcon
  /** Of the kit's action. */
  id: string
  /**
   * Serves as both the accessible name and the title of the menu item, which shows just an icon.
   */
  label: string
}

// The icons are named after the line that they show, the actions after the direction in which shapes move.
const ALIGN_ACTIONS: readonly ToolbarAction[] = [
  { icon: AlignStartVerticalIcon, id: 'align-left', label: 'Align left' },
  { icon: AlignCenterVerticalIcon, id: 'align-center-horizontal', label: 'Align center horizontally' },
  { icon: AlignEndVerticalIcon, id: 'align-right', label: 'Align right' },
  { icon: AlignStartHorizontalIcon, id: 'align-top', label: 'Align top' },
  { icon: AlignCenterHorizontalIcon, id: 'align-center-vertical', label: 'Align center vertically' },
  { icon: AlignEndHorizontalIcon, id: 'align-bottom', label: 'Align bottom' },
]
/**
 * Two entries, so their menu is one row of two columns.
 */
const DISTRIBUTE_ACTIONS: readonly ToolbarAction[] = [
  { icon: AlignHorizontalSpaceAroundIcon, id: 'distribute-horizontal', label: 'Distribute horizontally' },
  { icon: AlignVerticalSpaceAroundIcon, id: 'distribute-vertical', label: 'Distribute vertically' },
]

export interface GroupToolbarProps {
  isPropertiesOpen: boolean
  /**
   * Takes no argument: the wanted state that the button passes along is dropped, and the owner of
   * the panel flips its own.
   */
  onToggleProperties: () => void
}

/**
 * The gap in pixels between the bar and whatever it has to keep clear of.
 */
const EDGE = 8

/** The top edge of the selection, moved aside and up as far as the bar would lie under a panel or the tools. */
function groupToolbarAnchor(editor: Editor): Box | undefined {
  const bounds = editor.getSelectionScreenBounds()
  if (!bounds) return undefined
  const bar = editor.getContainer().querySelector<HTMLElement>('.canvas-group-toolbar')
  // Half the bar and the gap: the least distance from its middle to an edge. Before the bar is in
  // the DOM its width counts as 0, which leaves a room of 8.
  const room = (bar?.offsetWidth ?? 0) / 2 + EDGE
  const view = editor.getViewportScreenBounds()
  const covered = coveredEdges(editor)
  // The left and right ends of the strip that no panel covers, in screen coordinates.
  const [first, last] = [view.x + covered.left, view.maxX - covered.right]
  // A selection whose middle lies under a panel or outside the view isn't followed to the edge:
  // the bar stays with it.
  const isSeen = bounds.midX > first && bounds.midX < last
  // With a strip from 0 to 900 and a bar 200 wide, room is 108. A selection with its middle at 880
  // gets 792, so the bar ends at 892. In a strip too narrow for the bar the outer `max` wins and
  // the left edge is the one kept clear.
  const middle = isSeen ? Math.max(first + room, Math.min(bounds.midX, last - room)) : bounds.midX
  // The height is handed over relative to the view and with the gap taken off, then both are added
  // back. With the view at 50 and the selection at 300 that is 242 going in, and 300 again if it
  // comes back unchanged.
  const top = view.y + aboveTools(editor, bounds.y - view.y - EDGE) + EDGE
  // The width stays that of the selection and the box is shifted as a whole, so its middle is the
  // one worked out above. No height, because the bar goes by the top edge alone.
  return new Box(middle - bounds.w / 2, top, bounds.w, 0)
}

/** Stands above several selected shapes, or above one group. */
export function GroupToolbar({ isPropertiesOpen, onToggleProperties }: GroupToolbarProps) {
  const editor = useEditor()
  // Leaving the idle state, as a drag does, gives undefined and takes the bar away until the tool
  // is idle again.
  const mode = useValue(
    'group toolbar',
    () => (editor.isIn('select.idle') ? groupToolbarMode(editor.getSelectedShapes()) : undefined),
    [editor],
  )
  // Joined into one string, so that the same selection compares as equal and a different one
  // closes the prompt.
  const resetKey = useValue('selection', () => editor.getSelectedShapeIds().join(), [editor])
  const anchor = useCallback(() => groupToolbarAnchor(editor), [editor])
  // Has to stay below the hooks, which must run in the same order at each render.
  if (!mode) return null
  const isMulti = mode === 'multi'
  // The key mounts a new bar when the mode changes, so an open prompt or a remembered menu choice
  // doesn't carry over from a group to a multiple selection.
  return (
    <TldrawUiContextualToolbar
      key={mode}
      className="canvas-floating-toolbar"
      getSelectionBounds={anchor}
      label={isMulti ? 'Multi-select actions' : 'Ungroup'}
    >
      <CanvasElementToolbar className="canvas-group-toolbar" label={isMulti ? '多选操作' : '解除分组'}>
        <CanvasAiToolbarSlot resetKey={resetKey}>
          <GroupActionButton mode={isMulti ? 'group' : 'ungroup'} />
          {isMulti && (
            <>
              <ToolbarActionMenu actions={ALIGN_ACTIONS} label="Align" />
              <ToolbarActionMenu actions={DISTRIBUTE_ACTIONS} label="Distribute" />
            </>
          )}
          <PanelButton isOpen={isPropertiesOpen} label="Element settings" onOpenChange={onToggleProperties} />
        </CanvasAiToolbarSlot>
      </CanvasElementToolbar>
    </TldrawUiContextualToolbar>
  )
}

function GroupActionButton({ mode }: { mode: 'group' | 'ungroup' }) {
  // The mode is also the id of the kit's action. If the kit has no action by that id, the press
  // does nothing.
  const actions = useActions()
  const [Icon, label] = mode === 'group' ? [GroupIcon, 'Group'] : [UngroupIcon, 'Ungroup']
  return (
    <FloatingToolbarButton
      className="w-auto gap-1.5 px-2"
      label={label}
      onClick={() => void actions[mode]?.onSelect('toolbar')}
    >
      <Icon aria-hidden strokeWidth={1.5} />
      {label}
    </FloatingToolbarButton>
  )
}

function ToolbarActionMenu({ actions, label }: { actions: readonly ToolbarAction[]; label: string }) {
  const kitActions = useActions()
  // The button shows the action chosen last, at first the head of the list, which therefore must
  // not be empty. The choice is forgotten when the menu unmounts, for example while the AI prompt
  // is open.
  const [last, setLast] = useState(actions[0]!)
  // Six alignments make two rows of three, two distributions a single row of two.
  const columns = Math.min(actions.length, 3)
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <FloatingToolbarButton label={label}>
          <last.icon aria-hidden strokeWidth={1.5} />
        </FloatingToolbarButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="center"
        className="grid min-w-0 gap-0.5"
        sideOffset={8}
        style={{ gridTemplateColumns: `repeat(${columns}, 32px)` }}
      >
        {actions.map(action => (
          <DropdownMenuItem
            key={action.id}
            aria-label={action.label}
            className="size-8 justify-center p-0"
            title={action.label}
            onSelect={() => {
              setLast(action)
              void kitActions[action.id]?.onSelect('toolbar')
            }}
          >
            <action.icon aria-hidden strokeWidth={1.5} />
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
