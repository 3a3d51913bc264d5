import { type CSSProperties, useLayoutEffect, useRef } from 'react'
import type { Editor, TLShapeId } from 'tldraw'

/**
 * Stands for a shape's content in a picture of the canvas: a copy of what is on the page, for kits that need a while
 * before they have drawn anything.
 */
export function ShapePicture({
  className,
  editor,
  id,
  style,
}: {
  /** Of the element whose content is copied. */
  className: string
  editor: Editor
  id: TLShapeId
  style: CSSProperties
}) {
  const elementRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const shown = editor.getContainer().querySelector(`[data-shape-id="${id}"] .${className}`)
    const copy = shown?.cloneNode(true) as Element | undefined
    for (const selected of copy?.querySelectorAll('.selected') ?? []) selected.classList.remove('selected')
    for (const open of copy?.querySelectorAll('[contenteditable]') ?? []) open.remove()
    elementRef.current?.replaceChildren(...(copy?.childNodes ?? []))
  }, [className, editor, id])
  // The kit leaves out a size of text that is the browser's own, though its pictures have a smaller one around it.
  return <div ref={elementRef} className={className} style={{ ...style, fontSize: 16 }} />
}
