import type { Editor } from 'tldraw'

const passedOn = new WeakSet<Event>()

/** The wheel over this element moves the canvas, as if nothing lay over it. The answered function ends it. */
export function passWheelOn(editor: Editor, element: HTMLElement, isWanted: () => boolean): () => void {
  const passOn = (event: WheelEvent) => {
    if (passedOn.has(event) || !isWanted()) return
    event.preventDefault()
    const copy = new WheelEvent(event.type, event)
    passedOn.add(copy)
    editor.getContainer().querySelector('.tl-canvas')?.dispatchEvent(copy)
  }
  element.addEventListener('wheel', passOn, { passive: false })
  return () => element.removeEventListener('wheel', passOn)
}
