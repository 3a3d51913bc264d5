import type { Editor } from 'tldraw'
import { disposeAll } from '../../shared/disposers.ts'
import { getEditOrigin } from '../base/edit-origin.ts'

/** Calls back for every change of a shape that the canvas can undo. The answered function ends it. */
export function followSteps(editor: Editor, follow: () => void): () => void {
  const { sideEffects } = editor
  const followUser = (source: 'remote' | 'user') => {
    if (source === 'user' && getEditOrigin().origin === 'user') follow()
  }
  const stops = [
    sideEffects.registerAfterCreateHandler('shape', (_shape, source) => followUser(source)),
    sideEffects.registerAfterChangeHandler('shape', (_before, _after, source) => followUser(source)),
    sideEffects.registerAfterDeleteHandler('shape', (_shape, source) => followUser(source)),
  ]
  return () => disposeAll(stops)
}
