import type { Node, ResolvedPos } from 'prosemirror-model'
import { type EditorState, Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView, type NodeView } from 'prosemirror-view'
import { changedPart } from '../../../shared/changed-part.ts'
import { PRINT_HYDRATE, scrollContainerOf } from '../blocks/near-view.ts'
import { changeInPlace } from '../blocks/reading-place.ts'
import { readCursor } from '../read-cursor.ts'
import { isLargeTable } from './large-tables.ts'

/**
 * Most of a large table isn't looked at, and to make all its cells takes longer than to read it. So an empty row stands for
 * each until that comes near the view or the selection.
 */

/** The browser needs a fifth of a second for so many. */
const CELLS_AT_ONCE = 5000
const rowsAtOnce = (row: Node | undefined) => Math.ceil(CELLS_AT_ONCE / Math.max(1, row?.childCount ?? 1))

const FAR_ROW = 'document-far-row'
/** So much above and below what is seen is near, in heights of what scrolls. */
const NEAR = '50% 0px'

const far = new WeakSet<Node>()

function tablesIn(blocks: readonly Node[]): Node[] {
  const tables: Node[] = []
  for (const block of blocks) {
    block.descendants(node => {
      if (node.type.name === 'table') tables.push(node)
      return !node.isTextblock && node.type.name !== 'table'
    })
  }
  return tables
}

/** Of the rows that have come most are left far. Answers those that can't be any longer, as their table has become small. */
function followRows(before: readonly Node[], now: readonly Node[]): readonly Node[] {
  const { end, oldEnd, start } = changedPart(before, now)
  const old = tablesIn(before.slice(start, oldEnd))
  return tablesIn(now.slice(start, end)).flatMap((table, index) => {
    if (!isLargeTable(table)) return table.children.filter(row => far.delete(row))
    const changed = changedPart(old[index]?.children ?? [], table.children)
    const drawn = changed.start + rowsAtOnce(table.firstChild!)
    for (const row of table.children.slice(drawn, changed.end)) far.add(row)
    return []
  })
}

const blocksOf = (document: Node): readonly Node[] => document.firstChild?.children ?? []

function rowAround(place: ResolvedPos): Node | undefined {
  for (let depth = place.depth; depth > 0; depth--) {
    if (place.node(depth).type.name === 'tableRow') return place.node(depth)
  }
  return undefined
}

/** The editor draws anew what has got a mark. */
function markRows(document: Node, rows: ReadonlySet<Node>): DecorationSet {
  const marks: Decoration[] = []
  document.descendants((node, position) => {
    if (rows.has(node)) marks.push(Decoration.node(position, position + node.nodeSize, {}))
    return !node.isTextblock && node.type.name !== 'tableRow'
  })
  return DecorationSet.create(document, marks)
}

export function farRows(): Plugin {
  const rowOf = new WeakMap<Element, Node>()
  /** They are drawn with the next change of the page. */
  const near = new Set<Node>()
  /** Rows that have come near, and are drawn in turns. */
  const waiting = new Set<Element>()

  const drawSome = (view: EditorView) => {
    if (view.isDestroyed) return
    readCursor(view)
    const rows = [...waiting].flatMap(element => rowOf.get(element) ?? [])
    const count = rowsAtOnce(rows[0])
    for (const element of [...waiting].slice(0, count)) waiting.delete(element)
    for (const row of rows.slice(0, count)) if (far.delete(row)) near.add(row)
    view.updateState(view.state)
    if (waiting.size > 0) changeInPlace(view.dom, () => drawSome(view))
  }
  const draw = (view: EditorView, elements: Iterable<Element>) => {
    const isFirst = waiting.size === 0
    for (const element of elements) waiting.add(element)
    if (isFirst && waiting.size > 0) changeInPlace(view.dom, () => drawSome(view))
  }

  /** Rows that are on the page from the next picture on. */
  let added: Element[] = []
  let observer: IntersectionObserver | undefined

  function emptyRow(row: Node): NodeView {
    const dom = document.createElement('tr')
    dom.className = FAR_ROW
    rowOf.set(dom, row)
    added.push(dom)
    return {
      dom,
      destroy: () => observer?.unobserve(dom),
      update(next) {
        rowOf.set(dom, next)
        return far.has(next)
      },
    }
  }

  const follow = (before: readonly Node[], now: readonly Node[]) => {
    for (const row of followRows(before, now)) near.add(row)
  }

  return new Plugin({
    state: {
      init: (_, { doc }) => follow([], blocksOf(doc)),
      apply({ doc, docChanged }, _, before) {
        if (docChanged) follow(blocksOf(before.doc), blocksOf(doc))
      },
    },
    props: {
      // Asked for right before the editor draws.
      decorations({ doc, selection: { $anchor, $head } }: EditorState) {
        for (const row of [rowAround($anchor), rowAround($head)]) if (row && far.delete(row)) near.add(row)
        if (near.size === 0) return null
        const marks = markRows(doc, near)
        near.clear()
        return marks
      },
      nodeViews: {
        // Without an answer the editor draws a row as ever, which the kit's types don't know.
        tableRow: row => (far.has(row) ? emptyRow(row) : (undefined as never)),
      },
    },
    view(view) {
      const ending = new AbortController()
      window.addEventListener(
        PRINT_HYDRATE,
        ({ target }) => {
          if ((target as Element).contains(view.dom)) draw(view, view.dom.querySelectorAll(`.${FAR_ROW}`))
        },
        { capture: true, signal: ending.signal },
      )
      const watch = () => {
        if (added.length === 0 || !view.dom.isConnected) return
        observer ??= new IntersectionObserver(
          entries => {
            const seen = entries.filter(entry => entry.isIntersecting)
            draw(
              view,
              seen.map(entry => entry.target),
            )
          },
          { root: scrollContainerOf(view.dom), rootMargin: NEAR },
        )
        for (const row of added) if (row.isConnected) observer.observe(row)
        added = []
      }
      watch()
      return {
        destroy() {
          ending.abort()
          observer?.disconnect()
          observer = undefined
        },
        update: watch,
      }
    },
  })
}
