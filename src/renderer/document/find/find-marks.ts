/*
 * Keeps the places that a search has found as decorations in the state of an editor plugin. A
 * search hands over its list through a transaction that bears the new marks; until the next one
 * they move along with the text. So the place that is shown can be read back from the marks after
 * the text has changed.
 */
import { createExtension } from '@blocknote/core'
import { Plugin, PluginKey } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import type { DocumentEditor } from '../document-schema.ts'
import type { FoundPlace } from './found-places.ts'

const key = new PluginKey<DecorationSet>('findMarks')

/** So many before and behind the one that is shown. Somebody who looks for "e" reads no further. */
const MARKED = 500

export const findMarks = createExtension(() => ({
  key: 'findMarks',
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: { decorations: state => key.getState(state) },
      state: {
        // New marks replace the old ones outright. Otherwise the old ones are shifted by what the
        // transaction has changed.
        apply: (transaction, marks) =>
          (transaction.getMeta(key) as DecorationSet | undefined) ??
          (transaction.docChanged ? marks.map(transaction.mapping, transaction.doc) : marks),
        init: () => DecorationSet.empty,
      },
    }),
  ],
}))

export function markPlaces(editor: DocumentEditor, places: readonly FoundPlace[], index: number): void {
  const view = editor.prosemirrorView
  if (!view || view.isDestroyed) return
  // With index 700 these are the places 200 to 1199; with index 3 they begin at 0.
  const marks = places.slice(Math.max(0, index - MARKED), index + MARKED).map(place => {
    const isShown = place === places[index]
    const look = { class: isShown ? 'document-found document-found-now' : 'document-found' }
    return Decoration.inline(place.from, place.to, look, { isShown })
  })
  // The marks are no change to the text, so undo must not stop at them.
  const { doc, tr } = view.state
  view.dispatch(tr.setMeta(key, DecorationSet.create(doc, marks)).setMeta('addToHistory', false))
}

/** Where the place that is shown lies by now, whatever was written above it. */
export function shownPlace({ prosemirrorState }: DocumentEditor): FoundPlace | undefined {
  return key.getState(prosemirrorState)?.find(undefined, undefined, spec => spec.isShown)[0]
}
