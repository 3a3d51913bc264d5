import { GridSuggestionMenuController, getDefaultReactEmojiPickerItems } from '@blocknote/react'
import { useCallback, useRef } from 'react'
import { useDocumentEditor } from '../use-document-editor.ts'
import { opensEmojiMenu, useKeysWithoutMatch } from './typed-menus.ts'

/** ":" and the beginning of a name look for an emoji. */
export function DocumentEmojiMenu() {
  const editor = useDocumentEditor()
  /** What was looked for last, if it was found. What is typed on from there is still being looked for. */
  const found = useRef<string>(undefined)
  const getItems = useCallback(
    async (query: string) => {
      const items = await getDefaultReactEmojiPickerItems(editor as never, query)
      found.current = items.length > 0 ? query : undefined
      return items
    },
    [editor],
  )
  const hasMatch = useCallback(
    (query: string) => found.current !== undefined && query.startsWith(found.current),
    [],
  )
  useKeysWithoutMatch(editor, ':', hasMatch)
  return (
    <GridSuggestionMenuController
      columns={10}
      getItems={getItems}
      minQueryLength={2}
      shouldOpen={opensEmojiMenu}
      triggerCharacter=":"
    />
  )
}
