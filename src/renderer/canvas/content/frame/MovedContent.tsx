import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'

/** An element that content is drawn in wherever it lies: it goes elsewhere as it is, with caret, scrolling and frames. */
export function useContentHost(): HTMLElement {
  const [host] = useState(() => {
    const element = document.createElement('div')
    element.className = 'canvas-embedded-host'
    return element
  })
  return host
}

/** The place that the content comes back to. */
export function ContentHome({
  children,
  homeRef,
  host,
}: {
  children: ReactNode
  homeRef: RefObject<HTMLDivElement | null>
  host: HTMLElement
}) {
  useLayoutEffect(() => void homeRef.current!.append(host), [homeRef, host])
  return (
    <>
      <div ref={homeRef} className="canvas-embedded-host" />
      {createPortal(children, host)}
    </>
  )
}

/** Has the content for as long as this is on the page. */
export function BorrowedContent({
  homeRef,
  host,
}: {
  homeRef: RefObject<HTMLDivElement | null>
  host: HTMLElement
}) {
  const ref = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const home = homeRef.current
    moveElement(host, ref.current!)
    // This runs before the page lets go of the place here.
    return () => {
      if (home) moveElement(host, home)
    }
  }, [homeRef, host])
  return <div ref={ref} className="canvas-embedded-host" />
}

/** What is taken out of the page and put in again loses its scrolling, and a frame its whole page. */
function moveElement(element: HTMLElement, parent: HTMLElement): void {
  const target = parent as HTMLElement & { moveBefore?: (node: Node, before: Node | null) => void }
  if (target.moveBefore && element.isConnected && parent.isConnected) target.moveBefore(element, null)
  else parent.append(element)
}
