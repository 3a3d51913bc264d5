/*
 * Offers to add selected message text to the composer or to copy it. One wrapper around all
 * messages listens for the events: on mouse up or key up the selection is read and a floating
 * toolbar placed at it, while a right click takes the toolbar down and keeps the text for the
 * context menu. Both ways end in the same two functions. The toolbar holds the text it was opened
 * with and closes itself when the selection changes or the view moves.
 */
import { CopyIcon, MessageSquarePlusIcon } from 'lucide-react'
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { errorMessage } from '../../../shared/error-message.ts'
import { isSelectionKept } from '../../base/keyboard.ts'
import { copyToClipboard } from '../../base/use-copy.ts'
import { Button } from '../../controls/button.tsx'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuShortcut,
  ContextMenuTrigger,
} from '../../controls/context-menu.tsx'
import { toast } from '../../controls/toast.tsx'
import { useComposerBridge } from '../composer/index.ts'
import { isBlank } from '../messages/message-parts.ts'
import { type ToolbarPlace, toolbarPlace } from './toolbar-place.ts'

/**
 * Only the hint shown in the menu; it binds no key.
 */
const COPY_KEYS = /Mac|iPhone|iPad|iPod/.test(navigator.platform) ? '⌘C' : 'Ctrl+C'

/** What a message may be selected in; set on the element that holds its text. */
export const MESSAGE_CONTENT = 'data-message-content'

interface SelectedText {
  content: Element
  text: string
  range: Range
}

/** Undefined unless the selection lies within one message. */
function readSelection(): SelectedText | undefined {
  const selection = window.getSelection()
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return undefined
  const text = selection.toString()
  // The ends of a selection are often text nodes, which have no closest(), so their parent element
  // is taken.
  const elementOf = (node: Node | null) => (node instanceof Element ? node : node?.parentElement)
  const content = elementOf(selection.anchorNode)?.closest(`[${MESSAGE_CONTENT}]`)
  // The anchor is where the selection began and the focus where it ended. A drag from one message
  // into the next fails here, because the anchor's content doesn't contain the focus, and so does
  // one that began outside message text.
  if (!content?.contains(selection.focusNode) || isBlank(text)) return undefined
  return { content, text, range: selection.getRangeAt(0) }
}

async function copyText(text: string): Promise<void> {
  try {
    await copyToClipboard(text)
  } catch (error) {
    // An empty reason gives the plain sentence, without a colon that leads to nothing.
    const reason = errorMessage(error, '')
    toast.error(reason ? `Unable to copy text: ${reason}` : 'Unable to copy text.')
  }
}

/** The actions on text that is selected in a message, for all messages at once: a toolbar at it, and its menu. */
export function SelectionMenu({ children }: { children: ReactNode }) {
  const [toolbar, setToolbar] = useState<ToolbarPlace & { text: string }>()
  // The text as it was when the menu opened, so the items act on it even if the selection has
  // changed since. Nothing drawn depends on it, hence a ref and no state.
  const menuText = useRef('')
  const composer = useComposerBridge()
  const addToChat = (text: string) => {
    if (composer.current) composer.current.addSelectedText(text)
    else toast.error('The chat composer is unavailable.')
  }
  const showToolbar = () => {
    const selected = readSelection()
    // With nothing usable selected this sets undefined, which also takes down a toolbar that is
    // still showing.
    setToolbar(
      selected && {
        ...toolbarPlace(selected.range, selected.content, window.innerWidth),
        text: selected.text,
      },
    )
  }
  // Runs in the capture phase, ahead of the trigger's own handler. Stopping the event here
  // therefore keeps this menu shut, while the default action stays possible.
  const openMenu = (event: MouseEvent) => {
    const target = event.target as Element
    setToolbar(undefined)
    // A picture has a menu of its own.
    if (target.closest('[data-slot="context-menu-trigger"]') !== event.currentTarget) return
    const selected = readSelection()
    menuText.current = selected?.text ?? ''
    // Anywhere else the click belongs to the window's own menu.
    if (!selected?.content.contains(target)) event.stopPropagation()
  }
  return (
    <>
      <ContextMenu>
        <ContextMenuTrigger asChild>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the text itself is what is selected */}
          <div
            className="space-y-1"
            onContextMenuCapture={openMenu}
            onKeyUp={showToolbar}
            onMouseUp={showToolbar}
          >
            {children}
          </div>
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem onSelect={() => addToChat(menuText.current)}>
            <MessageSquarePlusIcon />
            Add to chat
          </ContextMenuItem>
          <ContextMenuItem onSelect={() => void copyText(menuText.current)}>
            <CopyIcon />
            Copy
            <ContextMenuShortcut>{COPY_KEYS}</ContextMenuShortcut>
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
      {toolbar && <SelectionToolbar {...toolbar} onAdd={addToChat} onClose={() => setToolbar(undefined)} />}
    </>
  )
}

function SelectionToolbar({
  left,
  onAdd,
  onClose,
  text,
  top,
  isBelow,
}: ToolbarPlace & { text: string; onAdd: (text: string) => void; onClose: () => void }) {
  const toolbar = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // One signal removes all four listeners together. The parent passes a new onClose on each of
    // its renders, so the effect then takes them off and adds them again.
    const closing = new AbortController()
    const { signal } = closing
    const closeUnlessSame = () => {
      // The event also comes when the selection is set anew with the same text; only another text,
      // or none, closes the toolbar.
      if (!isSelectionKept() && readSelection()?.text !== text) onClose()
    }
    const closeOutside = ({ target }: PointerEvent) => {
      // A press on the toolbar's own buttons must not close it, or they would be gone before their
      // click arrives.
      if (!toolbar.current?.contains(target as Node)) onClose()
    }
    document.addEventListener('selectionchange', closeUnlessSame, { signal })
    document.addEventListener('pointerdown', closeOutside, { capture: true, signal })
    // Scroll events of an element don't bubble, so only a capturing listener on the document hears
    // an inner scroller. The toolbar is fixed to the window and would stay behind while its text
    // moves.
    document.addEventListener('scroll', onClose, { capture: true, passive: true, signal })
    window.addEventListener('resize', onClose, { signal })
    return () => closing.abort()
  }, [onClose, text])
  // It stands beside the ContextMenu and not within it: React events bubble out of a portal to its
  // React parents, so a mouse up on the toolbar would otherwise run showToolbar. The left value is
  // the toolbar's middle; top is its upper edge if isBelow is set, else its lower edge.
  return createPortal(
    <div
      ref={toolbar}
      role="toolbar"
      aria-label="Selected chat text actions"
      className="fixed z-50 flex animate-fade-in rounded-lg border bg-popover p-0.5 shadow-floating"
      style={{ left, top, translate: isBelow ? '-50% 0' : '-50% -100%' }}
      // The selection stays.
      onPointerDown={event => event.preventDefault()}
      onMouseDown={event => event.preventDefault()}
    >
      <Button
        size="sm"
        variant="ghost"
        onClick={() => {
          onClose()
          onAdd(text)
        }}
      >
        <MessageSquarePlusIcon />
        Add to chat
      </Button>
      <Button
        size="sm"
        variant="ghost"
        onClick={() => {
          onClose()
          void copyText(text)
        }}
      >
        <CopyIcon />
        Copy
      </Button>
    </div>,
    document.body,
  )
}
