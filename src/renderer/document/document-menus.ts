import type { BlockNoteDefaultUIProps } from '@blocknote/react'
import type { ComponentType } from 'react'

/** What stands over the text of every document: one line each. They find the editor with `useDocumentEditor`. */
export const documentMenus: Readonly<Record<string, ComponentType>> = {}

/** Menus of the kit that one of these takes the place of. */
export const replacedKitMenus: BlockNoteDefaultUIProps = {}
