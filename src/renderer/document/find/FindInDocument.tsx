import { TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { FindBar } from '../../surface/FindBar.tsx'
import type { DocumentEditor } from '../document-schema.ts'
import { markPlaces, shownPlace } from './find-marks.ts'
import { type FoundPlace, findPlaces } from './found-places.ts'
import './find.css'

/** After what is written meanwhile, not with each letter. */
const SEARCH_AGAIN_MS = 200
/** What comes into view gets its real height, which moves what is below. */
const SETTLING_FRAMES = 12

interface FindInDocumentProps {
  container: RefObject<HTMLElement | null>
  editor: DocumentEditor
  /** Another number each time that the user asks for the bar. */
  request: number
  onClose: () => void
}

interface Found {
  index: number
  places: readonly FoundPlace[]
}

/** Finds a text in a document. Who closes it goes on writing at what was found. */
export function FindInDocument({ container, editor, onClose, request }: FindInDocumentProps) {
  const [query, setQuery] = useState('')
  const [{ index, places }, setFound] = useState<Found>({ index: 0, places: [] })
  const stopScrolling = useRef(() => {})

  const goTo = useCallback(
    (all: readonly FoundPlace[], next: number) => {
      const view = editor.prosemirrorView
      const place = all[next]
      setFound({ index: next, places: all })
      markPlaces(editor, all, next)
      stopScrolling.current()
      if (!place) return
      // The cursor unfolds the headings around it, and has a far part of a long text drawn.
      const { doc, tr } = view.state
      view.dispatch(tr.setSelection(TextSelection.create(doc, place.from)))
      stopScrolling.current = bringIntoView(view, place.from, container.current!)
    },
    [container, editor],
  )

  useEffect(() => {
    const view = editor.prosemirrorView
    const first = findPlaces(view.state.doc, query)
    // Whoever types on stays where the first letters have led him.
    const start = shownPlace(editor)?.from ?? topPlace(view, container.current!)
    const next = first.findIndex(place => place.from >= start)
    goTo(first, next === -1 ? Math.max(0, first.length - 1) : next)
    let timer: ReturnType<typeof setTimeout> | undefined
    const stopFollowing = editor.onChange(() => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        const now = findPlaces(view.state.doc, query)
        const same = now.findIndex(place => place.from >= (shownPlace(editor)?.from ?? 0))
        const at = same === -1 ? Math.max(0, now.length - 1) : same
        setFound({ index: at, places: now })
        markPlaces(editor, now, at)
      }, SEARCH_AGAIN_MS)
    })
    return () => {
      clearTimeout(timer)
      stopFollowing?.()
    }
  }, [container, editor, goTo, query])

  useEffect(
    () => () => {
      stopScrolling.current()
      markPlaces(editor, [], 0)
    },
    [editor],
  )

  const close = () => {
    const view = editor.prosemirrorView
    // What the user sees marked: the list may be of a moment before.
    const place = shownPlace(editor)
    if (place) {
      const { doc, tr } = view.state
      view.dispatch(tr.setSelection(TextSelection.create(doc, place.from, place.to)))
    }
    onClose()
    view.focus()
  }
  return (
    <FindBar
      count={places.length}
      index={index}
      label="Find in document"
      query={query}
      request={request}
      onClose={close}
      onQuery={setQuery}
      onStep={by => goTo(places, (index + by + places.length) % places.length)}
    />
  )
}

/** The search goes on from where the user reads. */
function topPlace(view: EditorView, container: HTMLElement): number {
  if (container.scrollTop === 0) return 0
  const { left } = view.dom.getBoundingClientRect()
  const { top } = container.getBoundingClientRect()
  return view.posAtCoords({ left: left + 60, top: top + 4 })?.pos ?? 0
}

/** What a list has folded away is only hidden. */
function openLists(text: Element): void {
  let block = text.closest('.bn-block')?.parentElement?.closest('.bn-block')
  for (; block; block = block.parentElement?.closest('.bn-block')) {
    const list = block.querySelector(':scope > .bn-block-content [data-show-children="false"]')
    list?.querySelector<HTMLElement>('.bn-toggle-button')?.click()
  }
}

/** Scrolls until a place stands well inside the view; the answered function stops that. */
function bringIntoView(view: EditorView, position: number, container: HTMLElement): () => void {
  const { node } = view.domAtPos(position)
  const text = node instanceof Element ? node : node.parentElement!
  openLists(text)
  text.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  let frames = 0
  let frame = 0
  const settle = () => {
    if (view.isDestroyed || position > view.state.doc.content.size) return
    const area = container.getBoundingClientRect()
    const { bottom, top } = view.coordsAtPos(position)
    const isSeen = top > area.top + area.height * 0.1 && bottom < area.top + area.height * 0.8
    if (!isSeen) container.scrollTop += top - area.top - area.height * 0.4
    frames += 1
    if (frames < SETTLING_FRAMES) frame = requestAnimationFrame(settle)
  }
  settle()
  return () => cancelAnimationFrame(frame)
}
