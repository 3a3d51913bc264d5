import { type Editor, type TLEditorRunOptions, transaction } from 'tldraw'

/**
 * Makes a change that may fail: all of it, or nothing and its error. One that left the kit's own `run` would end the
 * canvas, and the user would look at a message in place of his drawing.
 */
export function tryChange<Result>(
  editor: Editor,
  change: () => Result,
  options?: TLEditorRunOptions,
): Result {
  let outcome: { error: unknown } | { result: Result } | undefined
  editor.run(() => {
    try {
      outcome = { result: transaction(change) }
    } catch (error) {
      outcome = { error }
    }
  }, options)
  if ('error' in outcome!) throw outcome.error
  return outcome!.result
}
