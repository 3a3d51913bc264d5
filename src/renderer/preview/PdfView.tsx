import { getDocument, type PDFDocumentProxy, PDFWorker, TextLayer } from 'pdfjs-dist'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { Spinner } from '../controls/spinner.tsx'
import './pdf-view.css'

/** One reads all files of the page. The kit would end one of its own together with the file it was made for. */
const worker = PDFWorker.create({
  port: new Worker(new URL('../../../node_modules/pdfjs-dist/build/pdf.worker.min.mjs', import.meta.url), {
    name: 'corvana-pdf',
    type: 'module',
  }),
})

/** The kit asks for such data when a file needs it. */
class PdfData {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    return (await import('./pdf-data.ts')).readPdfData(filename)
  }
}

const MAX_PAGE_WIDTH = 920

/** The pages of a PDF file, one below the other. Only those near the view are drawn. */
export function PdfView({
  address,
  onError,
  title,
}: {
  address: string
  onError: () => void
  title: string
}) {
  const [pdf, setPdf] = useState<PDFDocumentProxy>()
  const list = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(0)
  const fail = useEffectEvent(onError)

  useEffect(() => {
    const loading = fetch(address)
      .then(response => response.arrayBuffer())
      .then(data =>
        getDocument({
          BinaryDataFactory: PdfData,
          data,
          // Letters of another width than the file counts with would run into each other.
          useSystemFonts: false,
          useWorkerFetch: false,
          worker,
        }),
      )
    let isCurrent = true
    loading
      .then(task => task.promise)
      .then(
        loaded => isCurrent && setPdf(loaded),
        error => {
          if (!isCurrent) return
          console.warn('A PDF file could not be read.', error)
          fail()
        },
      )
    return () => {
      isCurrent = false
      void loading.then(task => task.destroy()).catch(() => undefined)
    }
  }, [address])

  useLayoutEffect(() => {
    const element = list.current!
    const measure = () => setWidth(Math.min(MAX_PAGE_WIDTH, element.clientWidth - 48))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  return (
    <section
      ref={list}
      aria-label={title}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      className="scrollbar-thin focus-ring-inset flex min-h-0 flex-1 flex-col items-center gap-4 overflow-y-auto bg-muted p-6 *:shrink-0"
    >
      {!pdf && <Spinner aria-label="Loading preview" className="m-auto text-muted-foreground" />}
      {pdf &&
        width > 0 &&
        Array.from({ length: pdf.numPages }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a page is its number
          <PdfPage key={index} number={index + 1} pdf={pdf} width={width} />
        ))}
    </section>
  )
}

/** Until a page was seen it is taken to be as high as most are. */
const USUAL_PROPORTION = Math.SQRT2

function PdfPage({ number, pdf, width }: { number: number; pdf: PDFDocumentProxy; width: number }) {
  const frame = useRef<HTMLDivElement>(null)
  const [isNear, setNear] = useState(false)
  const [proportion, setProportion] = useState(USUAL_PROPORTION)

  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => setNear(entry!.isIntersecting), {
      root: frame.current!.parentElement,
      rootMargin: '100%',
    })
    observer.observe(frame.current!)
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    const element = frame.current!
    if (!isNear) {
      element.replaceChildren()
      return undefined
    }
    let stop = () => {}
    let isCurrent = true
    const draw = async () => {
      const page = await pdf.getPage(number)
      if (!isCurrent) return
      const natural = page.getViewport({ scale: 1 })
      setProportion(natural.height / natural.width)
      const viewport = page.getViewport({ scale: width / natural.width })
      const canvas = document.createElement('canvas')
      const density = window.devicePixelRatio
      canvas.width = Math.floor(viewport.width * density)
      canvas.height = Math.floor(viewport.height * density)
      const rendering = page.render({ canvas, transform: [density, 0, 0, density, 0, 0], viewport })
      const text = document.createElement('div')
      text.className = 'pdf-text'
      text.style.setProperty('--total-scale-factor', String(viewport.scale))
      const layer = new TextLayer({ container: text, textContentSource: page.streamTextContent(), viewport })
      stop = () => {
        rendering.cancel()
        layer.cancel()
      }
      await rendering.promise
      // The last drawing stays until this one is done.
      if (isCurrent) element.replaceChildren(canvas, text)
      await layer.render()
    }
    draw().catch(error => {
      if (isCurrent) console.warn(`Page ${number} of a PDF file could not be drawn.`, error)
    })
    return () => {
      isCurrent = false
      stop()
    }
  }, [isNear, number, pdf, width])

  return (
    <div
      ref={frame}
      className="relative overflow-hidden bg-white shadow-raised dark:invert dark:hue-rotate-180 [&>canvas]:size-full"
      data-pdf-page={number}
      style={{ height: Math.round(width * proportion), width }}
    />
  )
}
