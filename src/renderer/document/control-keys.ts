import { createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

/** A key that is pressed on a box or a button within the text is for that, and changes no words. */
const isForControl = ({ dom }: EditorView, { target }: Event) => target !== dom

export const controlKeys = createExtension(() => ({
  key: 'controlKeys',
  prosemirrorPlugins: [
    new Plugin({ props: { handleDOMEvents: { keydown: isForControl, keypress: isForControl } } }),
  ],
}))
