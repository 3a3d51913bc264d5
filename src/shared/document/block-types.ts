/**
 * What a block of a document can be. The names are stored in documents and never change. `BLOCK_KINDS` in the page tells
 * what each is, `CONVERTERS` in `main/exports/docx/blocks.ts` what it becomes in a Word file.
 */
export type BlockType =
  | 'audio'
  | 'bulletListItem'
  | 'callout'
  | 'checkListItem'
  | 'codeBlock'
  | 'divider'
  | 'file'
  | 'heading'
  | 'image'
  | 'linkPreview'
  | 'multiTable'
  | 'numberedListItem'
  | 'paragraph'
  | 'pdf'
  | 'quote'
  | 'table'
  | 'toggleListItem'
  | 'video'
