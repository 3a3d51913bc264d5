/*
 * Shows the headings of a document in a panel at its edge, and on the panel's button a rail of
 * marks for how far one has scrolled. Changes in the editor renew the list of headings; scrolling
 * and changes of size lead to a new mark and, while the panel is open, to a new active heading. A
 * press on a heading starts a scroll and notes it as the last jump. That note is shared with the
 * code that follows the scrolling, so that the chosen heading stays active where the jump ends.
 */
import { PinIcon, PinOffIcon } from 'lucide-react'
import {
  type CSSProperties,
  type FocusEvent,
  type RefObject,
  useCallback,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import { useStoreValue } from '../../base/value-store.ts'
import { Button } from '../../controls/button.tsx'
import type { BlockRecord } from '../blocks/block-record.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { revealCollapsedBlock } from './heading-sections.ts'
import {
  documentTitleText,
  isSameOutline,
  type OutlineItem,
  outlineIndentLevels,
  outlineItemsOf,
} from './outline-items.ts'
import { type OutlineMode, OutlinePanel } from './outline-panel.ts'
import { OUTLINE_SCROLL_TOLERANCE, OUTLINE_TOP_OFFSET, scrollToBlock } from './scroll-to-block.ts'
import './outline.css'

const OUTLINE_RAIL_MARKS = 5
const INDENT = 12
const GAP_STEP = 8

const OUTLINE_TRIGGER_LABELS: Readonly<Record<OutlineMode, string>> = {
  collapsed: 'Open document outline',
  pinned: 'Close document outline',
  preview: 'Pin document outline',
}

/** Nobody watches the closed panel while he types. */
const CLOSED_REFRESH_DELAY_MS = 300

interface Outline {
  items: readonly OutlineItem[]
  title?: string
}

const readOutline = (editor: DocumentEditor): Outline => {
  const blocks = editor.document as unknown as BlockRecord[]
  return { items: outlineItemsOf(blocks), title: documentTitleText(blocks) }
}

/** The headings of the document; the same object for as long as they stay the same. */
function useOutline(editor: DocumentEditor, isOpen: boolean): Outline {
  const [outline, setOutline] = useState(() => readOutline(editor))
  useEffect(() => {
    // Answering the last object lets React skip the rendering. It also keeps the list the same for
    // the effects that depend on it, so listeners and observers are not set up anew with each
    // letter.
    const refresh = () =>
      setOutline(last => {
        const next = readOutline(editor)
        return last.title === next.title && isSameOutline(last.items, next.items) ? last : next
      })
    // Opening or closing the panel runs this effect again and drops a waiting timer. Reading at
    // once makes up for that, so the panel doesn't open with an old list.
    refresh()
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = editor.onChange(() => {
      clearTimeout(timer)
      if (isOpen) refresh()
      else timer = setTimeout(refresh, CLOSED_REFRESH_DELAY_MS)
    })
    return () => {
      clearTimeout(timer)
      stop?.()
    }
  }, [editor, isOpen])
  return outline
}

/** Calls back at once, and then at most once a frame while the view of the document moves. */
function useViewMoves(
  container: RefObject<HTMLElement | null>,
  editor: DocumentEditor,
  follow: (container: HTMLElement) => void,
): void {
  // The callback has to stay the same between renders, or everything here is torn down and built
  // again each time. When it does change, as on opening the panel, the first call brings the marks
  // up to date without any scrolling.
  useEffect(() => {
    const element = container.current
    if (!element) return
    let frame = 0
    const schedule = () => {
      // Of many events before a frame only the last one's request is left.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => follow(element))
    }
    schedule()
    element.addEventListener('scroll', schedule, { passive: true })
    const sizes = new ResizeObserver(schedule)
    sizes.observe(element)
    // Writing or folding changes the height of the text without a scroll event.
    if (editor.domElement) sizes.observe(editor.domElement)
    return () => {
      cancelAnimationFrame(frame)
      element.removeEventListener('scroll', schedule)
      sizes.disconnect()
    }
  }, [container, editor, follow])
}

/** The last heading that begins above the line where jumps lead to. Only blocks that are drawn are asked for their place. */
function findReadHeading(container: HTMLElement, items: readonly OutlineItem[]): string | undefined {
  const ids = new Set(items.map(item => item.id))
  const { left, top, width } = container.getBoundingClientRect()
  const line = top + OUTLINE_TOP_OFFSET + OUTLINE_SCROLL_TOLERANCE
  // Gives the outermost block at that height, in the middle of the view. What lies over the text
  // has no such block around it and is passed over.
  const blockAt = (y: number) =>
    document
      .elementsFromPoint(left + width / 2, y)
      .map(element => element.closest<HTMLElement>('.bn-editor > .bn-block-group > .bn-block-outer'))
      .find(element => element && container.contains(element))
  let block = blockAt(line)
  // The line may run between two blocks.
  for (let y = line; !block && y > top; y -= GAP_STEP) block = blockAt(y)
  // Goes back from block to block until one is a listed heading. A box that stands for a far block
  // bears its id, too, so headings that are not drawn yet are found as well.
  for (; block; block = block.previousElementSibling as HTMLElement | null) {
    const { id } = block.dataset
    if (id && ids.has(id) && !block.classList.contains('bn-heading-section-collapsed')) return id
  }
  // Above the first heading, that one counts as read.
  return items[0]?.id
}

interface DocumentOutlineProps {
  editor: DocumentEditor
  scrollContainerRef: RefObject<HTMLElement | null>
}

/** The document's headings at its edge, to see where one is and to go elsewhere. */
export function DocumentOutline({ editor, scrollContainerRef }: DocumentOutlineProps) {
  const [panel] = useState(() => new OutlinePanel())
  const mode = useStoreValue(panel.mode)
  const isOpen = mode !== 'collapsed'
  const { items, title } = useOutline(editor, isOpen)
  const [mark, setMark] = useState<number>()
  const [activeId, setActiveId] = useState<string>()
  const panelId = useId()
  // While there is a stop function, the scroll is under way; afterwards scrollTop tells where it
  // came to rest. It is a ref because a change to it needs no rendering.
  const jump = useRef<{ id: string; scrollTop?: number; stop?: () => void }>(undefined)

  useEffect(() => () => panel.stay(), [panel])
  useEffect(() => () => jump.current?.stop?.(), [])
  useEffect(() => {
    if (items.length === 0) panel.close()
  }, [items, panel])

  const follow = useCallback(
    (container: HTMLElement) => {
      const { clientHeight, scrollHeight, scrollTop } = container
      const range = scrollHeight - clientHeight
      // Some browsers scroll a little beyond the ends, hence the limits. At 300 of 1200 pixels the
      // place is 0.25, which gives mark 1, the second of five. Where nothing can be scrolled, the
      // division may give no number, but then no mark is set either.
      const place = Math.min(1, Math.max(0, scrollTop / range))
      setMark(range > 0 ? Math.round(place * (OUTLINE_RAIL_MARKS - 1)) : undefined)
      // The closed panel shows no active heading, so the blocks needn't be measured.
      if (!isOpen) return
      const last = jump.current
      // Near the end of a document a heading can't be scrolled up to the line, and measuring would
      // name an earlier one. So the chosen heading counts during the jump and for as long as the
      // view stays where it ended.
      const isAtJump =
        last && (last.stop || Math.abs(scrollTop - (last.scrollTop ?? -2)) <= OUTLINE_SCROLL_TOLERANCE)
      // The heading may have been deleted since the jump.
      const isListed = items.some(item => item.id === last?.id)
      setActiveId(isAtJump && isListed ? last.id : findReadHeading(container, items))
    },
    [isOpen, items],
  )
  useViewMoves(scrollContainerRef, editor, follow)

  // Of many headings the panel shows those around the place that is read.
  useEffect(() => {
    // This runs after the rendering, when the new active heading already bears its aria-current.
    if (!isOpen || activeId === undefined) return
    const heading = document.getElementById(panelId)?.querySelector('[aria-current]')
    heading?.scrollIntoView({ block: 'nearest' })
  }, [activeId, isOpen, panelId])

  // This has to stay below the hooks, which React needs in the same order at each rendering.
  if (items.length === 0) return null

  // A click from the keyboard comes with a detail of 0, which is how the buttons below tell the
  // two apart.
  function jumpTo(id: string, isByKeyboard: boolean) {
    const container = scrollContainerRef.current
    if (!container) return
    jump.current?.stop?.()
    setActiveId(id)
    // Unfolded first, so that the heading has a place to scroll to.
    revealCollapsedBlock(editor, id)
    // Each jump has its own object. Should an earlier scroll still report its end, it writes to
    // its own note and not to that of the newer jump.
    const current: typeof jump.current = { id }
    jump.current = current
    const stop = scrollToBlock(container, id, scrollTop => {
      current.stop = undefined
      current.scrollTop = scrollTop
      if (!isByKeyboard || scrollTop === undefined) return
      // Who came without a pointer wants to be there, not only to see it.
      editor.setTextCursorPosition(id, 'end')
      editor.focus()
    })
    // The scroll may end before its function is answered. To keep that function then would make
    // the jump look as if it were still going on.
    if (current.scrollTop === undefined) current.stop = stop
  }

  /** The keyboard goes back to the text after each press. */
  const leaveUnlessPointedAt = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // Moving on to something inside the same element is no leaving, and a pointer that rests on it
    // keeps the panel, too.
    if (!currentTarget.contains(relatedTarget) && !currentTarget.matches(':hover')) panel.leave()
  }
  // One level for each heading, in the same order, so both are read with the same index.
  const indents = outlineIndentLevels(items)
  const isPinned = mode === 'pinned'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape closes it from wherever the keyboard is inside.
    <div
      className="document-outline-shell"
      data-mode={mode}
      onKeyDown={event => {
        if (event.key === 'Escape') panel.close()
      }}
    >
      <button
        aria-controls={panelId}
        aria-expanded={isOpen}
        aria-label={OUTLINE_TRIGGER_LABELS[mode]}
        className="document-outline-trigger focus-ring"
        type="button"
        onBlur={leaveUnlessPointedAt}
        onClick={() => panel.toggle()}
        onFocus={() => panel.approach()}
        onPointerEnter={() => panel.approach()}
        onPointerLeave={() => panel.leave()}
      >
        <span aria-hidden className="document-outline-rail" data-active-index={mark}>
          {Array.from({ length: OUTLINE_RAIL_MARKS }, (_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: The marks are their places.
            <span key={index} data-active={index === mark || undefined} />
          ))}
        </span>
      </button>
      <nav
        aria-hidden={!isOpen}
        aria-label="Document outline"
        className="document-outline-panel"
        data-state={isOpen ? 'open' : 'closed'}
        id={panelId}
        inert={!isOpen}
        onBlur={leaveUnlessPointedAt}
        onFocus={() => panel.stay()}
        onPointerEnter={() => panel.stay()}
        onPointerLeave={() => panel.leave()}
      >
        <div className="document-outline-header">
          <span className="document-outline-title" title={title ?? 'Outline'}>
            {title ?? 'Outline'}
          </span>
          <Button
            aria-label={isPinned ? 'Unpin document outline' : 'Pin document outline'}
            aria-pressed={isPinned}
            size="icon-xs"
            variant="ghost"
            onClick={() => panel.togglePin()}
          >
            {isPinned ? <PinOffIcon /> : <PinIcon />}
          </Button>
        </div>
        <div className="document-outline-items">
          {items.map(({ id, text }, index) => (
            <button
              key={id}
              aria-current={id === activeId ? 'location' : undefined}
              className="document-outline-item focus-ring"
              data-active={id === activeId || undefined}
              style={{ '--document-outline-indent': `${indents[index]! * INDENT}px` } as CSSProperties}
              title={text}
              type="button"
              onClick={event => jumpTo(id, event.detail === 0)}
            >
              {text}
            </button>
          ))}
        </div>
      </nav>
    </div>
  )
}
