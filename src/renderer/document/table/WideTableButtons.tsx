import { TableHandlesExtension } from '@blocknote/core/extensions'
import { ExtendButton, type ExtendButtonProps, useExtensionState } from '@blocknote/react'
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { DocumentEditor } from '../document-schema.ts'
import { focusText } from '../focus-text.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** A table that is wider than the text goes on out of sight. Its buttons stand at what is seen of it. */

const INSIDE_EDGE = 4
const OUTSIDE_EDGE = 22

/** What is seen of a table, and its own place, which may begin and end out of sight. */
function placesOf(frame: Element) {
  const table = frame.querySelector('table')
  return table && { seen: frame.getBoundingClientRect(), whole: table.getBoundingClientRect() }
}

const frameOf = (editor: DocumentEditor, id: string | undefined) =>
  id && editor.domElement?.querySelector(`[data-id="${CSS.escape(id)}"] .tableWrapper`)

/** The kit puts the handle of a row where the whole table begins: it stays where it is before anything is scrolled. */
export function useRowHandleInSight(
  handle: RefObject<HTMLElement | null>,
  editor: DocumentEditor,
  id: string | undefined,
): void {
  useLayoutEffect(() => {
    const frame = frameOf(editor, id)
    const style = handle.current?.parentElement?.style
    if (frame && style) style.translate = `${frame.scrollLeft}px`
  })
}

export function DocumentExtendButton(props: ExtendButtonProps) {
  const editor = useDocumentEditor()
  const id = useExtensionState(TableHandlesExtension, { selector: state => state?.block.id })
  const box = useRef<HTMLDivElement>(null)
  // The kit's box around it lies beside the whole table: left there, it would also make the page wider than the window.
  useLayoutEffect(() => {
    const frame = frameOf(editor, id)
    const places = frame ? placesOf(frame) : undefined
    const style = box.current?.parentElement?.style
    if (!places || !style) return
    const { seen, whole } = places
    if (props.orientation === 'addOrRemoveColumns') {
      style.translate = `${Math.min(0, seen.right - whole.right)}px`
    } else {
      const [left, right] = [Math.max(seen.left, whole.left), Math.min(seen.right, whole.right)]
      style.maxWidth = `${right - left}px`
      // In the middle of the table, wherever that is.
      style.translate = `${(left + right - whole.left - whole.right) / 2}px`
    }
  })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: It only hears of a press on the button inside.
    <div
      ref={box}
      className="size-full"
      onMouseDown={() => {
        // Once the rows or columns are there.
        const end = () => setTimeout(() => focusText(editor))
        window.addEventListener('mouseup', end, { once: true })
      }}
    >
      <ExtendButton {...props} />
    </div>
  )
}

/** The kit offers a new column beside the last one: there it is told of a pointer at the edge of what is seen. */
export function useEdgeOfWideTables(editor: DocumentEditor): void {
  useEffect(() => {
    const move = (event: MouseEvent) => {
      const { clientX, clientY, isTrusted, target } = event
      const around = editor.domElement?.closest('.workspace-document-editor')
      if (!isTrusted || event.buttons > 0 || !around?.contains(target as Node)) return
      const beside = document.elementFromPoint(clientX - OUTSIDE_EDGE - 2, clientY)
      const frame = beside?.closest('.tableWrapper')
      const places = frame && editor.domElement?.contains(frame) ? placesOf(frame) : undefined
      if (!places) return
      const { seen, whole } = places
      const isAtEdge = clientX > seen.right - INSIDE_EDGE && clientX < seen.right + OUTSIDE_EDGE
      if (!isAtEdge || whole.right <= seen.right) return
      const place = { bubbles: true, clientX: whole.right, clientY }
      frame!.dispatchEvent(new MouseEvent('mousemove', place))
    }
    // After the kit has heard of it, which takes the room beside the table for none of its own.
    document.addEventListener('mousemove', move)
    return () => document.removeEventListener('mousemove', move)
  }, [editor])
}
