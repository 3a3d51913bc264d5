/*
 * Draws a caption as text, or as a field while it is being edited. Both keep their mouse, pointer
 * and key events from the editor around them. The field ends once only: Enter or losing focus
 * saves, Escape discards.
 */
import { useEffect, useRef, useState } from 'react'

const stay = (event: React.SyntheticEvent) => event.stopPropagation()

/** What stands under a picture. */
export function MediaCaption({ caption, onEdit }: { caption: string; onEdit?: () => void }) {
  if (!caption) return null
  if (!onEdit) return <figcaption className="bn-file-caption">{caption}</figcaption>
  // Also stops the browser's own answer to a press, such as placing the cursor; the field can't
  // use this, since it needs that answer, and takes `stay`.
  const hold = (event: React.SyntheticEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <figcaption
      className="bn-file-caption document-image-caption"
      title="Double-click to edit"
      onClick={hold}
      onDoubleClick={onEdit}
      onKeyDown={stay}
      onMouseDown={hold}
      onPointerDown={hold}
    >
      {caption}
    </figcaption>
  )
}

export function MediaCaptionEditor({
  caption,
  kind,
  onClose,
  onLeave,
  onSave,
}: {
  caption: string
  kind: string
  onClose: () => void
  /** The user goes on by keyboard. */
  onLeave: () => void
  onSave: (caption: string) => void
}) {
  const [text, setText] = useState(caption)
  const field = useRef<HTMLInputElement>(null)
  // A ref, because a blur may follow before the next render.
  const isDone = useRef(false)
  useEffect(() => field.current?.select(), [])
  // The first way out wins. After Escape, a blur from the vanishing field would otherwise save the
  // discarded text.
  const finish = (act: () => void) => {
    // A field that goes loses the keyboard, too.
    if (isDone.current) return
    isDone.current = true
    act()
  }
  return (
    <figcaption className="bn-file-caption document-image-caption" contentEditable={false}>
      <input
        ref={field}
        // biome-ignore lint/a11y/noAutofocus: it was asked for just now
        autoFocus
        aria-label={`${kind} caption`}
        className="document-image-caption__input"
        placeholder="write a caption..."
        value={text}
        onBlur={() => finish(() => onSave(text))}
        onChange={event => setText(event.target.value)}
        onClick={stay}
        onDoubleClick={stay}
        onKeyDown={event => {
          event.stopPropagation()
          const { key, nativeEvent } = event
          // Enter and Escape belong to the input method while it composes a character.
          if (nativeEvent.isComposing || (key !== 'Enter' && key !== 'Escape')) return
          finish(() => (key === 'Enter' ? onSave(text) : onClose()))
          // Comes last, so that the selection it sets isn't changed again by the closing.
          onLeave()
        }}
        onMouseDown={stay}
        onPointerDown={stay}
      />
    </figcaption>
  )
}
