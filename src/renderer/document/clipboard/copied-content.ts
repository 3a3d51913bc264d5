import { ASSET_URL_PREFIX } from '../../../shared/document/index.ts'
import { type CopiedPicture, copiedPictures, isOfCanvas } from '../../surface/copied-pictures.ts'
import { pastedFiles } from '../added-files.ts'
import {
  type BlockRecord,
  createBlockMaker,
  type InlineItem,
  type TableContentRecord,
  textItem,
} from '../blocks/block-record.ts'
import { canonicalCodeLanguage } from '../blocks/code-languages.ts'
import { documentPlaceOf } from '../document-place.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'
import { MARKS, patternOf } from '../markdown/marks.ts'
import { htmlToBlocks } from './copied-html.ts'

/** What was copied, as a document takes it. Only here is known what each program puts on the clipboard. */
export interface Copied {
  /** Of lines of code out of a code editor. None of it is a mark. */
  codeLanguage: string | undefined
  files: readonly File[]
  /** How it looked in a page, where that says more than its words. */
  html: string
  /** What was copied in a document, in the editor kit's own form. */
  kitHtml: string
  /** Their addresses lead nowhere here, or hold all of them: those of another project, or from beside a file elsewhere. */
  picturesFromElsewhere: readonly CopiedPicture[]
  /** What it is made of. None for plain lines of text. */
  readBlocks: () => BlockRecord[]
  text: string
}

export function readCopied(editor: DocumentEditor, data: DataTransfer): Copied {
  const markdown = data.getData('text/markdown') || data.getData('text/x-markdown')
  const page = data.getData('text/html')
  const plain = (markdown || data.getData('text/plain')).replace(/\r\n?|[\u2028\u2029]/g, '\n')
  // Of shapes without words, a canvas copies a blank.
  const text = isOfCanvas(page) ? plain.trim() : plain
  const html = isOfCanvas(page) ? '' : page
  const isMarkdown = markdown !== '' || (looksLikeMarkdown(text) && !hasMarks(html))
  const readBlocks = () => {
    if (isOfCanvas(page)) return canvasBlocks(editor, data, text)
    return isMarkdown
      ? markdownToBlocks(editor, text, { stripFrontmatter: false })
      : withoutLoneCell(editor, htmlToBlocks(editor, html))
  }
  return {
    codeLanguage: codeLanguageOf(data),
    files: pastedFiles(data),
    html,
    kitHtml: data.getData('blocknote/html'),
    picturesFromElsewhere: copiedPictures(data).filter(picture => !isReachable(editor, picture)),
    readBlocks,
    text,
  }
}

const folderOf = (filePath = '') => filePath.replace(/[^\\/]*$/, '')

function isReachable(
  editor: DocumentEditor,
  { address, documentFilePath, projectId }: CopiedPicture,
): boolean {
  if (address.startsWith('data:')) return false
  const here = documentPlaceOf(editor)
  return address.startsWith(ASSET_URL_PREFIX)
    ? projectId === here.projectId
    : folderOf(documentFilePath) === folderOf(here.filePath)
}

function codeLanguageOf(data: DataTransfer): string | undefined {
  const source = data.getData('vscode-editor-data')
  if (!source) return undefined
  // Any program can have written this.
  const [, language = 'text'] = /"mode":\s*"([^"]+)"/.exec(source) ?? []
  return canonicalCodeLanguage(language)
}

/** Tables and spreadsheet programs copy one cell as a table, too. */
function withoutLoneCell(editor: DocumentEditor, blocks: BlockRecord[]): BlockRecord[] {
  const [table] = blocks
  const cells =
    table?.type === 'table' ? (table.content as TableContentRecord).rows.flatMap(row => row.cells) : []
  if (blocks.length !== 1 || cells.length !== 1) return blocks
  return [createBlockMaker(editor)('paragraph', {}, cells[0]!.content)]
}

/** The words of all shapes, and below them their pictures. */
function canvasBlocks(editor: DocumentEditor, data: DataTransfer, text: string): BlockRecord[] {
  const make = createBlockMaker(editor)
  const pictures = copiedPictures(data).map(({ address, name }) => make('image', { name, url: address }))
  return pictures.length > 0 && text.trim() ? [...linesAsBlocks(editor, text), ...pictures] : pictures
}

export function linesAsBlocks(editor: DocumentEditor, text: string): BlockRecord[] {
  const make = createBlockMaker(editor)
  const lines = text.split('\n').filter(line => line.trim())
  return lines.map(line => make('paragraph', {}, lineContent(line)))
}

/** A page's own marks say more than what its text looks like. */
function hasMarks(html: string): boolean {
  return /<(?:a|code|em|h[1-6]|img|li|strong|table)\b|mso-list:/i.test(html)
}

const BLOCK_MARK =
  /^ {0,3}(?:#{1,6}(?:[ \t]|$)|(?:[-+*]|\d+[.)])[ \t]|>|`{3}|~{3}|([-*_])(?:[ \t]*\1){2,}[ \t]*$|\|[^|\n]+\|)/m
const CODE_OR_LINK = /`[^\s`][^`\n]*`|\[[^[\]\n]+\]\((?:(?!\]\()[^)\n])+\)/
/** One asterisk may as well multiply. */
const LONG_SIGNS = [...MARKS.values()].flatMap(({ signs = [] }) => signs.filter(sign => sign.length > 1))
const INLINE_MARK = new RegExp([...LONG_SIGNS.map(patternOf), CODE_OR_LINK.source].join('|'))

/** Neither amounts of money nor variables of a shell. */
const FORMULA =
  /(?<![\w$\\/=&?%#.:@-])\$[^\s$](?:[^$\n]*[^\s$\\])?\$(?![$\dA-Z_{(])|^ {0,3}\$\$(?:[^$\n]+\$\$)?[ \t]*$/m

function looksLikeMarkdown(text: string): boolean {
  return BLOCK_MARK.test(text) || INLINE_MARK.test(text) || FORMULA.test(text)
}

const WEB_ADDRESS = /(https?:\/\/[^\s<>"]*[^\s<>"'.,;:!?)\]])/

/** Plain words, in which addresses become links. */
export function lineContent(line: string): InlineItem[] {
  return line
    .split(WEB_ADDRESS)
    .map((part, index): InlineItem => {
      return index % 2 === 0 ? textItem(part) : { type: 'link', content: [textItem(part)], href: part }
    })
    .filter(item => item.type !== 'text' || item.text !== '')
}
