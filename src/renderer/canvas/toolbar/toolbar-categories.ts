/*
 * Sorts the toolbar's tools into four categories and ends the tool lock when certain tools are
 * chosen. The list of shapes serves both: it fills its category and, with frame and text, makes up
 * the set whose handlers unlockToolLockOnSelect wraps.
 */
import type { TLUiToolsContextType } from 'tldraw'

/** A button that shows the tool last chosen of several, and opens the others. */
export interface ToolbarCategory {
  id: 'add' | 'mark' | 'pointer' | 'shapes'
  /**
   * Need not be one of the tools: add starts with corvana-add, which its own list doesn't have.
   */
  defaultTool: string
  tools: readonly string[]
}

export const CANVAS_TOOLBAR_CATEGORIES = {
  pointer: { id: 'pointer', defaultTool: 'select', tools: ['select'] },
  mark: { id: 'mark', defaultTool: 'draw', tools: ['draw', 'highlight', 'eraser', 'laser'] },
  shapes: {
    id: 'shapes',
    defaultTool: 'rectangle',
    tools: [
      'rectangle',
      'ellipse',
      'triangle',
      'diamond',
      'hexagon',
      'oval',
      'rhombus',
      'star',
      'arrow',
      'line',
      'arrow-left',
      'arrow-up',
      'arrow-down',
      'arrow-right',
    ],
  },
  add: {
    id: 'add',
    defaultTool: 'corvana-add',
    tools: ['note', 'corvana-document', 'corvana-multi-table', 'corvana-mind-map', 'corvana-flow-chart'],
  },
} as const satisfies Record<string, ToolbarCategory>

/** These tools make one shape and hand over to Select, whatever was stored. */
const TOOL_LOCK_RESET_TOOL_IDS = new Set<string>(['frame', 'text', ...CANVAS_TOOLBAR_CATEGORIES.shapes.tools])

export function unlockToolLockOnSelect(
  editor: { updateInstanceState: (state: { isToolLocked: boolean }) => unknown },
  tools: TLUiToolsContextType,
): TLUiToolsContextType {
  const unlocked = Object.entries(tools).map(([id, tool]) => {
    // Draw isn't in the set, for example, so its entry passes through as the same object and the
    // lock stays as it was.
    if (!TOOL_LOCK_RESET_TOOL_IDS.has(id)) return [id, tool]
    const onSelect: typeof tool.onSelect = source => {
      // This comes before the kit's handler, so that a rectangle is begun with the lock already
      // off.
      editor.updateInstanceState({ isToolLocked: false })
      tool.onSelect(source)
    }
    return [id, { ...tool, onSelect }]
  })
  return Object.fromEntries(unlocked)
}
