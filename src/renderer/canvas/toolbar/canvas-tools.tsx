/*
 * Adds this application's own tools to the canvas kit and changes some of the kit's tools and
 * actions, through one object of overrides. The tools are built in layers: the kit's own are first
 * wrapped and given readable keys, a few are then replaced, and the insert and flow tools are
 * spread in last. Document, Table, Mind map and the cards are no modes to draw in: choosing one
 * calls insertCanvasShape at once. Add and Flow chart do nothing when chosen.
 */
import {
  BrainIcon,
  ComponentIcon,
  FileTextIcon,
  LayersIcon,
  type LucideIcon,
  MousePointer2Icon,
  Table2Icon,
  WorkflowIcon,
} from 'lucide-react'
import type { Editor, TLUiOverrides, TLUiToolItem } from 'tldraw'
import type { CanvasShapeType } from '../../../shared/canvas/shape-props.ts'
import { isMac } from '../../controls/is-mac.ts'
import { focusElementToolbar } from '../element-toolbar/CanvasElementToolbar.tsx'
import { newFlowNodeProps } from '../flow/flow-edges.ts'
import { STANDALONE_COMPONENT } from '../flow/flow-node.ts'
import { insertCanvasShape } from '../insert-shape.ts'
import { unlockToolLockOnSelect } from './toolbar-categories.ts'

const iconOf = (Icon: LucideIcon, strokeWidth = 1.5) => (
  <div className="canvas-tool-icon">
    <Icon aria-hidden size={18} strokeWidth={strokeWidth} />
  </div>
)

/** What "Add" offers beside notes: each is put onto the canvas at once. */
const INSERTED: readonly { icon: LucideIcon; id: string; label: string; type: CanvasShapeType }[] = [
  { icon: FileTextIcon, id: 'corvana-document', label: 'Document', type: 'blocknote' },
  { icon: Table2Icon, id: 'corvana-multi-table', label: 'Table', type: 'multi-table' },
  { icon: BrainIcon, id: 'corvana-mind-map', label: 'Mind map', type: 'mind-elixir' },
]

function insertTools(editor: Editor): Record<string, TLUiToolItem> {
  const tools = INSERTED.map(({ icon, id, label, type }) => [
    id,
    { icon: iconOf(icon), id, label, onSelect: () => void insertCanvasShape(editor, type) },
  ])
  return Object.fromEntries(tools)
}

/** Cards, and the container that holds material for them. */
function flowTools(editor: Editor): Record<string, TLUiToolItem> {
  // Called while the tools are built, this answers the handler. newFlowNodeProps runs inside that
  // handler, so each choice makes its props anew. Without an argument the tab id passed on is
  // undefined.
  const insertCard = (designSystemTabId?: string) => () =>
    void insertCanvasShape(editor, 'flow-node', newFlowNodeProps('prompt', designSystemTabId))
  const tools: TLUiToolItem[] = [
    { icon: iconOf(FileTextIcon), id: 'corvana-flow-text', label: 'Text', onSelect: insertCard() },
    {
      icon: iconOf(ComponentIcon),
      id: 'corvana-flow-component',
      label: 'Component',
      onSelect: insertCard(STANDALONE_COMPONENT),
    },
    {
      icon: iconOf(LayersIcon),
      id: 'corvana-flow-context',
      label: 'Context',
      onSelect: () => void insertCanvasShape(editor, 'context-node'),
    },
    {
      icon: iconOf(WorkflowIcon),
      id: 'corvana-flow-chart',
      label: 'Flow chart',
      meta: { submenuToolIds: ['corvana-flow-text', 'corvana-flow-component', 'corvana-flow-context'] },
      // Choosing this entry inserts nothing. The ids in submenuToolIds have to match those of the
      // three tools above.
      onSelect: () => undefined,
    },
  ]
  // The key is taken from the tool itself, so the two can't differ.
  return Object.fromEntries(tools.map(tool => [tool.id, tool]))
}

/**
 * The kit's item is copied, not changed. kbd has to follow the spread, or the old shortcut would
 * win.
 */
const withoutKey = <Item extends { kbd?: string }>(item: Item) => ({ ...item, kbd: undefined })

/**
 * The kit writes signs that only a Mac's keyboard has. It shows the first of an item's shortcuts, what stands in brackets as
 * it is, and hears all of them: so one that nobody can press goes before them.
 */
export function withKeyNames<Item extends { kbd?: string }>(
  items: Record<string, Item>,
): Record<string, Item> {
  if (isMac) return items
  const named = Object.entries(items).map(([id, item]) => {
    // Take shift+d: shown is shift+d, text becomes [[Shift]]d, and kbd ends as [[Shift]]d,shift+d,
    // so the real shortcut is still heard. An item without kbd gives an empty text that equals
    // shown, and is handed back as it was.
    const [shown = ''] = item.kbd?.split(',') ?? []
    const text = shown.replace(/shift\+|!/, '[[Shift]]').replace('⌫', '[[Backspace]]')
    return [id, text === shown ? item : { ...item, kbd: `${text},${item.kbd}` }]
  })
  return Object.fromEntries(named)
}

/** The kit's actions and tools as this application has them. */
export const canvasUiOverrides: TLUiOverrides = {
  // Grid and tool lock are taken out by name, so the answered actions don't have them.
  actions(editor, { 'toggle-grid': _grid, 'toggle-tool-lock': _toolLock, ...actions }) {
    const { 'adjust-shape-styles': adjust, 'insert-media': insertMedia } = actions
    // Order counts: the later entries replace those of the spread under the same id. Each is
    // guarded, as the kit may not supply that action.
    return {
      ...withKeyNames(actions),
      ...(insertMedia && { [insertMedia.id]: withoutKey(insertMedia) }),
      ...(adjust && { [adjust.id]: { ...adjust, onSelect: () => focusElementToolbar(editor) } }),
    }
  },
  /** Told when such a shape is selected. */
  translations: {
    en: {
      'tool.blocknote': 'Document',
      'tool.context-node': 'Context',
      'tool.dom-component': 'Design',
      'tool.flow-edge': 'Connection',
      'tool.flow-node': 'Card',
      'tool.mind-elixir': 'Mind map',
      'tool.multi-table': 'Table',
      'tool.react-flow': 'Flowchart',
      'tool.todo': 'To-do',
    },
  },
  tools(editor, kitTools) {
    // withKeyNames copies an item together with its wrapped onSelect, so both changes last.
    const tools = withKeyNames(unlockToolLockOnSelect(editor, kitTools))
    const { asset, note, select } = tools
    return {
      ...tools,
      ...(asset && { asset: withoutKey(asset) }),
      ...(note && { note: withoutKey(note) }),
      ...(select && { select: { ...select, icon: iconOf(MousePointer2Icon, 1.55) } }),
      'corvana-add': { icon: 'plus', id: 'corvana-add', label: 'Add', onSelect: () => undefined },
      ...insertTools(editor),
      ...flowTools(editor),
    }
  },
}
