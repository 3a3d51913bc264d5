/*
 * Pure edits on the binary tree that describes the panes of a terminal Task: splits inside, panes
 * at the leaves, and one or more terminals in each pane. An edit checks its ids and limits first,
 * then copies the nodes from the root down to the changed one, so callers can tell by identity
 * whether anything happened. Closing works upwards: the last terminal takes its pane along, and a
 * pane takes the split above it. Titles lie beside the tree under their terminal's id, so closing
 * has to drop them separately.
 */
import {
  TERMINAL_LAYOUT_LIMITS as LIMITS,
  type TerminalLayout,
  type TerminalLayoutNode,
  type TerminalPane,
  type TerminalSplit,
} from '../../shared/terminal-layout.ts'

/*
 * What the user does with the panes of a terminal Task. An edit that is refused, or that changes nothing, answers the
 * very same layout; a new one keeps every part that wasn't touched.
 */

export const singlePaneTerminalLayout = (id: string): TerminalLayout => ({
  version: 1,
  activePaneId: id,
  root: { type: 'terminal', id },
})

/**
 * The whole string counts towards `LIMITS.idLength`, the task's id included. Splitting a pane or
 * adding a tab is refused when the new id is longer.
 */
export const newTerminalLayoutId = (taskId: string, kind: 'pane' | 'session' | 'split'): string =>
  `${taskId}.${kind}.${crypto.randomUUID()}`

const isId = (id: string): boolean => id.length >= 1 && id.length <= LIMITS.idLength

function terminalPanes(node: TerminalLayoutNode): TerminalPane[] {
  return node.type === 'split' ? [...terminalPanes(node.first), ...terminalPanes(node.second)] : [node]
}

/** From left to right and from top to bottom. */
export const terminalPaneIds = (node: TerminalLayoutNode): string[] =>
  terminalPanes(node).map(pane => pane.id)

/**
 * A pane without `tabs` holds one terminal, which has the pane's own id. Once there is a list,
 * that first terminal can be closed while the pane keeps its id, so a pane's id needn't name an
 * open terminal.
 */
export const paneTerminalIds = (pane: TerminalPane): string[] => pane.tabs ?? [pane.id]

export const paneActiveTerminalId = (pane: TerminalPane): string => pane.activeTabId ?? pane.id

export const allTerminalIds = (node: TerminalLayoutNode): string[] =>
  terminalPanes(node).flatMap(paneTerminalIds)

export const findTerminalPane = (node: TerminalLayoutNode, id: string): TerminalPane | undefined =>
  terminalPanes(node).find(pane => pane.id === id)

/**
 * Every id in use, for checking that a new one is free. A pane's id comes twice while its first
 * terminal is open, so the result is no good for counting.
 */
export function allLayoutNodeIds(node: TerminalLayoutNode): string[] {
  if (node.type === 'terminal') return [node.id, ...paneTerminalIds(node)]
  return [node.id, ...allLayoutNodeIds(node.first), ...allLayoutNodeIds(node.second)]
}

/**
 * Searches depth first. `change` answers a replacement, or undefined to go on looking below the
 * node; what lies inside a replacement isn't visited.
 */
function updateNode(
  node: TerminalLayoutNode,
  change: (node: TerminalLayoutNode) => TerminalLayoutNode | undefined,
): TerminalLayoutNode {
  const changed = change(node)
  if (changed || node.type === 'terminal') return changed ?? node
  const first = updateNode(node.first, change)
  // The second side is searched only if the first came back as the same object, so one changed
  // node ends the search.
  const second = first === node.first ? updateNode(node.second, change) : node.second
  return first === node.first && second === node.second ? node : { ...node, first, second }
}

/** Rebuilds only what leads to the pane. */
export function updateTerminalPane(
  root: TerminalLayoutNode,
  paneId: string,
  change: (pane: TerminalPane) => TerminalLayoutNode,
): TerminalLayoutNode {
  return updateNode(root, node => (node.type === 'terminal' && node.id === paneId ? change(node) : undefined))
}

export function splitTerminalPane(
  layout: TerminalLayout,
  paneId: string,
  direction: TerminalSplit['direction'],
  ids: { paneId: string; splitId: string },
): TerminalLayout {
  const { root } = layout
  const known = allLayoutNodeIds(root)
  // A new id must be unused by panes, splits and terminals alike, because nodes and terminals are
  // looked up by id alone.
  const isNew = (id: string) => isId(id) && !known.includes(id)
  if (
    terminalPaneIds(root).length >= LIMITS.panes ||
    allTerminalIds(root).length >= LIMITS.sessions ||
    !findTerminalPane(root, paneId) ||
    !isNew(ids.paneId) ||
    !isNew(ids.splitId) ||
    ids.paneId === ids.splitId
  ) {
    return layout
  }
  // The old pane stays first, at the left or the top, with its tabs. The new one has no `tabs`, so
  // its id also names its first terminal.
  const split = (first: TerminalPane): TerminalSplit => ({
    type: 'split',
    id: ids.splitId,
    direction,
    sizes: [50, 50],
    first,
    second: { type: 'terminal', id: ids.paneId },
  })
  return { ...layout, activePaneId: ids.paneId, root: updateTerminalPane(root, paneId, split) }
}

export function addTerminalToPane(layout: TerminalLayout, paneId: string, sessionId: string): TerminalLayout {
  const { root } = layout
  const pane = findTerminalPane(root, paneId)
  if (
    !pane ||
    paneTerminalIds(pane).length >= LIMITS.tabsPerPane ||
    allTerminalIds(root).length >= LIMITS.sessions ||
    !isId(sessionId) ||
    allLayoutNodeIds(root).includes(sessionId)
  ) {
    return layout
  }
  // Writes out the list that a pane with one terminal leaves implied: adding `s` to a bare pane
  // `a` gives the tabs `a`, `s`, with `s` open.
  const add = (pane: TerminalPane): TerminalPane => ({
    ...pane,
    activeTabId: sessionId,
    tabs: [...paneTerminalIds(pane), sessionId],
  })
  return { ...layout, activePaneId: paneId, root: updateTerminalPane(root, paneId, add) }
}

export function activateTerminalInPane(
  layout: TerminalLayout,
  paneId: string,
  sessionId: string,
): TerminalLayout {
  const pane = findTerminalPane(layout.root, paneId)
  if (!pane || !paneTerminalIds(pane).includes(sessionId)) return layout
  // The tab is already open in its pane, so at most the active pane changes.
  if (paneActiveTerminalId(pane) === sessionId) return focusTerminalPane(layout, paneId)
  const activate = (pane: TerminalPane): TerminalPane => ({
    ...pane,
    activeTabId: sessionId,
    tabs: paneTerminalIds(pane),
  })
  return { ...layout, activePaneId: paneId, root: updateTerminalPane(layout.root, paneId, activate) }
}

export function focusTerminalPane(layout: TerminalLayout, paneId: string): TerminalLayout {
  if (layout.activePaneId === paneId || !findTerminalPane(layout.root, paneId)) return layout
  return { ...layout, activePaneId: paneId }
}

export function setTerminalTitle(layout: TerminalLayout, sessionId: string, text: string): TerminalLayout {
  // Trimmed before it is compared, so that a name differing only in outer spaces counts as
  // unchanged, and one of nothing but spaces as empty.
  const title = text.trim()
  const isKnown = allTerminalIds(layout.root).includes(sessionId)
  if (!isKnown || !title || layout.titles?.[sessionId] === title) return layout
  return { ...layout, titles: { ...layout.titles, [sessionId]: title } }
}

export function dropTerminalTitles(layout: TerminalLayout, sessionIds: readonly string[]): TerminalLayout {
  const { titles, ...rest } = layout
  const kept = Object.entries(titles ?? {}).filter(([id]) => !sessionIds.includes(id))
  // Equal counts mean that none of these terminals had a title. When no title is left, the
  // `titles` key goes too.
  if (kept.length === Object.keys(titles ?? {}).length) return layout
  return kept.length > 0 ? { ...rest, titles: Object.fromEntries(kept) } : rest
}

export function resizeTerminalSplit(
  layout: TerminalLayout,
  splitId: string,
  sizes: readonly [number, number],
): TerminalLayout {
  // Zero, negative, NaN and infinite sizes stop here, before they could spoil the division below.
  if (!sizes.every(size => Number.isFinite(size) && size > 0)) return layout
  const [first, second] = sizes
  // Turns any two sizes into percentages of their sum: 300 and 100 become 75 and 25.
  const share = (size: number) => (size / (first + second)) * 100
  const root = updateNode(layout.root, node =>
    node.type === 'split' && node.id === splitId
      ? { ...node, sizes: [share(first), share(second)] }
      : undefined,
  )
  return root === layout.root ? layout : { ...layout, root }
}

interface PaneRemoval {
  /**
   * What stands in the node's place afterwards; null if the node was itself the removed pane.
   */
  node: TerminalLayoutNode | null
  removed: boolean
  /** The pane that stands where the removed one was. */
  promotedPaneId?: string
}

export function removeTerminalPaneNode(node: TerminalLayoutNode, paneId: string): PaneRemoval {
  if (node.type === 'terminal') {
    return node.id === paneId ? { node: null, removed: true } : { node, removed: false }
  }
  for (const side of ['first', 'second'] as const) {
    const removal = removeTerminalPaneNode(node[side], paneId)
    if (!removal.removed) continue
    // The pane was further down and something is left on this side, so only this side is replaced.
    // The spread carries `promotedPaneId` up unchanged.
    if (removal.node) return { ...removal, node: { ...node, [side]: removal.node } }
    // This side was the pane itself. A split needs two sides, so the other one takes its place,
    // and its first pane is promoted. Removing `b` from a split of `a` and (`b`, `c`) turns the
    // inner split into `c` and keeps the outer one.
    const other = side === 'first' ? node.second : node.first
    return { node: other, promotedPaneId: terminalPaneIds(other)[0], removed: true }
  }
  return { node, removed: false }
}

/** Null when it was the last one: the Task closes instead. */
export function closeTerminalPane(layout: TerminalLayout, paneId: string): TerminalLayout | null {
  const pane = findTerminalPane(layout.root, paneId)
  if (!pane) return layout
  const { node, promotedPaneId } = removeTerminalPaneNode(layout.root, paneId)
  if (!node) return null
  const left = terminalPaneIds(node)
  // The active pane changes only if it was the one removed.
  const activePaneId = left.includes(layout.activePaneId)
    ? layout.activePaneId
    : (promotedPaneId ?? (left[0] as string))
  return dropTerminalTitles({ ...layout, activePaneId, root: node }, paneTerminalIds(pane))
}

/** Null when it was the last one. */
export function closeTerminal(
  layout: TerminalLayout,
  paneId: string,
  sessionId: string,
): TerminalLayout | null {
  const pane = findTerminalPane(layout.root, paneId)
  const ids = pane ? paneTerminalIds(pane) : []
  const index = ids.indexOf(sessionId)
  if (!pane || index === -1) return layout
  const tabs = ids.filter(id => id !== sessionId)
  // With the closed tab taken out, its old index points at the tab that stood to its right.
  // Closing y in x, y, z gives z; closing z finds nothing at index 2 and falls back to y.
  const neighbour = tabs[index] ?? tabs.at(-1)
  if (neighbour === undefined) return closeTerminalPane(layout, paneId)
  const active = paneActiveTerminalId(pane)
  // Closing a tab in the background leaves the open one as it is.
  const activeTabId = active === sessionId ? neighbour : active
  const root = updateTerminalPane(layout.root, paneId, pane => ({ ...pane, activeTabId, tabs }))
  return dropTerminalTitles({ ...layout, root }, [sessionId])
}
