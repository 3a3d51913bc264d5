import { type ComponentProps, type ReactNode, useMemo, useRef } from 'react'
import { stayAt } from '../../base/keyboard.ts'
import { useStoreValue } from '../../base/value-store.ts'
import { Popover, PopoverAnchor, PopoverContent } from '../../controls/popover.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'
import { blockPopoverOf, type OpenBlockPopover } from './block-popover.ts'

interface BlockPopoverProps extends Omit<ComponentProps<typeof PopoverContent>, 'children'> {
  /** Finds what it stands at within the block, whose view may be drawn anew. */
  anchor: string
  children: (blockId: string, close: () => void) => ReactNode
  /** Escape leads to the button that it stands at, and else to where the keyboard was. */
  escapesToAnchor?: boolean
  name: OpenBlockPopover['name']
  onClose?: (blockId: string) => void
}

export function BlockPopover({
  anchor,
  children,
  escapesToAnchor = false,
  name,
  onClose,
  ...props
}: BlockPopoverProps) {
  const editor = useDocumentEditor()
  const store = blockPopoverOf(editor)
  const blockId = useStoreValue(store, open => (open?.name === name ? open.blockId : undefined))
  const lastBox = useRef(new DOMRect())
  const isEscaped = useRef(false)
  const reference = useMemo(() => {
    const find = () =>
      blockId === undefined
        ? undefined
        : (editor.domElement?.querySelector(`[data-id="${CSS.escape(blockId)}"] ${anchor}`) ?? undefined)
    return {
      contextElement: editor.domElement,
      find,
      getBoundingClientRect: () => {
        lastBox.current = find()?.getBoundingClientRect() ?? lastBox.current
        return lastBox.current
      },
    }
  }, [anchor, blockId, editor])
  if (blockId === undefined) return null
  const close = () => {
    if (store.get()?.blockId === blockId) store.set(undefined)
    onClose?.(blockId)
  }
  return (
    <Popover open onOpenChange={isOpen => !isOpen && close()}>
      <PopoverAnchor virtualRef={{ current: reference }} />
      <PopoverContent
        align="start"
        container={editor.portalElement}
        onOpenAutoFocus={() => {
          isEscaped.current = false
        }}
        onEscapeKeyDown={() => {
          isEscaped.current = escapesToAnchor
        }}
        onCloseAutoFocus={() => {
          const button = isEscaped.current && reference.find()
          if (button instanceof HTMLElement) stayAt(button)
        }}
        onInteractOutside={event => {
          // Its own button closes it by itself.
          if (reference.find()?.contains(event.target as Node)) event.preventDefault()
        }}
        {...props}
      >
        {children(blockId, close)}
      </PopoverContent>
    </Popover>
  )
}
