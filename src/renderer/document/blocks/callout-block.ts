/*
 * Defines the callout block: its only prop is the emoji, and its lines are child blocks, since it
 * has no content of its own. In the editor it draws just the icon column, whose button toggles the
 * emoji popover for this block. For the clipboard it writes marked HTML that the parse rule
 * recognises again.
 */
import { createBlockSpec } from '@blocknote/core'
import { toggleBlockPopover } from './block-popover.ts'
import { DEFAULT_CALLOUT_EMOJI } from './callout.ts'

export const createCalloutBlockSpec = createBlockSpec(
  {
    type: 'callout' as const,
    propSchema: { emoji: { default: DEFAULT_CALLOUT_EMOJI as string } },
    content: 'none' as const,
  },
  {
    meta: { hardBreakShortcut: 'enter', isolating: true },
    // Reads back the two data attributes that toExternalHTML writes. An absent or empty emoji
    // becomes the default, and undefined leaves the element to other rules.
    parse: element =>
      element.hasAttribute('data-corvana-callout')
        ? { emoji: element.getAttribute('data-emoji') || DEFAULT_CALLOUT_EMOJI }
        : undefined,
    render: (block, editor) => {
      const { emoji } = block.props
      const dom = document.createElement('div')
      dom.className = 'document-callout'
      const column = document.createElement('div')
      column.className = 'document-callout-icon-column'
      // Keeps the icon out of the editable text, so that the cursor can't be set in it.
      column.contentEditable = 'false'
      const button = document.createElement('button')
      button.type = 'button'
      button.className = 'document-callout-icon-button'
      button.ariaLabel = `${emoji} Change callout icon`
      button.disabled = !editor.isEditable
      const icon = document.createElement('span')
      icon.className = 'document-callout-icon'
      icon.textContent = emoji
      button.append(icon)
      // The cursor stays where it is.
      button.addEventListener('mousedown', event => {
        // Preventing the default keeps the focus in the text; stopping the event keeps it from
        // handlers further up.
        event.preventDefault()
        event.stopPropagation()
      })
      // Enter presses it, and makes no line in the text.
      button.addEventListener('keydown', event => event.stopPropagation())
      button.addEventListener('click', () => toggleBlockPopover(editor, 'emoji', block.id))
      column.append(button)
      dom.append(column)
      return { dom }
    },
    // The kit nests the children's HTML in the second element, so that a copied callout is pasted as one.
    toExternalHTML: block => {
      const container = document.createElement('div')
      container.dataset.nodeType = 'blockContainer'
      const callout = document.createElement('div')
      callout.dataset.corvanaCallout = ''
      callout.dataset.emoji = block.props.emoji
      // The children go into a group beside the marked element, both inside one container, which
      // is the nesting of the editor's own blocks.
      const children = document.createElement('div')
      children.dataset.nodeType = 'blockGroup'
      container.append(callout, children)
      return { dom: container, childrenDOM: children }
    },
  },
)
