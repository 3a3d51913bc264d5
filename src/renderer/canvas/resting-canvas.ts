import type { Editor } from 'tldraw'

/** By then the kit has brought its own small movements to an end. */
const QUIET_MS = 1000
/** The kit's own and the one here. All others wait for something that takes a few frames. */
const USUAL_LISTENERS = 2

/** What the kit's types keep to themselves. */
interface Ticking {
  _tickManager: { isPaused: boolean; start(): void; dispose(): void }
}

/**
 * The kit works at every frame of the screen for as long as a canvas is open, seen or not. Here it rests while nobody
 * does anything and nothing moves. The next event wakes it, and so does whoever waits for a frame.
 */
export function restWhileNothingHappens(editor: Editor): () => void {
  const { _tickManager: ticks } = editor as unknown as Ticking
  let quiet = 0
  const wake = () => {
    quiet = 0
    if (ticks.isPaused && !editor.isDisposed) ticks.start()
  }
  const rest = (elapsed: number) => {
    quiet += elapsed
    if (quiet < QUIET_MS || editor.listenerCount('tick') > USUAL_LISTENERS) return
    // A tool at work may draw on without any event, and so do fading strokes.
    if (!/\.(idle|editing_shape)$/.test(editor.getPath())) return
    if (editor.getInstanceState().scribbles.length === 0) ticks.dispose()
  }
  editor.on('tick', rest)

  const { dispatch, on, once } = editor
  editor.dispatch = info => {
    wake()
    return dispatch.call(editor, info)
  }
  editor.on = ((...args: Parameters<typeof on>) => {
    wake()
    return on.apply(editor, args)
  }) as typeof on
  editor.once = ((...args: Parameters<typeof once>) => {
    wake()
    return once.apply(editor, args)
  }) as typeof once
  return () => {
    Object.assign(editor, { dispatch, on, once })
    editor.off('tick', rest)
    wake()
  }
}
