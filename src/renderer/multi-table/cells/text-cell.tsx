/*
 * Draws a text cell as formatted Markdown and edits it as plain text. For display the text is cut
 * to a limit, parsed into blocks, and neighbouring paragraphs are joined; each block's text is
 * then split into parts that become words, pictures or links. The editor is a textarea that passes
 * each change up at once and turns Enter and Escape into requests to its owner.
 */
import { type KeyboardEvent, type ReactNode, useMemo } from 'react'
import { truncateWithEllipsis } from '../../../shared/chat-context/cut-text.ts'
import { cn } from '../../controls/cn.ts'
import type { CellDisplayProps, CellEditorProps, CellKind } from '../editor-types.ts'
import { takeKeyboardAtEnd } from '../take-keyboard.ts'
import { isLinkOpenable, openCellLink } from './cell-links.ts'
import { cellTextClass } from './cell-look.ts'
import {
  type InlineMarkdownPart,
  joinParagraphs,
  parseInlineMarkdown,
  parseMarkdownSubset,
} from './markdown-subset.ts'

export const MARKDOWN_TEXT_CELL: CellKind = {
  display: MarkdownTextDisplay,
  editor: MarkdownTextEditor,
  isInline: true,
  isTypedOver: true,
  takesWords: true,
}

/** Of ten pages. A hundred longer ones take the browser seconds to lay out; whoever opens a cell has all of it. */
const MAX_SHOWN_LENGTH = 20_000

function MarkdownTextDisplay({ value }: CellDisplayProps) {
  const text = typeof value === 'string' ? value : ''
  // Parsed again only when the text changes. The cut comes before the parsing, so the parsers
  // never see the rest; a link that the cut goes through is shown as plain characters.
  const blocks = useMemo(() => {
    const shown = text.length > MAX_SHOWN_LENGTH ? truncateWithEllipsis(text, MAX_SHOWN_LENGTH) : text
    return joinParagraphs(parseMarkdownSubset(shown))
  }, [text])
  return (
    <div className={cellTextClass} data-multi-table-cell-display="">
      <div className="wrap-anywhere">
        {blocks.length === 0 && '\u00a0'}
        {blocks.map((block, index) => {
          // Blocks have no identity of their own: each is drawn anew from its text.
          const key = `${index}`
          // Joined lines are parted by line breaks, which whitespace-pre-wrap keeps visible.
          if (block.type === 'paragraph') {
            return (
              <p key={key} className="whitespace-pre-wrap">
                <InlineMarkdown text={block.text} />
              </p>
            )
          }
          // The browser numbers the items itself, from 1: lines typed as 3) and 7. are shown as 1
          // and 2.
          const List = block.type === 'ordered-list' ? 'ol' : 'ul'
          return (
            <List
              key={key}
              className={cn('list-inside', block.type === 'ordered-list' ? 'list-decimal' : 'list-disc')}
            >
              {block.items.map((item, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: as above
                <li key={place}>
                  <InlineMarkdown text={item} />
                </li>
              ))}
            </List>
          )
        })}
      </div>
    </div>
  )
}

function InlineMarkdown({ text }: { text: string }): ReactNode {
  return parseInlineMarkdown(text).map((part, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: parts have no identity, each is drawn from its text
    <InlinePart key={place} part={part} />
  ))
}

function InlinePart({ part }: { part: InlineMarkdownPart }): ReactNode {
  switch (part.type) {
    case 'text':
      // React puts this in as text, so HTML typed into a cell shows as its characters.
      return part.text
    case 'bold':
      return <strong className="font-semibold">{part.text}</strong>
    case 'image':
      // Pictures are always asked for over https, even where the text says http, and their host is
      // not told which page shows them. Lazy loading puts off those that are far out of view.
      return (
        <img
          alt={part.alt}
          className="my-1 inline-block max-h-40 max-w-full rounded-md border object-cover align-middle"
          draggable={false}
          height={160}
          loading="lazy"
          referrerPolicy="no-referrer"
          src={part.url.replace(/^http:/i, 'https:')}
          width={320}
        />
      )
    case 'link':
      // A target that can't be opened leaves the link as it was typed, brackets and all, instead
      // of a button that does nothing.
      if (!isLinkOpenable(part.target)) return part.source
      return <MarkdownCellLink target={part.target}>{part.text}</MarkdownCellLink>
  }
}

/** Opens its target and not the cell around it. */
function MarkdownCellLink({ children, target }: { children: ReactNode; target: string }) {
  return (
    <button
      className="wrap-anywhere inline text-left font-medium text-blue underline underline-offset-2"
      // The cell is the stop of the keyboard; a press there would open it.
      tabIndex={-1}
      title={target}
      type="button"
      onClick={event => {
        // Otherwise the click would reach the cell, too.
        event.stopPropagation()
        void openCellLink(target)
      }}
    >
      {children}
    </button>
  )
}

/** The text as it is stored, as high as its lines. */
function MarkdownTextEditor(props: CellEditorProps) {
  const { field, onChange, onRequestCancel, onRequestCommitAndAdvance, value } = props

  function followKey(event: KeyboardEvent) {
    // Keys typed here must not reach the handlers around the editor, which could take arrows or
    // letters for their own.
    event.stopPropagation()
    // While an input method composes a word, Enter and Escape belong to it: Enter accepts the word
    // and must not end the edit.
    if (event.nativeEvent.isComposing) return
    // Shift and Enter falls through to the textarea, which breaks the line.
    if (event.key === 'Enter' && !event.shiftKey) {
      // Keeps the textarea from adding a line break to the text that is being committed.
      event.preventDefault()
      onRequestCommitAndAdvance()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      onRequestCancel()
    }
  }

  return (
    <textarea
      ref={takeKeyboardAtEnd}
      aria-label={`${field.name} markdown text`}
      className={cn(
        cellTextClass,
        'wrap-anywhere field-sizing-content resize-none overflow-hidden bg-transparent outline-none',
      )}
      data-multi-table-cell-editor=""
      rows={1}
      value={typeof value === 'string' ? value : ''}
      onChange={event => onChange(event.target.value)}
      onClick={event => event.stopPropagation()}
      onKeyDown={followKey}
      onPointerDown={event => event.stopPropagation()}
    />
  )
}
