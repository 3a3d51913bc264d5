/*
 * Builds the items of the slash menu from those of the kit and three of its own. Each passes
 * through the same steps: unwanted keys drop out, the table of titles and groups gives it its
 * wording, some get another way to insert their block, and the order of that table sorts the
 * result. The key of an item ties these steps together, so a key that changes in one table must
 * change in the others.
 */
import { FilePanelExtension, insertOrUpdateBlockForSlashMenu } from '@blocknote/core/extensions'
import { type DefaultReactSuggestionItem, getDefaultReactSlashMenuItems } from '@blocknote/react'
import type { BlockType } from '../../../shared/document/index.ts'
import { sendWindowEvent } from '../../base/window-events.ts'
import { createDatabaseBlockDocument } from '../blocks/block-table.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { lineBelow } from '../write-below.ts'

export const SLASH_MENU_GROUPS = ['Suggested', 'Basic blocks', 'Media', 'Advanced'] as const

export type SlashMenuGroup = (typeof SLASH_MENU_GROUPS)[number]

export interface SlashMenuItem {
  aliases: readonly string[]
  group: SlashMenuGroup
  icon: DefaultReactSuggestionItem['icon']
  key: string
  /**
   * Empty where the table names no syntax.
   */
  markdownSyntax: string
  onItemClick: () => void
  title: string
}

type ItemMeta = readonly [title: string, group: SlashMenuGroup, markdownSyntax?: string]

/** In the order of the menu. */
const SLASH_MENU_ITEM_META: Readonly<Record<string, ItemMeta>> = {
  ask_corvana: ['Ask Corvana', 'Suggested'],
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

/**
 * An object keeps such string keys in the order they are written, so moving a line in the table
 * moves the item in the menu.
 */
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

/** What people call them beside the kit's words. */
const MORE_ALIASES: Readonly<Record<string, readonly string[]>> = { check_list: ['todo', 'task'] }

/** Keys that choose an item at once, by their place on the keyboard. */
export const SLASH_MENU_KEYS: Readonly<Record<string, string>> = {
  Digit0: 'paragraph',
  Digit1: 'heading',
  Digit2: 'heading_2',
  Digit3: 'heading_3',
  KeyC: 'code_block',
}

/** Items of the kit that insert a block without a text of its own; they are called like it. */
const WITHOUT_TEXT = ['audio', 'divider', 'file', 'image', 'video'] as const

/** Typing goes on right below it. The kit would lead on to the end of the next text. */
function insertBlockWithoutText(editor: DocumentEditor, type: BlockType): void {
  // Inserting and moving the cursor share one transaction. The id leaves it because the file panel
  // opens only afterwards, for a block that is then in the document.
  const id = editor.transact(() => {
    // A database needs a document of its own from the start; the other types begin with the
    // defaults of their schema.
    const props = type === 'multiTable' ? { document: createDatabaseBlockDocument() } : {}
    const added = insertOrUpdateBlockForSlashMenu(editor as never, { props, type } as never)
    const block = editor.getBlock(added.id)!
    editor.setTextCursorPosition(lineBelow(editor, block), 'start')
    return block.id
  })
  // What shows a file asks for it.
  if ('url' in editor.schema.blockSchema[type].propSchema)
    editor.getExtension(FilePanelExtension)?.showMenu(id)
}

/**
 * The words of a callout go into its child paragraph, so it is inserted with an empty one and the
 * cursor is set there. Without that child, `children[0]!` would have nothing to point to.
 */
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

/**
 * The actions are bound to the editor given here, so a list belongs to that editor alone. Without
 * a chat, the item that opens it is left out.
 */
export function getSlashMenuItems(
  editor: DocumentEditor,
  icons: Record<'ask' | 'callout' | 'database', SlashMenuItem['icon']>,
  hasChat: boolean,
): SlashMenuItem[] {
  // The cast adds the `key` that the kit's type doesn't show; filter, wording and order all rest
  // on it.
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
  const ask = {
    aliases: ['ai', 'ask', 'assistant', 'corvana'],
    icon: icons.ask,
    key: 'ask_corvana',
    // This only sends an event and inserts no block; opening the chat is up to whoever listens.
    onItemClick: () => sendWindowEvent('corvana:open-chat'),
    title: 'Ask Corvana',
  }
  const database = {
    aliases: ['database', 'table'],
    icon: icons.database,
    key: 'database',
    onItemClick: () => insertBlockWithoutText(editor, 'multiTable'),
    title: 'Database',
  }
  // Items that the table doesn't know share the place after its last one. The sort is stable, so
  // they keep the order in which they came.
  const place = (key: string) => (ORDER.includes(key) ? ORDER.indexOf(key) : ORDER.length)
  return [...(hasChat ? [ask] : []), ...kitItems, callout, database]
    .filter(({ key }) => !LEFT_OUT.has(key))
    .map(({ aliases = [], icon, key, onItemClick, title: kitTitle }): SlashMenuItem => {
      // The kit's own title shows only for a key that the table lacks, and such an item goes to
      // "Advanced".
      const [title, group, markdownSyntax = ''] = SLASH_MENU_ITEM_META[key] ?? [kitTitle, 'Advanced']
      // For these the key is also the block type, so "image" can be handed on as it is.
      const withoutText = WITHOUT_TEXT.find(type => type === key)
      const insertCode = () => {
        const block = { type: 'codeBlock', props: { language: 'typescript' } }
        insertOrUpdateBlockForSlashMenu(editor as never, block as never)
      }
      const insert = withoutText
        ? () => insertBlockWithoutText(editor, withoutText)
        : key === 'code_block'
          ? insertCode
          : () => (onItemClick as () => void)()
      const words = [...aliases, ...(MORE_ALIASES[key] ?? [])]
      return { aliases: words, group, icon, key, markdownSyntax, onItemClick: insert, title }
    })
    .sort((a, b) => place(a.key) - place(b.key))
}
