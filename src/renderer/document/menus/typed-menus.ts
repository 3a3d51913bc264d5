import { SuggestionMenu } from '@blocknote/core/extensions'
import type { EditorState } from 'prosemirror-state'
import { useEffect } from 'react'
import type { DocumentEditor } from '../document-schema.ts'
import { titleBlockEnd } from '../headings/title-info.ts'

/** Menus that a typed character opens. Within a word it is that character and nothing else. */

type Place = Pick<EditorState, 'doc' | 'selection'>

/** The last character in front of the cursor. */
function characterBefore({ selection: { $from } }: Place): string {
  const isLineEnd = (name: string) => name === 'hardBreak'
  // Some characters are two of JavaScript's.
  const start = Math.max(0, $from.parentOffset - 2)
  const text = $from.parent.textBetween(start, $from.parentOffset, undefined, ({ type }) =>
    isLineEnd(type.name) ? '\n' : '\ufffc',
  )
  return /.$/su.exec(text)?.[0] ?? ''
}

const isInBody = ({ doc, selection }: Place) => selection.from >= (titleBlockEnd(doc) ?? 0)

const WORD_PART = /[!-~\p{L}\p{M}\p{N}\p{S}\ufffc]/u
/** Scripts whose words stand without blanks between them: there a word may always begin. */
const WITHOUT_BLANKS =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Bopo}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}\p{scx=Tibt}]/u

/** "/" lists blocks, but not in "km/h", "and/or" or an address. */
export function opensSlashMenu(place: Place): boolean {
  const before = characterBefore(place)
  const isInTable = place.selection.$from.parent.type.isInGroup('tableContent')
  return isInBody(place) && !isInTable && (!WORD_PART.test(before) || WITHOUT_BLANKS.test(before))
}

/** ":" looks for an emoji, but not in "12:30" or after "note". */
export function opensEmojiMenu(place: Place): boolean {
  return isInBody(place) && /^\s?$/.test(characterBefore(place))
}

/**
 * Tells of Enter and the arrows while the menu of a character is open, before the kit's menus hear them: those keep such
 * keys to themselves even where they have nothing to offer.
 */
export function useTypedMenuKeys(
  editor: DocumentEditor,
  trigger: string,
  press: (event: KeyboardEvent, query: string) => void,
): void {
  useEffect(() => {
    const menu = editor.getExtension(SuggestionMenu)
    const listen = (event: KeyboardEvent) => {
      const { query = '', show, triggerCharacter } = menu?.store.state ?? {}
      const isInText = editor.domElement?.contains(event.target as Element)
      if (!show || triggerCharacter !== trigger || !isInText || event.isComposing) return
      if (/^(?:Arrow|Enter$)/.test(event.key)) press(event, query)
    }
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [editor, press, trigger])
}

/** Closes the menu and lets the text have the key. */
export function giveKeyToText(editor: DocumentEditor, event: KeyboardEvent): void {
  editor.getExtension(SuggestionMenu)?.closeMenu()
  event.stopImmediatePropagation()
  const { prosemirrorView: view } = editor
  if (view.someProp('handleKeyDown', handle => handle(view, event))) event.preventDefault()
}
