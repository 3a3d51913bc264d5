/*
 * Draws a horizontal line that can be selected with a click and dragged as a block, and turns
 * three typed hyphens into one. The rule sits between two editable surroundings, so its wrapper
 * handles the pointer itself.
 */
import { createBlockSpec, createDividerBlockConfig, createExtension } from '@blocknote/core'
import { blockMenuActive } from '../active-block.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { dragBlock } from '../dragged-block.ts'

export const createDocumentDividerBlockSpec = createBlockSpec(
  createDividerBlockConfig(),
  {
    meta: { isolating: false },
    parse: element => (element.tagName === 'HR' ? {} : undefined),
    render: (block, anyEditor) => {
      const editor = anyEditor as unknown as DocumentEditor
      const dom = document.createElement('div')
      dom.className = 'document-draggable-divider'
      dom.contentEditable = 'false'
      dom.append(document.createElement('hr'))
      // Read once, as the block is drawn.
      dom.draggable = editor.isEditable
      dom.addEventListener('click', () => editor.getExtension(blockMenuActive)?.selectBlock(block.id))
      dom.addEventListener('dragstart', event => dragBlock(editor, event, block.id))
      // The text would drag what is selected in it.
      return { dom, stopEvent: (event: Event) => event.type === 'dragstart' }
    },
    // A bare `hr` leaves the wrapper behind, and `parse` recognises it when it is pasted back.
    toExternalHTML: () => ({ dom: document.createElement('hr') }),
  },
  [
    createExtension({
      key: 'divider-block-shortcuts',
      inputRules: [
        {
          find: /^---$/,
          // With `---` typed before `See`, the cursor is at 3 of 6, so the rule gives nothing and
          // the hyphens stay text.
          replace: ({ editor }) => {
            const { $to } = editor.prosemirrorState.selection
            // A line across the page has no place for the words behind the hyphens.
            const isAlone = $to.parentOffset === $to.parent.content.size
            return isAlone ? { type: 'divider', props: {}, content: [] } : undefined
          },
        },
      ],
    }),
  ],
)
