import { filterSuggestionItems, SideMenuExtension, SuggestionMenu } from '@blocknote/core/extensions'
import { SuggestionMenuController, type SuggestionMenuProps, useExtension } from '@blocknote/react'
import { type Middleware, offset, size } from '@floating-ui/react'
import { DatabaseIcon, MessageSquareQuoteIcon, SparklesIcon } from 'lucide-react'
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { cn } from '../../controls/cn.ts'
import { useMarkedOption } from '../../controls/marked-option.ts'
import {
  menuItemClass,
  menuLabelClass,
  menuPanelClass,
  menuSeparatorClass,
  menuShortcutClass,
} from '../../controls/menu-look.ts'
import { useOptionalWorkspaceChat } from '../../workspace/workspace-chat.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'
import { getSlashMenuItems, SLASH_MENU_GROUPS, SLASH_MENU_KEYS, type SlashMenuItem } from './slash-items.ts'
import { giveKeyToText, opensSlashMenu, useTypedMenuKeys } from './typed-menus.ts'

const MAX_HEIGHT = 420
const WINDOW_PADDING = 10
const CARET_DISTANCE = 16
/** So much of what is above and below the chosen row stays in view. */
const ROW_MARGIN = 24

/** Below the line where the whole list fits, else where there is more room. Its rows come later than its place. */
const chooseSide: Middleware = {
  name: 'chooseSide',
  fn({ elements: { reference }, placement }) {
    const line = reference.getBoundingClientRect()
    const { contextElement } = reference as { contextElement?: Element }
    const frame = contextElement?.closest('.workspace-document-editor')?.getBoundingClientRect()
    const used = CARET_DISTANCE + WINDOW_PADDING
    const above = line.top - Math.max(0, frame?.top ?? 0) - used
    const below = Math.min(innerHeight, frame?.bottom ?? innerHeight) - line.bottom - used
    const side = below < MAX_HEIGHT && above > below ? 'top-start' : 'bottom-start'
    return placement === side ? {} : { reset: { placement: side } }
  },
}

/** "/" in a line lists what can be put there. */
export function DocumentSlashMenu() {
  const editor = useDocumentEditor()
  const hasChat = useOptionalWorkspaceChat(chat => chat?.hasDock === true && chat.chatScope !== undefined)
  const items = useMemo(
    () =>
      getSlashMenuItems(
        editor,
        {
          ask: <SparklesIcon />,
          callout: <MessageSquareQuoteIcon />,
          database: <DatabaseIcon />,
        },
        hasChat,
      ),
    [editor, hasChat],
  )
  const getItems = useCallback(async (query: string) => itemsFor(query, items), [items])
  const press = useCallback(
    (event: KeyboardEvent, query: string) => {
      if (itemsFor(query, items).length === 0) giveKeyToText(editor, event)
    },
    [editor, items],
  )
  useTypedMenuKeys(editor, '/', press)
  const floating = useMemo(
    () => ({
      elementProps: {
        'data-corvana-slash-menu': '',
        // The text keeps the keyboard.
        onMouseDownCapture: (event: React.MouseEvent) => event.preventDefault(),
        style: { zIndex: 10001 },
      },
      useFloatingOptions: {
        middleware: [
          offset(CARET_DISTANCE),
          chooseSide,
          size({
            apply({ availableHeight, elements }) {
              const height = Math.max(0, Math.min(MAX_HEIGHT, availableHeight))
              elements.floating.style.setProperty('--slash-menu-height', `${height}px`)
            },
            padding: WINDOW_PADDING,
          }),
        ],
      },
    }),
    [],
  )
  return (
    <SuggestionMenuController
      floatingUIOptions={floating as never}
      getItems={getItems}
      shouldOpen={opensSlashMenu}
      suggestionMenuComponent={SlashMenuList}
      triggerCharacter="/"
      onItemClick={item => item.onItemClick()}
    />
  )
}

const itemsFor = (query: string, items: readonly SlashMenuItem[]) =>
  filterSuggestionItems(items as never, query) as unknown as SlashMenuItem[]

const rowId = (place: number) => `bn-suggestion-menu-item-${place}`

/** Keeps the row with its neighbours in view, and moves nothing but the list. */
function scrollToRow(list: HTMLElement, row: Element): void {
  const [frame, box] = [list.getBoundingClientRect(), row.getBoundingClientRect()]
  if (box.top < frame.top + ROW_MARGIN) list.scrollTop += box.top - frame.top - ROW_MARGIN
  else if (box.bottom > frame.bottom - ROW_MARGIN) list.scrollTop += box.bottom - frame.bottom + ROW_MARGIN
}

function SlashMenuList({ items, loadingState, onItemClick }: SuggestionMenuProps<SlashMenuItem>) {
  const editor = useDocumentEditor()
  const sideMenu = useExtension(SideMenuExtension)
  const { store } = useExtension(SuggestionMenu)
  const list = useRef<HTMLDivElement>(null)
  const pointer = useRef<string>(undefined)
  const [chosen, setChosen] = useState({ index: 0, items })
  // What is typed next has another first match.
  const index = chosen.items === items ? Math.min(chosen.index, Math.max(0, items.length - 1)) : 0

  useMarkedOption(
    () => editor.domElement,
    () => list.current,
  )
  useEffect(() => sideMenu.hideMenuIfNotFrozen(), [sideMenu])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first of other rows is marked
  useLayoutEffect(() => {
    list.current?.scrollTo({ top: 0 })
  }, [items])
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.isComposing || !editor.domElement?.contains(event.target as Element)) return
      if (!handleKey(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const handleKey = ({ altKey, code, ctrlKey, key, metaKey }: KeyboardEvent): boolean => {
      const move = (to: number) => {
        const next = Math.max(0, Math.min(items.length - 1, to))
        setChosen({ index: next, items })
        // A row that the pointer marks stays below it.
        const row = list.current?.querySelector(`#${rowId(next)}`)
        if (row) scrollToRow(list.current!, row)
        return true
      }
      if (altKey && !ctrlKey && !metaKey) {
        const item = items.find(({ key }) => key === SLASH_MENU_KEYS[code])
        if (item) onItemClick?.(item)
        return item !== undefined
      }
      if (key === 'ArrowDown') return move(index + 1)
      if (key === 'ArrowUp') return move(index - 1)
      if (key === 'PageDown') return move(items.length - 1)
      if (key === 'PageUp') return move(0)
      // Right after "/" it would indent the line.
      if (key === 'Tab') return true
      if (key !== 'Enter') return false
      // Who types fast presses Enter before the list has followed.
      const current = itemsFor(store.state?.query ?? '', items)
      const item = current.find(item => item === items[index]) ?? current[0]
      if (item) onItemClick?.(item)
      return true
    }
    // What lies behind stays where it is.
    const scroll = (event: WheelEvent) => {
      if (!list.current?.contains(event.target as Element)) event.preventDefault()
    }
    const container = editor.domElement?.closest<HTMLElement>('.workspace-document-editor')
    window.addEventListener('keydown', press, true)
    container?.addEventListener('wheel', scroll, { capture: true, passive: false })
    return () => {
      window.removeEventListener('keydown', press, true)
      container?.removeEventListener('wheel', scroll, true)
    }
  }, [editor, index, items, onItemClick, store])

  return (
    <div
      ref={list}
      aria-label="Insert a block"
      className={cn(menuPanelClass, 'corvana-document-slash-menu max-h-(--slash-menu-height) w-75')}
      id="bn-suggestion-menu"
      role="listbox"
      tabIndex={-1}
    >
      {SLASH_MENU_GROUPS.map(group => {
        const rows = items.filter(item => item.group === group)
        if (rows.length === 0) return null
        return (
          <fieldset key={group} aria-label={group} className="group">
            <div className={cn(menuSeparatorClass, 'group-first:hidden')} />
            <div className={menuLabelClass}>{group}</div>
            {rows.map(item => {
              const place = items.indexOf(item)
              return (
                <button
                  key={item.key}
                  aria-selected={place === index}
                  // The kit's icons are drawn as areas; a line around them would make them bold.
                  className={cn(menuItemClass, 'w-full [&>svg[fill=currentColor]]:stroke-0')}
                  data-corvana-slash-menu-active={place === index || undefined}
                  data-highlighted={place === index || undefined}
                  id={rowId(place)}
                  role="option"
                  tabIndex={-1}
                  type="button"
                  onClick={() => onItemClick?.(item)}
                  onMouseMove={({ clientX, clientY }) => {
                    // A list that scrolls below a resting pointer chooses nothing.
                    const at = `${clientX},${clientY}`
                    if (pointer.current !== undefined && pointer.current !== at)
                      setChosen({ index: place, items })
                    pointer.current = at
                  }}
                >
                  {item.icon}
                  {item.title}
                  {item.markdownSyntax && (
                    <span className={cn(menuShortcutClass, 'font-mono')}>{item.markdownSyntax}</span>
                  )}
                </button>
              )
            })}
          </fieldset>
        )
      })}
      {items.length === 0 && loadingState === 'loaded' && (
        <div className="p-2 text-muted-foreground">No blocks found</div>
      )}
    </div>
  )
}
