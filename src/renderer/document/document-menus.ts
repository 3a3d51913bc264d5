import type { BlockNoteDefaultUIProps } from '@blocknote/react'
import type { ComponentType } from 'react'
import { CalloutEmojiMenu } from './blocks/CalloutEmojiMenu.tsx'
import { CodeLanguageMenu } from './blocks/CodeLanguageMenu.tsx'
import { DocumentFilePanel } from './blocks/FilePanel.tsx'
import { PasteAsMenu } from './blocks/PasteAsMenu.tsx'
import { DocumentEmojiMenu } from './menus/EmojiMenu.tsx'
import { KeyboardMenu } from './menus/KeyboardMenu.tsx'
import { SelectionMenuController } from './menus/SelectionMenu.tsx'
import { DocumentSideMenu } from './menus/SideMenu.tsx'
import { DocumentSlashMenu } from './menus/SlashMenu.tsx'
import { DocumentTableHandles } from './table/TableHandles.tsx'

/** What stands over the text of every document: one line each. They find the editor with `useDocumentEditor`. */
export const documentMenus: Readonly<Record<string, ComponentType>> = {
  calloutEmoji: CalloutEmojiMenu,
  codeLanguage: CodeLanguageMenu,
  emoji: DocumentEmojiMenu,
  file: DocumentFilePanel,
  keyboard: KeyboardMenu,
  pasteAs: PasteAsMenu,
  selection: SelectionMenuController,
  side: DocumentSideMenu,
  slash: DocumentSlashMenu,
  table: DocumentTableHandles,
}

/** Menus of the kit that aren't shown: most of them have one of these in their place. */
export const replacedKitMenus: BlockNoteDefaultUIProps = {
  emojiPicker: false,
  filePanel: false,
  formattingToolbar: false,
  linkToolbar: false,
  sideMenu: false,
  slashMenu: false,
  tableHandles: false,
}
