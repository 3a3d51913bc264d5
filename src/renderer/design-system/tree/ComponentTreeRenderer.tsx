import {
  Component,
  createElement,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { ComponentNode, ComponentTree } from '../../../shared/design-system/component-tree.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { PortalContainerProvider } from '../../controls/portal-container.tsx'
import { TooltipProvider } from '../../controls/tooltip.tsx'
import { tokensToStyle } from '../design-tokens.ts'
import { COMPONENT_PALETTE } from './component-palette.ts'
import {
  type ComponentInteractionState,
  componentNodeKey,
  parseInteractionState,
  type UpdateInteraction,
  wireComponentInteraction,
} from './interaction.ts'
import { nodeProps } from './node-props.ts'
import { useDesignSystemTokens } from './use-design-system-tokens.ts'

export interface ComponentTreeRendererProps {
  tree: ComponentTree
  /** What people did in it before, as JSON. It is read once. */
  initialInteractionState?: string
  onOutputChange?: (state: ComponentInteractionState) => void
  /** The design-system Task that gives the colours. */
  tabId: string
  workspaceTabs: readonly WorkspaceTab[]
}

/** A tree as a working interface in a box of its own, which nothing in it can leave. */
export function ComponentTreeRenderer({
  initialInteractionState,
  onOutputChange,
  tabId,
  tree,
  workspaceTabs,
}: ComponentTreeRendererProps) {
  const tokens = useDesignSystemTokens(tabId, workspaceTabs)
  const style = useMemo(() => tokensToStyle(tokens), [tokens])
  const [box, setBox] = useState<HTMLElement | null>(null)
  return (
    // `contain` makes it the window of what is positioned `fixed` in it.
    <div
      ref={setBox}
      className="relative size-full overflow-auto bg-background text-foreground text-sm contain-[layout_paint]"
      style={style}
      onClickCapture={openLinkOutside}
    >
      <div className="flex min-h-full min-w-full items-center-safe justify-center-safe p-4">
        {box && (
          <PortalContainerProvider container={box}>
            <TooltipProvider>
              <TreeBoundary>
                <LiveTree
                  box={box}
                  initialState={initialInteractionState}
                  tree={tree}
                  onChange={onOutputChange}
                />
              </TreeBoundary>
            </TooltipProvider>
          </PortalContainerProvider>
        )}
      </div>
    </div>
  )
}

/** The page itself goes nowhere: some addresses would load the whole application anew. */
function openLinkOutside(event: MouseEvent): void {
  const link = (event.target as Element).closest('a')
  if (!link) return
  event.preventDefault()
  if (/^https?:/i.test(link.getAttribute('href') ?? '')) window.open(link.href, '_blank', 'noopener')
}

/** Many controls only work inside of others, and an agent may put them anywhere. */
class TreeBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <p role="alert" className="max-w-sm text-center text-muted-foreground">
        This interface can't be shown: its components don't fit together.
      </p>
    )
  }
}

interface LiveTreeProps {
  box: HTMLElement
  initialState: string | undefined
  onChange: ComponentTreeRendererProps['onOutputChange']
  tree: ComponentTree
}

function LiveTree({ box, initialState, onChange, tree }: LiveTreeProps) {
  const [state, setState] = useState(() => parseInteractionState(initialState))
  // Two changes can come before the tree is drawn again.
  const latest = useRef({ onChange, state })
  latest.current.onChange = onChange
  const update = useCallback<UpdateInteraction>((key, value) => {
    const next = { ...latest.current.state, [key]: value }
    latest.current.state = next
    setState(next)
    latest.current.onChange?.(next)
  }, [])
  const scope = `${useId()}-`
  return drawNode(tree.root, 'root', { box, scope, state, update })
}

interface Drawing {
  box: HTMLElement
  /** Begins every id that the tree gives to an element. */
  scope: string
  state: ComponentInteractionState
  update: UpdateInteraction
}

/** Panels that take the focus when they open. */
const FOCUSING = /^(?:AlertDialog|Dialog|Drawer|Popover|Sheet)Content$/

/** Controls whose element can hold nothing. */
const VOID_TYPES: ReadonlySet<string> = new Set(['AvatarImage', 'Input'])

const textOf = ({ children = [], text = '' }: ComponentNode): string =>
  [text, ...children.map(textOf)].join('')

function drawNode(node: ComponentNode, path: string, drawing: Drawing): ReactNode {
  const { box, scope, state, update } = drawing
  if (node.type === 'Text') {
    const { text, ...props } = nodeProps(node, { content: [], scope })
    const shown = node.text ?? (typeof text === 'string' ? text : '')
    return createElement('span', { ...props, key: path }, shown)
  }
  const Control = COMPONENT_PALETTE.get(node.type)
  if (!Control) return null
  const content = [
    ...(node.text ? [node.text] : []),
    ...(node.children ?? []).map((child, index) => drawNode(child, `${path}.${index}`, drawing)),
  ].filter(part => part !== null)
  const props = nodeProps(node, { content, scope })
  if (FOCUSING.test(node.type)) {
    // One that is open from the start leaves the keyboard where it is.
    props.onOpenAutoFocus = (event: Event) => {
      if (!box.contains(document.activeElement)) event.preventDefault()
    }
  }
  const wired = wireComponentInteraction(state, node, componentNodeKey(node, path), props, update)
  if (VOID_TYPES.has(node.type)) return <Control {...wired} key={path} />
  // It can only hold one text.
  if (node.type === 'Textarea' && content.length > 0) {
    return <Control defaultValue={textOf(node)} {...wired} key={path} />
  }
  return createElement(Control, { ...wired, key: path }, ...content)
}
