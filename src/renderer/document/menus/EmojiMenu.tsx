import { SuggestionMenu } from '@blocknote/core/extensions'
import {
  type DefaultReactGridSuggestionItem,
  GridSuggestionMenuController,
  type GridSuggestionMenuProps,
  getDefaultReactEmojiPickerItems,
  useExtension,
} from '@blocknote/react'
import { useCallback, useEffect, useRef } from 'react'
import { cn } from '../../controls/cn.ts'
import { useMarkedOption } from '../../controls/marked-option.ts'
import { menuItemClass, menuPanelClass } from '../../controls/menu-look.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { giveKeyToText, opensEmojiMenu, useTypedMenuKeys } from './typed-menus.ts'

const LEAST_QUERY = 2

/** They come with the first question for one. From then on the next takes no time that anybody could type in. */
let areLoaded = false

async function emojiFor(editor: DocumentEditor, query: string) {
  const items = await getDefaultReactEmojiPickerItems(editor as never, query)
  areLoaded = true
  return items
}

/** ":" and the beginning of a name look for an emoji. */
export function DocumentEmojiMenu() {
  const editor = useDocumentEditor()
  const { clearQuery, closeMenu, store } = useExtension(SuggestionMenu)
  /** What the list shows. */
  const found = useRef({ count: 0, query: '' })
  const getItems = useCallback(
    async (query: string) => {
      const items = await emojiFor(editor, query)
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
      // Nobody has seen a list yet, and a line that came later would stand behind what is typed meanwhile.
      if (!areLoaded) return giveKeyToText(editor, event)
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
      // Better asked before the name is typed.
      if (opens) void emojiFor(editor, 'smile')
      return opens
    },
    [editor],
  )
  return (
    <GridSuggestionMenuController
      columns={10}
      getItems={getItems}
      gridSuggestionMenuComponent={EmojiGrid}
      minQueryLength={LEAST_QUERY}
      shouldOpen={shouldOpen}
      triggerCharacter=":"
    />
  )
}

type Emoji = DefaultReactGridSuggestionItem

function EmojiGrid({ columns, items, onItemClick, selectedIndex = 0 }: GridSuggestionMenuProps<Emoji>) {
  const editor = useDocumentEditor()
  const list = useRef<HTMLDivElement>(null)
  useMarkedOption(
    () => editor.domElement,
    () => list.current,
  )
  useEffect(() => {
    list.current?.children[selectedIndex]?.scrollIntoView({ block: 'nearest' })
  }, [selectedIndex])
  return (
    <div
      ref={list}
      aria-label="Insert an emoji"
      className={cn(menuPanelClass, 'grid')}
      id="bn-suggestion-menu"
      role="listbox"
      style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}
    >
      {items.map((item, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the text takes the keys
        // biome-ignore lint/a11y/useFocusableInteractive: the text keeps the focus
        <div
          key={item.id}
          aria-selected={index === selectedIndex}
          className={cn(menuItemClass, 'justify-center text-lg')}
          data-highlighted={index === selectedIndex || undefined}
          id={`bn-suggestion-menu-item-${index}`}
          role="option"
          onClick={() => onItemClick?.(item)}
        >
          {item.icon}
        </div>
      ))}
    </div>
  )
}
