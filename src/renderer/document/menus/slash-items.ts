import { insertOrUpdateBlockForSlashMenu } from '@blocknote/core/extensions'
import { type DefaultReactSuggestionItem, getDefaultReactSlashMenuItems } from '@blocknote/react'
import { createDatabaseBlockDocument } from '../blocks/block-table.ts'
import type { DocumentEditor } from '../document-schema.ts'

export const SLASH_MENU_GROUPS = ['Suggested', 'Basic blocks', 'Media', 'Advanced'] as const

export type SlashMenuGroup = (typeof SLASH_MENU_GROUPS)[number]

export interface SlashMenuItem {
  aliases: readonly string[]
  group: SlashMenuGroup
  icon: DefaultReactSuggestionItem['icon']
  key: string
  markdownSyntax: string
  onItemClick: () => void
  title: string
}

type ItemMeta = readonly [title: string, group: SlashMenuGroup, markdownSyntax?: string]

/** In the order of the menu. */
const SLASH_MENU_ITEM_META: Readonly<Record<string, ItemMeta>> = {
  paragraph: ['Text', 'Basic blocks'],
  heading: ['Heading 1', 'Basic blocks', '#'],
  heading_2: ['Heading 2', 'Basic blocks', '##'],
  heading_3: ['Heading 3', 'Basic blocks', '###'],
  heading_4: ['Heading 4', 'Basic blocks', '####'],
  bullet_list: ['Bulleted list', 'Basic blocks', '-'],
  numbered_list: ['Numbered list', 'Basic blocks', '1.'],
  check_list: ['To-do list', 'Basic blocks', '- [ ]'],
  callout: ['Callout', 'Basic blocks'],
  quote: ['Quote', 'Basic blocks', '>'],
  table: ['Table', 'Basic blocks'],
  divider: ['Divider', 'Basic blocks', '---'],
  image: ['Image', 'Media', '![]()'],
  video: ['Video', 'Media'],
  audio: ['Audio', 'Media'],
  file: ['File', 'Media'],
  database: ['Database', 'Advanced'],
  code_block: ['Code', 'Advanced', '```'],
  emoji: ['Emoji', 'Advanced'],
}

const ORDER = Object.keys(SLASH_MENU_ITEM_META)

/** Markdown has no place for these, or nobody looks for them. */
const LEFT_OUT = new Set([
  'heading_5',
  'heading_6',
  'toggle_heading',
  'toggle_heading_2',
  'toggle_heading_3',
  'toggle_list',
])

/** Keys that choose an item at once, by their place on the keyboard. */
export const SLASH_MENU_KEYS: Readonly<Record<string, string>> = {
  Digit0: 'paragraph',
  Digit1: 'heading',
  Digit2: 'heading_2',
  Digit3: 'heading_3',
  KeyC: 'code_block',
}

function insertCallout(editor: DocumentEditor): void {
  editor.transact(() => {
    const block = { type: 'callout', children: [{ type: 'paragraph' }] }
    const callout = insertOrUpdateBlockForSlashMenu(
      editor as never,
      block as never,
    ) as unknown as DocumentEditor['document'][number]
    editor.setTextCursorPosition(editor.getBlock(callout)!.children[0]!, 'start')
  })
  editor.focus()
}

export function getSlashMenuItems(
  editor: DocumentEditor,
  icons: Record<'callout' | 'database', SlashMenuItem['icon']>,
): SlashMenuItem[] {
  const kitItems = getDefaultReactSlashMenuItems(editor as never) as (DefaultReactSuggestionItem & {
    key: string
  })[]
  const callout = {
    aliases: ['callout', 'note', 'highlight'],
    icon: icons.callout,
    key: 'callout',
    onItemClick: () => insertCallout(editor),
    title: 'Callout',
  }
  const database = {
    aliases: ['database', 'table'],
    icon: icons.database,
    key: 'database',
    onItemClick: () => {
      const block = { type: 'multiTable', props: { document: createDatabaseBlockDocument() } }
      insertOrUpdateBlockForSlashMenu(editor as never, block as never)
    },
    title: 'Database',
  }
  const place = (key: string) => (ORDER.includes(key) ? ORDER.indexOf(key) : ORDER.length)
  return [...kitItems, callout, database]
    .filter(({ key }) => !LEFT_OUT.has(key))
    .map(({ aliases = [], icon, key, onItemClick, title: kitTitle }): SlashMenuItem => {
      const [title, group, markdownSyntax = ''] = SLASH_MENU_ITEM_META[key] ?? [kitTitle, 'Advanced']
      const insertCode = () => {
        const block = { type: 'codeBlock', props: { language: 'typescript' } }
        insertOrUpdateBlockForSlashMenu(editor as never, block as never)
      }
      const insert = key === 'code_block' ? insertCode : () => (onItemClick as () => void)()
      return { aliases, group, icon, key, markdownSyntax, onItemClick: insert, title }
    })
    .sort((a, b) => place(a.key) - place(b.key))
}
