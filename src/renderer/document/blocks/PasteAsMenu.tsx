/*
 * Offers a small menu beside a freshly pasted link and rewrites the link's block to the form that
 * is picked. BlockPopover hands the block's id and a close function to Choices, which keeps the
 * highlighted item and reads the keys. A choice first closes the menu and gives the keyboard back
 * to the editor, then showLinkAs changes the block and sees to the cursor.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { menuItemClass, menuLabelClass } from '../../controls/menu-look.ts'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { lineBelow } from '../write-below.ts'
import { BlockPopover } from './BlockPopover.tsx'
import type { LinkPreviewDisplay } from './link-preview.ts'

const CHOICES: readonly { display: LinkPreviewDisplay; label: string }[] = [
  { display: 'mention', label: 'Mention' },
  { display: 'link', label: 'URL' },
  { display: 'card', label: 'Bookmark' },
]

/** What a link can be shown as, right after it was pasted. */
export function PasteAsMenu() {
  return (
    <BlockPopover
      anchor="[data-link-preview-style]"
      aria-label="Paste as"
      className="w-44 rounded-2xl p-1.5 text-xs"
      name="pasteAs"
      sideOffset={8}
      onCloseAutoFocus={event => event.preventDefault()}
    >
      {(blockId, close) => <Choices blockId={blockId} close={close} />}
    </BlockPopover>
  )
}

function Choices({ blockId, close }: { blockId: string; close: () => void }) {
  const editor = useDocumentEditor()
  const [active, setActive] = useState(0)
  // The buttons by their index in CHOICES, so that an arrow key can move the real focus along with
  // the highlight.
  const items = useRef<(HTMLButtonElement | null)[]>([])
  const leave = () => {
    close()
    editor.focus()
  }
  const choose = (display: LinkPreviewDisplay) => {
    leave()
    showLinkAs(editor, blockId, display)
  }
  // Enter and Space match no branch, so the focused button takes them as a click. A letter or
  // Backspace is not prevented: the focus moves to the editor while the key is still going down,
  // and the key then acts there.
  const press = (event: KeyboardEvent) => {
    const { altKey, ctrlKey, key, metaKey } = event
    event.stopPropagation()
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (step) {
      event.preventDefault()
      // Adding the length keeps the remainder from going below zero: up from the first item gives
      // (0 - 1 + 3) % 3 = 2, the last one.
      const next = (active + step + CHOICES.length) % CHOICES.length
      setActive(next)
      items.current[next]?.focus()
    } else if (key === 'Escape') {
      event.preventDefault()
      leave()
    } else if (key !== ' ' && !ctrlKey && !metaKey && !altKey && (key.length === 1 || key === 'Backspace')) {
      // Whoever writes on has chosen: the letter goes into the text.
      leave()
    }
  }
  return (
    <div role="menu" tabIndex={-1} onKeyDown={press}>
      <p className={menuLabelClass}>Paste as</p>
      {CHOICES.map(({ display, label }, index) => (
        <button
          key={display}
          ref={element => {
            items.current[index] = element
          }}
          className={`${menuItemClass} w-full`}
          data-highlighted={index === active ? '' : undefined}
          role="menuitem"
          tabIndex={index === active ? 0 : -1}
          type="button"
          onClick={() => choose(display)}
          onFocus={() => setActive(index)}
          onPointerMove={() => setActive(index)}
        >
          {label}
        </button>
      ))}
    </div>
  )
}

function showLinkAs(editor: DocumentEditor, blockId: string, display: LinkPreviewDisplay): void {
  const block = editor.getBlock(blockId)
  if (!block) return
  // One transaction holds both the new form and the cursor's move.
  editor.transact(() => {
    const props = { display, showPasteAsMenu: false }
    if ((block.props as { display: string }).display !== display) {
      editor.updateBlock(blockId, { props } as PartialDocumentBlock)
    }
    const { block: current } = editor.getTextCursorPosition()
    // The cursor has been below it since it was pasted.
    if (editor.getNextBlock(blockId)?.id !== current.id) {
      // The block is read again here, as the update above may have changed it.
      editor.setTextCursorPosition(lineBelow(editor, editor.getBlock(blockId)!), 'start')
    }
  })
}
