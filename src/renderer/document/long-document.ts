import { createExtension } from '@blocknote/core'
import type { ResolvedPos } from 'prosemirror-model'
import { Plugin, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { cursorMove } from '../controls/system-keys.ts'
import { DrawnGroups } from './drawn-groups.ts'
import { FarBlocks } from './far-blocks.ts'

/** From here on it pays to draw only the blocks near the view. */
const LONG_DOCUMENT_BLOCKS = 300

/** Where the outermost blocks begin that a place is in or between. */
const blocksBeside = (place: ResolvedPos): number[] =>
  place.depth > 1 ? [place.before(2)] : [place.pos, place.pos - (place.nodeBefore?.nodeSize ?? 0)]

function drawInGroups(view: EditorView, far: FarBlocks) {
  let groups: DrawnGroups | undefined
  const update = () => {
    const element = view.dom.firstElementChild as HTMLElement | null
    if (groups && element !== groups.element) {
      groups.stop()
      groups = undefined
    }
    const isLong = (view.state.doc.firstChild?.childCount ?? 0) > LONG_DOCUMENT_BLOCKS
    if (!groups && element && isLong) groups = new DrawnGroups(element, near => far.draw(view, near))
    groups?.follow()
  }
  const { hasFocus } = view
  // The editor asks for it between drawing a change and placing the cursor, the last moment to bring both together.
  view.hasFocus = () => {
    const isFocused = hasFocus.call(view)
    update()
    if (groups && isFocused) {
      const { $anchor, $head } = view.state.selection
      for (const end of [$anchor, $head]) {
        for (const place of blocksBeside(end)) groups.prepare(view.nodeDOM(place))
      }
    }
    return isFocused
  }
  // A menu that comes or goes begins all plugins anew, with the same editor.
  const destroy = () => {
    view.hasFocus = hasFocus
    groups?.stop()
  }
  return { destroy, update }
}

/**
 * Whenever React draws anything in the window it reads through all the text that has the keyboard, to bring the cursor
 * back to its place. An editor does that itself, so to React it is no text.
 */
function hideTextFromReact({ dom }: EditorView): void {
  Object.defineProperty(dom, 'contentEditable', { configurable: true, get: () => 'inherit' })
}

/** Leads to the document's first or last place for a cursor. The browser finds none in a group that it leaves out. */
function goToEdge(view: EditorView, event: KeyboardEvent): boolean {
  const [direction, reach] = cursorMove(event) ?? []
  if (reach !== 'documentboundary') return false
  const { doc, selection, tr } = view.state
  const edge = direction === 'forward' ? Selection.atEnd(doc) : Selection.atStart(doc)
  const next = event.shiftKey ? TextSelection.between(selection.$anchor, edge.$head) : edge
  view.dispatch(tr.setSelection(next).scrollIntoView())
  return true
}

/** Writing takes no longer in a long document than in a short one. */
export const longDocument = createExtension(() => {
  const far = new FarBlocks()
  return {
    key: 'longDocument',
    prosemirrorPlugins: [
      far.plugin,
      new Plugin({
        props: { handleKeyDown: goToEdge },
        view(view) {
          hideTextFromReact(view)
          return drawInGroups(view, far)
        },
      }),
    ],
  }
})
