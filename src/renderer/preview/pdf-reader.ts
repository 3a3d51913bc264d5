import {
  AnnotationEditorType,
  AnnotationMode,
  getDocument,
  type PDFDocumentProxy,
  PDFWorker,
} from 'pdfjs-dist'
// After the kit itself, which it looks for.
import {
  EventBus,
  FindState,
  LinkTarget,
  PDFFindController,
  PDFLinkService,
  PDFViewer,
} from 'pdfjs-dist/web/pdf_viewer.mjs'
import { ValueStore } from '../base/value-store.ts'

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

async function openPdf(address: string) {
  const data = await (await fetch(address)).arrayBuffer()
  return getDocument({
    BinaryDataFactory: PdfData,
    data,
    // Letters of another width than the file counts with would run into each other.
    useSystemFonts: false,
    useWorkerFetch: false,
    worker,
  })
}

/** The first pages as pictures, sharp enough for paper. */
export async function drawPdfPages(address: string, maxPages: number): Promise<HTMLImageElement[]> {
  const task = await openPdf(address)
  try {
    const pdf = await task.promise
    const pictures: HTMLImageElement[] = []
    for (let number = 1; number <= Math.min(maxPages, pdf.numPages); number++) {
      const page = await pdf.getPage(number)
      const viewport = page.getViewport({ scale: 2 })
      const canvas = document.createElement('canvas')
      canvas.width = viewport.width
      canvas.height = viewport.height
      await page.render({ canvas, viewport }).promise
      const picture = new Image()
      picture.alt = `Page ${number}`
      picture.src = canvas.toDataURL('image/jpeg', 0.9)
      pictures.push(picture)
    }
    return pictures
  } finally {
    await task.destroy()
  }
}

/** The viewer makes something for every page that a file claims to have, and a small file can claim millions. */
export const MAX_PDF_PAGES = 10_000

function withFirstPages(pdf: PDFDocumentProxy): PDFDocumentProxy {
  if (pdf.numPages <= MAX_PDF_PAGES) return pdf
  return new Proxy(pdf, {
    get(target, name) {
      if (name === 'numPages') return MAX_PDF_PAGES
      const value = Reflect.get(target, name, target)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
}

export interface PdfReaderState {
  matches: { current: number; total: number }
  page: number
  /** None until the file is open. */
  pages?: number
  /** The file has more pages than are shown. */
  isCut: boolean
  /** 1 is the size that the file gives. */
  scale: number
}

/** The kit's viewer in an element of ours: it draws the pages near the view, leads along links and finds words. */
export class PdfReader {
  readonly state = new ValueStore<PdfReaderState>({
    isCut: false,
    matches: { current: 0, total: 0 },
    page: 1,
    scale: 1,
  })
  readonly #bus = new EventBus()
  readonly #viewer: PDFViewer
  readonly #links: PDFLinkService
  readonly #finder: PDFFindController
  readonly #loading: Promise<ReturnType<typeof getDocument>>
  readonly #resizing: ResizeObserver
  #isEnded = false
  /** The kit reads the pages one by one, and can't be sent on meanwhile. */
  #isLooking = false

  constructor(container: HTMLDivElement, address: string, onError: (error: unknown) => void) {
    const eventBus = this.#bus
    this.#links = new PDFLinkService({ eventBus, externalLinkTarget: LinkTarget.BLANK })
    this.#finder = new PDFFindController({ eventBus, linkService: this.#links })
    this.#viewer = new PDFViewer({
      // The kit's editor would take every picture that is dropped anywhere in the window.
      annotationEditorMode: AnnotationEditorType.DISABLE,
      // Fields can't be filled in, since nothing here would save them.
      annotationMode: AnnotationMode.ENABLE,
      container,
      eventBus,
      findController: this.#finder,
      linkService: this.#links,
      removePageBorders: true,
    })
    this.#links.setViewer(this.#viewer)
    eventBus.on('pagesinit', () => {
      this.#viewer.currentScaleValue = 'auto'
    })
    eventBus.on('pagechanging', ({ pageNumber }: { pageNumber: number }) => this.#set({ page: pageNumber }))
    eventBus.on('scalechanging', ({ scale }: { scale: number }) => this.#set({ scale }))
    const follow = ({ matchesCount, state }: { matchesCount: PdfReaderState['matches']; state?: number }) => {
      this.#isLooking = state === FindState.PENDING
      this.#set({ matches: { current: matchesCount.current, total: matchesCount.total } })
    }
    eventBus.on('updatefindmatchescount', follow)
    eventBus.on('updatefindcontrolstate', follow)
    // A size that follows the window's is worked out anew.
    this.#resizing = new ResizeObserver(() => {
      const value = this.#viewer.currentScaleValue
      if (this.#viewer.pagesCount > 0 && value === 'auto') this.#viewer.currentScaleValue = value
      this.#viewer.update()
    })
    this.#resizing.observe(container)

    this.#loading = openPdf(address)
    this.#loading
      .then(task => task.promise)
      .then(
        pdf => this.#show(pdf),
        error => !this.#isEnded && onError(error),
      )
  }

  #show(pdf: PDFDocumentProxy): void {
    if (this.#isEnded) return
    const shown = withFirstPages(pdf)
    this.#set({ isCut: shown !== pdf, pages: shown.numPages })
    this.#viewer.setDocument(shown)
    this.#links.setDocument(shown)
  }

  #set(change: Partial<PdfReaderState>): void {
    if (!this.#isEnded) this.state.set({ ...this.state.get(), ...change })
  }

  goTo(page: number): void {
    if (Number.isInteger(page) && page >= 1 && page <= this.#viewer.pagesCount)
      this.#viewer.currentPageNumber = page
  }

  zoom(steps: number): void {
    this.#viewer.updateScale({ drawingDelay: 200, steps })
  }
  fit(): void {
    this.#viewer.currentScaleValue = 'auto'
  }

  find(query: string, { isNew = false, previous = false } = {}): void {
    if (this.#isLooking && !isNew) return
    this.#bus.dispatch('find', {
      caseSensitive: false,
      entireWord: false,
      findPrevious: previous,
      highlightAll: true,
      matchDiacritics: false,
      query,
      source: this,
      type: isNew ? '' : 'again',
    })
  }
  endSearch(): void {
    this.#bus.dispatch('findbarclose', { source: this })
    this.#set({ matches: { current: 0, total: 0 } })
  }

  dispose(): void {
    this.#isEnded = true
    this.#resizing.disconnect()
    this.#viewer.setDocument(null as never)
    this.#links.setDocument(null as never)
    void this.#loading.then(task => task.destroy()).catch(() => undefined)
  }
}
