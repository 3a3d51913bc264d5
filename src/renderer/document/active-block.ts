import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { GapCursor } from 'prosemirror-gapcursor'
import type { Node } from 'prosemirror-model'
import {
  AllSelection,
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  type Selection,
  TextSelection,
} from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { copyBlocks, deleteBlocks } from './block-actions.ts'
import { blockBesideCursor } from './block-beside-cursor.ts'
import { blockPosition } from './block-index.ts'
import type { DocumentEditor } from './document-schema.ts'

/**
 * The active block is the one whose menu is open or that was clicked as a whole. Delete and the copy key act on it, though
 * the cursor is elsewhere.
 */
interface ActiveBlock {
  decorations: DecorationSet
  id: string | undefined
}

const key = new PluginKey<ActiveBlock>('blockMenuActive')

/** Sent on the editor's `portalElement`, where menus stand, once a key has removed the active block. */
export const ACTIVE_BLOCK_DELETED = 'block-menu-active-block-deleted'

const MEDIA_TYPES = new Set(['image', 'video'])
const MEDIA = ':is([data-content-type="image"], [data-content-type="video"])'
/** What shows the media, whose click means the whole block. */
const MEDIA_PARTS =
  '.bn-visual-media, .document-image-preview__placeholder, .bn-file-name-with-icon, .bn-file-loading-preview'
/** These take their clicks themselves. */
const MEDIA_TOOLS = '.document-image-hover-toolbar, .document-image-caption, button, input, video'
/** What is dragged by itself. */
const DRAGGABLE = '[data-block-draggable], .document-draggable-divider'

const NOTHING: ActiveBlock = { decorations: DecorationSet.empty, id: undefined }

function activeBlock(document: Node, id: string | undefined): ActiveBlock {
  const position = id === undefined ? undefined : blockPosition(document, id)
  if (position === undefined) return NOTHING
  const end = position + document.nodeAt(position)!.nodeSize
  const decoration = Decoration.node(position, end, { class: 'bn-block-menu-active' })
  return { decorations: DecorationSet.create(document, [decoration]), id }
}

const isMediaSelected = ({ selection }: EditorState): boolean => {
  if (!(selection instanceof NodeSelection)) return false
  const { node } = selection
  return MEDIA_TYPES.has(node.type.name) || MEDIA_TYPES.has(node.firstChild?.type.name ?? '')
}

/** The nearest place for a cursor beside a block that is selected as a whole. */
export function selectionAwayFrom({ doc, selection }: EditorState): Selection {
  let before: number | undefined
  let after: number | undefined
  doc.descendants((node, position) => {
    if (!node.isTextblock) return after === undefined
    if (position >= selection.to) after ??= position + 1
    else if (position < selection.from) before = position + 1 + node.content.size
    return false
  })
  const place = after ?? before
  if (place !== undefined) return TextSelection.create(doc, place)
  for (let position = 0; position <= doc.content.size; position++) {
    const resolved = doc.resolve(position)
    // The kit's types leave out the one way to ask.
    if ((GapCursor as unknown as { valid: (place: typeof resolved) => boolean }).valid(resolved)) {
      return new GapCursor(resolved)
    }
  }
  return new AllSelection(doc)
}

export const blockMenuActive = createExtension(({ editor: anyEditor }: { editor: BlockNoteEditor }) => {
  const editor = anyEditor as unknown as DocumentEditor
  const activeId = (): string | undefined => key.getState(editor.prosemirrorState)?.id

  const setActiveBlock = (id: string | undefined, selection?: Selection): void => {
    if (id === undefined && !selection && activeId() === undefined) return
    editor.transact(transaction => {
      if (selection) transaction.setSelection(selection)
      transaction.setMeta(key, { id }).setMeta('addToHistory', false)
    })
  }

  /** A block that was clicked has the cursor, too: what is typed then would name the document, if that was in the title. */
  const selectBlock = (id: string): void => {
    const { doc } = editor.prosemirrorState
    const position = blockPosition(doc, id)
    if (position !== undefined) setActiveBlock(id, NodeSelection.create(doc, position + 1))
  }

  const click = (view: EditorView, { target }: MouseEvent): boolean => {
    if (!(target instanceof Element)) return false
    const media = target.closest(MEDIA)
    const block = (media ?? target).closest<HTMLElement>('.bn-block')
    const part = media && target.closest(MEDIA_PARTS)
    if (block?.querySelector(MEDIA) && !part && !target.closest(MEDIA_TOOLS)) {
      const selection = isMediaSelected(view.state) ? selectionAwayFrom(view.state) : undefined
      setActiveBlock(undefined, selection)
      return true
    }
    if (part) selectBlock(block!.dataset.id!)
    else if (activeId() !== block?.dataset.id) setActiveBlock(undefined)
    return false
  }

  const mouseDown = ({ button, target }: MouseEvent): boolean => {
    if (button !== 0 || !(target instanceof Element) || !target.closest(MEDIA)) return false
    return !target.closest(`${MEDIA_PARTS}, ${MEDIA_TOOLS}`)
  }

  const isDragStart = ({ button, target }: MouseEvent): boolean =>
    button === 0 &&
    editor.isEditable &&
    target instanceof Element &&
    target.closest(DRAGGABLE) !== null &&
    !target.closest(MEDIA_TOOLS)

  const keyDown = (event: KeyboardEvent): boolean => {
    const id = activeId()
    const block = id === undefined ? undefined : editor.getBlock(id)
    if (!block || !editor.isEditable) return false
    const { altKey, ctrlKey, metaKey, shiftKey } = event
    if ((ctrlKey || metaKey) && !altKey && !shiftKey && event.key.toLowerCase() === 'c') {
      if (!editor.prosemirrorState.selection.empty) return false
      event.preventDefault()
      copyBlocks(editor, block)
      return true
    }
    if (event.key !== 'Delete' && event.key !== 'Backspace') return false
    event.preventDefault()
    deleteBlocks(editor, block)
    setActiveBlock(undefined)
    editor.portalElement?.dispatchEvent(new Event(ACTIVE_BLOCK_DELETED))
    return true
  }

  /** The first press only marks what the next one removes. */
  const markBeside = ({ altKey, ctrlKey, key, metaKey, shiftKey }: KeyboardEvent): boolean => {
    if ((key !== 'Backspace' && key !== 'Delete') || altKey || ctrlKey || metaKey || shiftKey) return false
    const beside = editor.isEditable ? blockBesideCursor(editor, key) : undefined
    if (!beside) return false
    const { block } = editor.getTextCursorPosition()
    if (block.type === 'paragraph' && block.content.length + block.children.length === 0) {
      // An empty line goes instead, as it does with Backspace.
      editor.transact(() => {
        editor.removeBlocks([block])
        editor.setTextCursorPosition(beside, 'start')
      })
    } else {
      setActiveBlock(beside.id)
    }
    return true
  }

  return {
    key: 'blockMenuActive',
    selectBlock,
    /** None when left out. It is no step to undo. */
    setActiveBlock: (id?: string) => setActiveBlock(id),
    prosemirrorPlugins: [
      new Plugin<ActiveBlock>({
        key,
        props: {
          decorations: state => key.getState(state)?.decorations,
          handleDOMEvents: {
            click,
            mousedown: (_, event) => {
              const isBesideMedia = mouseDown(event)
              if (isBesideMedia) event.preventDefault()
              // The text would take the press for a selection, and the browser couldn't begin to drag.
              return isBesideMedia || isDragStart(event)
            },
          },
          handleKeyDown: (_, event) => keyDown(event) || markBeside(event),
        },
        state: {
          init: () => NOTHING,
          apply(transaction, active) {
            const meta = transaction.getMeta(key) as { id?: string } | undefined
            if (meta) return activeBlock(transaction.doc, meta.id)
            return transaction.docChanged || transaction.selectionSet ? NOTHING : active
          },
        },
        // The handle beside a block and its menu may have the keyboard, which the text doesn't hear then.
        view: ({ dom }) => {
          const listen = (event: KeyboardEvent) => {
            if (event.defaultPrevented || !(event.target instanceof HTMLElement)) return
            const { target } = event
            const isAround =
              dom.closest('.bn-container')?.contains(target) || editor.portalElement?.contains(target)
            // In a field the keys are for its own text.
            const isTyping = target.isContentEditable || target.matches('input, select, textarea')
            if (isAround && !isTyping) keyDown(event)
          }
          document.addEventListener('keydown', listen)
          return { destroy: () => document.removeEventListener('keydown', listen) }
        },
      }),
    ],
    runsBefore: ['writeBelow', 'nodeSelectionKeyboard'],
  }
})
