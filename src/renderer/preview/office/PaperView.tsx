import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import { useReadingPlace } from '../reading-place.ts'
import { type InnerLink, innerLinksOf } from './inner-links.ts'
import type { Paper } from './paper.ts'

/** Pages or slides one below the other. The frame is as tall as its content, so that its place is the page's to keep. */
export function PaperView({ paper, title }: { paper: Paper; title: string }) {
  const scroller = useRef<HTMLElement>(null)
  useReadingPlace(scroller)
  const [room, setRoom] = useState(0)
  /** How much is there: a long file shows its beginning first, and then whatever it becomes as a whole. */
  const [stage, setStage] = useState<'beginning' | 'layout' | 'whole'>(
    paper.beginning ? 'beginning' : 'whole',
  )
  const [measured, setMeasured] = useState<{ paper: Paper; height: number; links: InnerLink[] }>()
  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return undefined
    const observer = new ResizeObserver(() => {
      // Hidden it has no room, and keeps what it had.
      if (element.clientWidth > 0) setRoom(element.clientWidth)
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  // Until the new content is laid out the old height holds, and the place in it with it.
  const height = paper.height ?? measured?.height ?? 2000
  const scale = paper.fits ? room / paper.width : Math.min(1, room / paper.width)
  const lastScale = useRef(scale)
  useLayoutEffect(() => {
    const element = scroller.current
    if (element && lastScale.current > 0 && scale > 0) element.scrollTop *= scale / lastScale.current
    lastScale.current = scale
  }, [scale])

  return (
    <section
      ref={scroller}
      aria-label={title}
      className="relative min-h-0 flex-1 overflow-auto bg-muted outline-none"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
    >
      {room > 0 && (
        <div
          className="relative mx-auto overflow-hidden"
          style={{ height: height * scale, width: paper.width * scale }}
        >
          {stage !== 'beginning' && (
            <PaperFrame
              html={paper.html}
              style={{ height, transform: `scale(${scale})`, width: paper.width }}
              title={title}
              onLoad={() => setStage('whole')}
            />
          )}
          {stage !== 'whole' && paper.beginning && (
            <PaperFrame
              html={paper.beginning}
              style={{ height, transform: `scale(${scale})`, width: paper.width }}
              title={title}
              onLoad={() => setStage('layout')}
            />
          )}
          {measured?.paper === paper &&
            measured.links.map(({ height, left, target, text, top, width }) => (
              <button
                key={`${left} ${top}`}
                type="button"
                aria-label={text}
                className="focus-ring absolute cursor-pointer rounded-sm"
                style={{
                  height: height * scale,
                  left: left * scale,
                  top: top * scale,
                  width: width * scale,
                }}
                onClick={() => scroller.current?.scrollTo({ top: target * scale - 16 })}
              />
            ))}
        </div>
      )}
      {stage === 'whole' && (paper.height === undefined || paper.hasPlaces) && measured?.paper !== paper && (
        // The frame above can't be asked for its height nor its links. This one is never seen, and runs as little.
        <iframe
          aria-hidden
          className="invisible absolute top-0 left-0 h-px"
          sandbox="allow-same-origin"
          srcDoc={paper.html}
          style={{ width: paper.width }}
          tabIndex={-1}
          title={title}
          onLoad={({ currentTarget }) => {
            const page = currentTarget.contentDocument
            const laidOut = page?.documentElement.scrollHeight
            if (page && laidOut) setMeasured({ height: laidOut, links: innerLinksOf(page), paper })
          }}
        />
      )}
    </section>
  )
}

function PaperFrame({
  html,
  onLoad,
  style,
  title,
}: {
  html: string
  onLoad: () => void
  style: CSSProperties
  title: string
}) {
  return (
    <iframe
      className="absolute top-0 left-0 origin-top-left border-0 bg-transparent [color-scheme:light]"
      // No scripts and no origin. Links ask for a window, which the application answers as it does for its own.
      sandbox="allow-popups"
      srcDoc={html}
      style={style}
      title={title}
      onLoad={onLoad}
    />
  )
}
