/*
 * Keeps a drawing in step with the text of a code block. Changes to the text, the page's theme or
 * the view mode all lead to `#drawSoon`, which picks the moment, and from there to `#draw`, which
 * replaces what `element` shows. Drawing is asynchronous, so the id in `data-render-id` tells
 * whether a finished result is still wanted. Whoever creates a preview places its element, sets
 * its mode and calls `destroy` at the end.
 */
import { followPageTheme } from '../../base/page-preferences.ts'
import { renderDiagram } from '../../markdown-view/draw-diagram.ts'
import type { CodeBlockViewMode } from './code-state.ts'
import { diagramPicture, formulaSource } from './code-tools.ts'
import { loadTypesetter } from './inline-math.ts'
import { whenNear } from './near-view.ts'

/** A drawing that takes longer than this waits for a pause in the writing. */
const LONG_DRAWING_MS = 40
const PAUSE_MS = 200

/**
 * Counted across all previews, so no two drawings share an id.
 */
let renders = 0

/** Draws the formula or the diagram that a code block holds, from when it first comes near the view. */
export class CodePreview {
  readonly element = document.createElement('div')
  readonly #code: HTMLElement
  readonly #isDiagram: boolean
  readonly #observer = new MutationObserver(() => this.#drawSoon())
  /**
   * Hears false as a drawing begins and true once it has succeeded. After blank or faulty source
   * it stays at false.
   */
  readonly #onDrawn: (isDrawn: boolean) => void
  readonly #stops: (() => void)[] = []
  /**
   * How long the last successful drawing took. It is 0 before the first, which therefore comes
   * with the next frame.
   */
  #duration = 0
  #frame = 0
  #isSeen = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(code: HTMLElement, language: string, onDrawn: (isDrawn: boolean) => void) {
    this.#code = code
    this.#isDiagram = language === 'mermaid'
    this.#onDrawn = onDrawn
    this.element.className = 'corvana-code-block-preview'
    this.element.contentEditable = 'false'
    this.element.role = 'group'
    this.element.ariaLabel = this.#isDiagram ? 'Diagram' : 'Formula'
    this.element.dataset.kind = this.#isDiagram ? 'diagram' : 'formula'
    this.element.dataset.nodeViewHydrated = 'false'
    this.#stops.push(
      whenNear(this.element, () => {
        // Must be set before the call below, since `#drawSoon` does nothing for a preview that
        // hasn't been near.
        this.#isSeen = true
        this.#observer.observe(code, { characterData: true, childList: true, subtree: true })
        if (this.#isDiagram) this.#stops.push(followPageTheme(() => this.#drawSoon()))
        this.#drawSoon()
      }),
    )
  }

  setMode(mode: CodeBlockViewMode, isEditable: boolean): void {
    const { element } = this
    // Read before the new mode overwrites it. Changes made while the source alone was shown drew
    // nothing, so leaving that mode has to catch up.
    const wasHidden = element.dataset.renderViewMode === 'source'
    element.dataset.renderViewMode = mode
    if (mode === 'rendered') element.tabIndex = 0
    else element.removeAttribute('tabindex')
    if (mode === 'rendered' && isEditable) element.title = 'Double-click or press Enter to edit source'
    else element.removeAttribute('title')
    if (wasHidden) this.#drawSoon()
  }

  destroy(): void {
    for (const stop of this.#stops) stop()
    this.#observer.disconnect()
    cancelAnimationFrame(this.#frame)
    clearTimeout(this.#timer)
    // Without its id a drawing still under way is no longer current, and leaves the element alone
    // when it ends.
    delete this.element.dataset.renderId
  }

  #drawSoon(): void {
    if (!this.#isSeen || this.element.dataset.renderViewMode === 'source') return
    // After a drawing of 120 ms each letter starts the 200 ms wait anew; after one of 10 ms the
    // next frame draws.
    if (this.#duration > LONG_DRAWING_MS) {
      clearTimeout(this.#timer)
      this.#timer = setTimeout(() => void this.#draw(), PAUSE_MS)
      return
    }
    // Several changes before a frame share one drawing. The number goes back to 0 first, so that
    // later changes can ask for another.
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0
      void this.#draw()
    })
  }

  async #draw(): Promise<void> {
    const { element } = this
    const id = `corvana-${this.#isDiagram ? 'mermaid' : 'latex'}-${renders++}`
    element.dataset.renderId = id
    const isCurrent = () => element.dataset.renderId === id
    const source = this.#code.textContent ?? ''
    // The old picture stays in place until the new one is ready or fails.
    this.#onDrawn(false)
    if (!source.trim()) {
      element.dataset.nodeViewHydrated = 'true'
      element.replaceChildren()
      delete element.dataset.state
      return
    }
    try {
      const start = performance.now()
      const drawing = this.#isDiagram ? await drawDiagram(source) : await typeset(source)
      // If the text changed during the wait, a later call has put its own id here, and this result
      // is dropped. The same holds for errors below.
      if (!isCurrent()) return
      this.#duration = performance.now() - start
      element.replaceChildren(drawing)
      delete element.dataset.state
      this.#onDrawn(true)
    } catch (error) {
      if (!isCurrent()) return
      const reason = error instanceof Error ? error.message : String(error)
      element.textContent = this.#isDiagram ? `Mermaid syntax error: ${reason}` : 'Unable to render LaTeX.'
      element.dataset.state = 'error'
    }
    element.dataset.nodeViewHydrated = 'true'
  }
}

async function drawDiagram(source: string): Promise<HTMLElement> {
  const { markup, maxWidth, proportion } = diagramPicture(await renderDiagram(source))
  const image = new Image()
  image.className = 'corvana-code-block-mermaid-image'
  image.alt = 'Mermaid diagram'
  image.draggable = false
  image.style.aspectRatio = proportion
  image.style.maxWidth = maxWidth ? `min(100%, ${maxWidth})` : '100%'
  // Unescaped, a `#` in the markup would end the data and begin a fragment.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
  // A picture that isn't read yet would leave its place empty for a moment at every letter.
  await image.decode()
  return image
}

async function typeset(source: string): Promise<HTMLElement> {
  const { typesetMath } = await loadTypesetter()
  const formula = document.createElement('div')
  formula.innerHTML = typesetMath(formulaSource(source), true)
  return formula
}
