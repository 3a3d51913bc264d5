/**
 * The marks that can stand around words, each by the name of its style. The names are stored in documents and never change.
 * `MARKS` in the page tells what each is in Markdown, `MARK_LOOKS` in `main/exports/docx/runs.ts` what it becomes in a Word
 * file.
 */
export type MarkStyle =
  | 'bold'
  | 'code'
  | 'highlight'
  | 'italic'
  | 'keyboard'
  | 'small'
  | 'strike'
  | 'subscript'
  | 'superscript'
  | 'underline'
