import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'

export interface EditorLayout {
  /** What the columns can take. Unknown until the editor was shown. */
  availableWidth: number | undefined
  /** The height of the table as far as it can be seen. */
  frameHeight: number
}

export interface ContentSize {
  h: number
  w: number
}

/** Measures the grid after it was shown and whenever something in it has another size, once a frame. */
export function useEditorLayout(
  rootRef: RefObject<HTMLElement | null>,
  scrollAreaRef: RefObject<HTMLElement | null>,
  isGrid: boolean,
  contentWidth: number,
  onContentSizeChange: ((size: ContentSize) => void) | undefined,
): EditorLayout {
  const [layout, setLayout] = useState<EditorLayout>({ availableWidth: undefined, frameHeight: 0 })
  const latest = useRef({ contentWidth, onContentSizeChange })
  useLayoutEffect(() => {
    latest.current = { contentWidth, onContentSizeChange }
  })

  useEffect(() => {
    const root = rootRef.current
    const scrollArea = scrollAreaRef.current
    // Another layout has taken it out of the page, and the next grid is another one.
    if (!isGrid || !root || !scrollArea) return
    let frame = 0
    const measure = () => {
      const content = scrollArea.firstElementChild as HTMLElement | null
      const availableWidth = scrollArea.clientWidth
      const frameHeight = Math.min(content?.offsetHeight ?? scrollArea.scrollHeight, scrollArea.clientHeight)
      setLayout(known =>
        known.availableWidth === availableWidth && known.frameHeight === frameHeight
          ? known
          : { availableWidth, frameHeight },
      )
      const { contentWidth, onContentSizeChange } = latest.current
      if (!onContentSizeChange) return
      const style = getComputedStyle(root)
      const paddingOf = (...sides: string[]) =>
        sides.reduce(
          (sum, side) => sum + Number.parseFloat(style.getPropertyValue(`padding-${side}`) || '0'),
          0,
        )
      const header = root.firstElementChild as HTMLElement | null
      const headerHeight = header?.contains(scrollArea) ? 0 : (header?.offsetHeight ?? 0)
      onContentSizeChange({
        h: Math.ceil(paddingOf('top', 'bottom') + headerHeight + scrollArea.scrollHeight),
        w: Math.ceil(paddingOf('left', 'right') + contentWidth),
      })
    }
    const measureSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(measure)
    }
    const observer = new ResizeObserver(measureSoon)
    for (const element of [root, root.firstElementChild, scrollArea, scrollArea.firstElementChild]) {
      if (element) observer.observe(element)
    }
    measureSoon()
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [isGrid, rootRef, scrollAreaRef])

  return layout
}
