import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import { typeKeys } from '../base/early-keys.ts'

/** Letters come by themselves into whatever has the keyboard by then, also those that an input method begins. */
const isLetter = (key: string) => [...key].length === 1 || ['Dead', 'Process', 'Unidentified'].includes(key)
const EDITING_KEYS = ['Backspace', 'Enter']

/** Escape leaves the text, so that Tab leads on from there. Who types on instead does so in the text, and loses nothing. */
export const typingAfterEscape = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'typingAfterEscape',
  prosemirrorPlugins: [
    new Plugin({
      view({ dom }) {
        const listening = new AbortController()
        let away: AbortController | undefined
        let lastKey = ''

        const typeOn = (event: KeyboardEvent) => {
          const { altKey, ctrlKey, key, metaKey } = event
          const isEditing = EDITING_KEYS.includes(key)
          const isShown = !dom.closest('[inert]') && dom.checkVisibility?.() !== false
          if (ctrlKey || metaKey || altKey || !isShown || !(isEditing || isLetter(key))) return
          editor.focus()
          if (!isEditing) return
          event.preventDefault()
          void typeKeys([key])
        }
        const stay = () => away?.abort()

        dom.addEventListener(
          'keydown',
          ({ key }) => {
            lastKey = key
          },
          { capture: true, signal: listening.signal },
        )
        dom.addEventListener(
          'blur',
          ({ relatedTarget }) => {
            stay()
            if (relatedTarget || lastKey !== 'Escape') return
            away = new AbortController()
            const options = { capture: true, signal: away.signal }
            window.addEventListener('keydown', typeOn, options)
            // The user has turned to something.
            window.addEventListener('focusin', stay, options)
            window.addEventListener('pointerdown', stay, options)
          },
          { signal: listening.signal },
        )
        return {
          destroy() {
            stay()
            listening.abort()
          },
        }
      },
    }),
  ],
}))
