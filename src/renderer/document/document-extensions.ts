import type { BlockNoteEditorOptions } from '@blocknote/core'
import { blockMenuActive } from './active-block.ts'
import { multiImageDrop } from './added-files.ts'
import { copiedWords } from './copied-words.ts'
import { writeBelow } from './write-below.ts'

type Extension = NonNullable<BlockNoteEditorOptions<never, never, never>['extensions']>[number]

/** What every document that somebody writes in can do beyond the kit, wherever it stands: one line each. */
export const documentExtensions = (): Extension[] => [
  blockMenuActive(),
  copiedWords(),
  multiImageDrop(),
  writeBelow(),
]

/** What only a document with a title of its own has, as in a Task. */
export const titledDocumentExtensions = (): Extension[] => []
