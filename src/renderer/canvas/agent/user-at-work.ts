import { atom, type Editor, react } from 'tldraw'

/** Who hasn't pressed anything for so long does something else. */
const PAUSE_MS = 3000

/**
 * The user's hand on a canvas. A change while it is down would tear the line that is being drawn, or throw away the shape
 * that is being dragged.
 */
export class HandOnCanvas {
  #usedAt = Number.NEGATIVE_INFINITY
  readonly #editor: Editor
  /** What lies on the canvas, such as a document, keeps its presses from the canvas kit. */
  readonly #presses = atom('presses on the canvas', 0)
  readonly #open = new AbortController()

  constructor(editor: Editor) {
    this.#editor = editor
    const { signal } = this.#open
    editor.getContainer().addEventListener('pointerdown', () => this.#press(), { capture: true, signal })
  }

  end(): void {
    this.#open.abort()
  }

  get isDown(): boolean {
    const { inputs } = this.#editor
    return this.#presses.get() > 0 || inputs.getIsPointing() || inputs.getIsPinching()
  }

  /** The next line may begin at any moment. */
  get isInUse(): boolean {
    return this.isDown || performance.now() - this.#usedAt < PAUSE_MS
  }

  /** Resolves at once while nothing is pressed. Throws the signal's reason. */
  async lifted(signal: AbortSignal): Promise<void> {
    signal.throwIfAborted()
    if (!this.isDown) return
    let end = () => {}
    const lifted = new Promise<void>((resolve, reject) => {
      const cancel = () => reject(signal.reason)
      signal.addEventListener('abort', cancel)
      const stop = react('hand on the canvas', () => {
        if (!this.isDown) resolve()
      })
      end = () => {
        signal.removeEventListener('abort', cancel)
        stop()
      }
    })
    await lifted.finally(end)
  }

  #press(): void {
    // Nobody can draw on a paper that is still moving.
    this.#editor.stopCameraAnimation()
    this.#presses.update(count => count + 1)
    const held = new AbortController()
    const release = () => {
      held.abort()
      this.#usedAt = performance.now()
      // Whoever follows the pointer hears of it first.
      setTimeout(() => this.#presses.update(count => count - 1))
    }
    const options = { capture: true, signal: held.signal }
    window.addEventListener('pointerup', release, options)
    window.addEventListener('pointercancel', release, options)
    // It may have been lifted where the page hears nothing.
    window.addEventListener('pointermove', ({ buttons }) => buttons === 0 && release(), options)
  }
}

const IN_USE = 'input, textarea, [contenteditable="true"], [role="menu"], [role="dialog"]'

/** Somebody writes in a shape, or crops a picture: what is selected and in view is his. */
export function isWritingOnCanvas(editor: Editor): boolean {
  if (editor.getEditingShapeId() || editor.getCroppingShapeId()) return true
  const { activeElement } = document
  return editor.getContainer().contains(activeElement) && activeElement?.closest(IN_USE) != null
}

/**
 * Runs a step that selects what it makes and shows it. The view of somebody who draws or writes stays where it is, and
 * who writes keeps what is selected, too.
 */
export function besideTheUser<Result>(editor: Editor, hand: HandOnCanvas, step: () => Result): Result {
  const isWriting = isWritingOnCanvas(editor)
  if (!isWriting && !hand.isInUse) return step()
  const camera = editor.getCamera()
  const selected = editor.getSelectedShapeIds()
  const result = step()
  editor.stopCameraAnimation()
  editor.setCamera(camera, { immediate: true })
  if (isWriting) editor.setSelectedShapes(selected.filter(id => editor.getShape(id)))
  return result
}
