import { SuggestionMenu } from '@blocknote/core/extensions'
import { GridSuggestionMenuController, getDefaultReactEmojiPickerItems, useExtension } from '@blocknote/react'
import { useCallback, useRef } from 'react'
import { useDocumentEditor } from '../use-document-editor.ts'
import { giveKeyToText, opensEmojiMenu, useTypedMenuKeys } from './typed-menus.ts'

const LEAST_QUERY = 2

/** ":" and the beginning of a name look for an emoji. */
export function DocumentEmojiMenu() {
  const editor = useDocumentEditor()
  const { clearQuery, closeMenu, store } = useExtension(SuggestionMenu)
  /** What the list shows. */
  const found = useRef({ count: 0, query: '' })
  const getItems = useCallback(
    async (query: string) => {
      const items = await getDefaultReactEmojiPickerItems(editor as never, query)
      found.current = { count: items.length, query }
      return items
    },
    [editor],
  )
  const press = useCallback(
    (event: KeyboardEvent, query: string) => {
      if (query.length < LEAST_QUERY || query.startsWith(' ')) return
      const { count, query: shown } = found.current
      if (shown === query) {
        if (count === 0) giveKeyToText(editor, event)
        return
      }
      if (event.key !== 'Enter') return
      // Who types fast presses Enter before the list has followed, and would get what it still shows.
      event.preventDefault()
      event.stopImmediatePropagation()
      void getItems(query).then(([item]) => {
        // What was typed since is no part of the name.
        if (store.state?.query !== query) return closeMenu()
        if (!item) return giveKeyToText(editor, event)
        closeMenu()
        clearQuery()
        item.onItemClick()
      })
    },
    [clearQuery, closeMenu, editor, getItems, store],
  )
  useTypedMenuKeys(editor, ':', press)
  const shouldOpen = useCallback(
    (place: Parameters<typeof opensEmojiMenu>[0]) => {
      const opens = opensEmojiMenu(place)
      // All emoji come with the first question for one, which is better asked before the name is typed.
      if (opens) void getDefaultReactEmojiPickerItems(editor as never, 'smile')
      return opens
    },
    [editor],
  )
  return (
    <GridSuggestionMenuController
      columns={10}
      getItems={getItems}
      minQueryLength={LEAST_QUERY}
      shouldOpen={shouldOpen}
      triggerCharacter=":"
    />
  )
}
