import type { Editor, VecLike } from 'tldraw'
import { defaultShapeProps } from '../../shared/canvas/shape-defaults.ts'
import type { CanvasShapeProps } from '../../shared/canvas/shape-props.ts'
import { getScaledShapeSize } from '../../shared/canvas/shape-scale.ts'
import { fileExtension } from '../../shared/file-types.ts'
import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
  storableMultiTableDocument,
} from '../../shared/multi-table/index.ts'
import { parsePastedTable, readCells, readSeparatedCells, tableFromList } from '../multi-table/index.ts'
import { fitNewTable } from './content/table/table-in-view.ts'

/** What a canvas shows of texts that are more than words: lists out of spreadsheets, and files with notes or lists. */

/** A canvas keeps all that lies on it in one file, and draws it at once. */
const MOST_BYTES = 1_000_000

/** A table as a shape holds it: plain JSON, as it would stand in a file of its own. */
export const storedTable = (document: MultiTableDocument) =>
  JSON.parse(JSON.stringify(storableMultiTableDocument(document)))

/** False for what is no range of cells. */
export function putCopiedCells(editor: Editor, html: string, point?: VecLike): boolean {
  const cells = parsePastedTable(html)
  if (!cells || cells.flat().length < 2) return false
  putTable(editor, cells, 'Untitled', point)
  return true
}

type PutText = (editor: Editor, text: string, name: string, point?: VecLike) => void

const PUT_TEXTS: Readonly<Record<string, PutText>> = {
  csv: (editor, text, name, point) =>
    putTable(editor, readSeparatedCells(text) ?? readCells(text, ','), name, point),

  markdown: putDocument,

  md: putDocument,

  tsv: (editor, text, name, point) => putTable(editor, readCells(text, '\t'), name, point),
}

export const isTextFile = ({ name, size }: File): boolean =>
  size <= MOST_BYTES && Object.hasOwn(PUT_TEXTS, fileExtension(name))

export async function putTextFile(editor: Editor, file: File, point?: VecLike): Promise<void> {
  const text = await file.text()
  const extension = fileExtension(file.name)
  PUT_TEXTS[extension]!(editor, text, file.name.slice(0, -extension.length - 1), point)
}

function putTable(editor: Editor, cells: string[][], title: string, point?: VecLike): void {
  const table = tableFromList({ ...createDefaultMultiTableDocument(), title }, cells)
  const { h, ...props } = defaultShapeProps('multi-table')
  const place = fitNewTable(editor, { h, ...props })
  put(editor, 'multi-table', { ...props, ...place, document: storedTable(table), h }, point)
}

/** Its first line is its name. A text without one takes that of its file. */
function putDocument(editor: Editor, text: string, name: string, point?: VecLike): void {
  const markdown = /^\s*#\s/.test(text) ? text : `# ${name}\n\n${text}`
  put(editor, 'blocknote', { ...defaultShapeProps('blocknote'), document: undefined, markdown }, point)
}

function put<Type extends 'blocknote' | 'multi-table'>(
  editor: Editor,
  type: Type,
  props: CanvasShapeProps[Type],
  point?: VecLike,
): void {
  const { x, y } = point ?? editor.getViewportPageBounds().center
  const { h, w } = getScaledShapeSize({ props })
  const place = { x: x - w / 2, y: y - h / 2 }
  editor.createShape({ ...place, props, type } as Parameters<Editor['createShape']>[0])
}
