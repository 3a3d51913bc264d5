import { useEffect, useRef, useState } from 'react'
import type { PartialDocumentBlock } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { BlockPopover } from './BlockPopover.tsx'

type Choose = (emoji: string) => void

/** The kit and its emoji load with the first of them. Given its data, it asks no server for anything. */
const loadPicker = async () => {
  const [{ Picker }, { default: data }] = await Promise.all([
    import('emoji-mart'),
    import('@emoji-mart/data'),
  ])
  return (choose: Choose): HTMLElement =>
    new Picker({
      data,
      maxFrequentRows: 2,
      onEmojiSelect: ({ native }: { native?: string }) => native && choose(native),
      perLine: 8,
      previewPosition: 'none',
      set: 'native',
      skinTonePosition: 'none',
      theme: document.documentElement.classList.contains('dark') ? 'dark' : 'light',
    }) as unknown as HTMLElement
}

let picker: ReturnType<typeof loadPicker> | undefined

export function CalloutEmojiMenu() {
  const editor = useDocumentEditor()
  return (
    <BlockPopover
      anchor=".document-callout-icon-button"
      aria-label="Callout icon"
      className="document-callout-emoji-popover w-auto overflow-hidden p-0"
      name="emoji"
      onOpenAutoFocus={event => event.preventDefault()}
    >
      {(blockId, close) => (
        <CalloutEmojiPicker
          onChoose={emoji => {
            close()
            if (!editor.getBlock(blockId)) return
            editor.updateBlock(blockId, { props: { emoji } } as PartialDocumentBlock)
            editor.focus()
          }}
        />
      )}
    </BlockPopover>
  )
}

function CalloutEmojiPicker({ onChoose }: { onChoose: Choose }) {
  const container = useRef<HTMLDivElement>(null)
  const [hasFailed, setFailed] = useState(false)
  const choose = useRef(onChoose)
  choose.current = onChoose
  useEffect(() => {
    const place = container.current!
    let isOpen = true
    picker ??= loadPicker()
    picker.then(
      create => isOpen && place.replaceChildren(create(emoji => choose.current(emoji))),
      error => {
        console.warn('The emoji could not be loaded.', error)
        picker = undefined
        if (isOpen) setFailed(true)
      },
    )
    return () => {
      isOpen = false
      place.replaceChildren()
    }
  }, [])
  if (hasFailed) return <p className="p-3 text-muted-foreground">Unable to load emoji.</p>
  return <div ref={container} className="document-callout-emoji-picker" />
}
