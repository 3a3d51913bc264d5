import { isRecord } from './unknown-values.ts'

/** The panes and splits of a terminal Task. Session ids name the shells that run inside them. */
export interface TerminalLayout {
  version: 1
  activePaneId: string
  root: TerminalLayoutNode
  /** Custom tab titles by session id. */
  titles?: Record<string, string>
}

export type TerminalLayoutNode = TerminalSplit | TerminalPane

export interface TerminalSplit {
  type: 'split'
  id: string
  direction: 'horizontal' | 'vertical'
  sizes: [number, number]
  first: TerminalLayoutNode
  second: TerminalLayoutNode
}

/** Without `tabs` the pane is one terminal, whose session id is the pane's own id. */
export interface TerminalPane {
  type: 'terminal'
  id: string
  tabs?: string[]
  activeTabId?: string
}

export const TERMINAL_LAYOUT_LIMITS = { depth: 8, panes: 8, tabsPerPane: 8, sessions: 16, idLength: 512 }

function isId(value: unknown): value is string {
  return typeof value === 'string' && value.length >= 1 && value.length <= TERMINAL_LAYOUT_LIMITS.idLength
}

/** Checks a stored layout, which may come from an older or a foreign writer. */
export function isTerminalLayout(value: unknown): value is TerminalLayout {
  if (!isRecord(value) || value.version !== 1 || !isId(value.activePaneId)) return false
  const nodeIds = new Set<string>()
  const sessionIds = new Set<string>()
  const paneIds = new Set<string>()

  const isSplit = (node: Record<string, unknown>, depth: number): boolean => {
    const { direction, sizes } = node
    if (direction !== 'horizontal' && direction !== 'vertical') return false
    if (!Array.isArray(sizes) || sizes.length !== 2) return false
    if (!sizes.every(size => typeof size === 'number' && Number.isFinite(size) && size > 0)) return false
    if (Math.abs(sizes[0] + sizes[1] - 100) >= 0.01) return false
    return isNode(node.first, depth + 1) && isNode(node.second, depth + 1)
  }

  const isPane = (node: Record<string, unknown>, id: string): boolean => {
    paneIds.add(id)
    if (paneIds.size > TERMINAL_LAYOUT_LIMITS.panes) return false
    const { tabs, activeTabId } = node
    if (tabs === undefined && activeTabId === undefined) {
      if (sessionIds.has(id)) return false
      sessionIds.add(id)
    } else {
      if (!Array.isArray(tabs) || tabs.length < 1 || tabs.length > TERMINAL_LAYOUT_LIMITS.tabsPerPane)
        return false
      if (!tabs.includes(activeTabId)) return false
      for (const tab of tabs) {
        if (!isId(tab) || sessionIds.has(tab) || (tab !== id && nodeIds.has(tab))) return false
        sessionIds.add(tab)
        // Later nodes may not reuse it: the id would then name a shell and a pane at once.
        nodeIds.add(tab)
      }
    }
    return sessionIds.size <= TERMINAL_LAYOUT_LIMITS.sessions
  }

  const isNode = (node: unknown, depth: number): boolean => {
    if (depth > TERMINAL_LAYOUT_LIMITS.depth || !isRecord(node) || !isId(node.id) || nodeIds.has(node.id))
      return false
    nodeIds.add(node.id)
    if (node.type === 'split') return isSplit(node, depth)
    return node.type === 'terminal' && isPane(node, node.id)
  }

  if (!isNode(value.root, 1) || !paneIds.has(value.activePaneId)) return false
  if (value.titles === undefined) return true
  if (!isRecord(value.titles)) return false
  const titles = Object.entries(value.titles)
  return titles.every(
    ([id, title]) =>
      sessionIds.has(id) && typeof title === 'string' && title !== '' && title === title.trim(),
  )
}

export function terminalLayoutSessionIds(layout: TerminalLayout): string[] {
  const collect = (node: TerminalLayoutNode): string[] =>
    node.type === 'split' ? [...collect(node.first), ...collect(node.second)] : (node.tabs ?? [node.id])
  return collect(layout.root)
}
