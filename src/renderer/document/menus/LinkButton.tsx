import { useComponentsContext } from '@blocknote/react'
import { getMarkRange } from '@tiptap/core'
import { LinkIcon } from 'lucide-react'
import { TextSelection } from 'prosemirror-state'
import { useEffect, useState } from 'react'
import { Input } from '../../controls/input.tsx'
import { Popover, PopoverAnchor, PopoverContent } from '../../controls/popover.tsx'
import { hasCommand } from '../../controls/system-keys.ts'
import { isAllowedLinkAddress, meantAddress } from '../blocks/link-address.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** The whole link that the selected words begin in, else these words. */
function linkAt(editor: DocumentEditor) {
  return editor.transact(({ doc, selection }) => {
    const type = doc.type.schema.marks.link!
    const around = getMarkRange(selection.$from, type)
    const { from, to } = around && around.to >= selection.to ? around : selection
    const link = doc.nodeAt(from)?.marks.find(mark => mark.type === type)
    return { address: String(link?.attrs.href ?? ''), from, to, type }
  })
}

/** Without an address the words are no link any more. One goes on behind them. */
function setLink(editor: DocumentEditor, address: string): void {
  const { from, to, type } = linkAt(editor)
  editor.transact(transaction => {
    transaction.removeMark(from, to, type)
    if (address) transaction.addMark(from, to, type.create({ href: address }))
    transaction.setSelection(TextSelection.create(transaction.doc, to))
  })
}

/** Makes the selected words a link, changes the one that they are, or takes it away. */
export function LinkButton() {
  const editor = useDocumentEditor()
  const Components = useComponentsContext()!
  /** What is written in the field, while it is open. */
  const [typed, setTyped] = useState<string>()
  const isOpen = typed !== undefined
  const { tooltip } = editor.dictionary.formatting_toolbar.link

  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const isLink = hasCommand(event) && event.key.toLowerCase() === 'k'
      if (!isLink || event.altKey || event.shiftKey) return
      event.preventDefault()
      setTyped(linkAt(editor).address)
    }
    const element = editor.domElement
    element?.addEventListener('keydown', press)
    return () => element?.removeEventListener('keydown', press)
  }, [editor])

  const address = meantAddress(typed ?? '')
  return (
    <Popover open={isOpen} onOpenChange={() => setTyped(undefined)}>
      <PopoverAnchor asChild>
        <Components.FormattingToolbar.Button
          className="bn-button"
          data-test="createLink"
          icon={<LinkIcon className="size-4" />}
          label={tooltip}
          mainTooltip={tooltip}
          onClick={() => setTyped(isOpen ? undefined : linkAt(editor).address)}
        />
      </PopoverAnchor>
      <PopoverContent
        align="start"
        aria-label={tooltip}
        className="p-1.5"
        container={editor.portalElement}
        onCloseAutoFocus={event => {
          event.preventDefault()
          // Who writes on by now would lose what he has selected there since.
          if (!editor.isFocused()) editor.focus()
        }}
        // The menu around it keeps every press from the text, and would keep this one from the field.
        onMouseDown={event => event.stopPropagation()}
      >
        <Input
          autoFocus
          aria-invalid={!isAllowedLinkAddress(address)}
          aria-label="Link address"
          placeholder="Paste a link or write a file’s name"
          spellCheck={false}
          value={typed ?? ''}
          onChange={event => setTyped(event.target.value)}
          onKeyDown={event => {
            if (event.key !== 'Enter' || event.nativeEvent.isComposing || !isAllowedLinkAddress(address))
              return
            event.preventDefault()
            setLink(editor, address)
            setTyped(undefined)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
