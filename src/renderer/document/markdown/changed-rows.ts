import { isEqual } from '../../../shared/merge-lists.ts'
import type { BlockRecord, TableContentRecord } from '../blocks/block-record.ts'
import { isSpanningTable } from '../table/table-content.ts'

interface AnyBlock {
  content?: unknown
  id: string
  type?: unknown
}

/** A table's text, with what it was read as and how the editor holds it. */
interface WrittenTable<Shown> {
  blocks: BlockRecord[]
  shown: readonly Shown[]
  text: string
}

interface EditedTable {
  blocks: BlockRecord[]
  text: string
}

const gridOf = ({ content }: AnyBlock) => content as TableContentRecord

/** The places of the rows that differ, where nothing else does. */
function changedRows(before: AnyBlock, now: AnyBlock): number[] | undefined {
  if (before.type !== 'table' || now.type !== 'table') return undefined
  const [{ rows: oldRows, ...oldLook }, { rows, ...look }] = [gridOf(before), gridOf(now)]
  const isAlike = rows.length === oldRows.length && isEqual(oldLook, look) && !isSpanningTable(gridOf(now))
  return isAlike ? rows.flatMap((row, place) => (isEqual(row, oldRows[place]) ? [] : place)) : undefined
}

/**
 * Makes an edit in a table by its changed rows alone: `edit` is given a table of them and its head, since it would need
 * seconds for all of a large one. Answers that part, too, which says as much of the edit as the whole.
 */
export function editRows<Shown extends AnyBlock>(
  { blocks, shown, text }: WrittenTable<Shown>,
  now: readonly Shown[],
  edit: (part: WrittenTable<Shown>, now: Shown[]) => EditedTable | undefined,
): (EditedTable & { part: EditedTable }) | undefined {
  const [stored] = blocks
  const places = shown.length === 1 && now.length === 1 ? changedRows(shown[0]!, now[0]!) : undefined
  if (!places || stored?.type !== 'table') return undefined
  const { headerRows, rows } = gridOf(stored)
  // The header is the first line, and empty where the table has none. Below it stands that of the columns.
  const firstLine = headerRows ? 1 : 2
  const lines = text.split('\n')
  if (lines.length !== rows.length + firstLine) return undefined
  const taken = headerRows ? [0, ...places.filter(place => place > 0)] : places
  const takenLines = [0, 1, ...taken.flatMap(place => (headerRows && place === 0 ? [] : place + firstLine))]
  const withTaken = <Block extends AnyBlock>(block: Block): Block => {
    const grid = gridOf(block)
    return { ...block, content: { ...grid, rows: taken.map(place => grid.rows[place]!) } }
  }

  const part = edit(
    {
      blocks: [withTaken(stored)],
      shown: [withTaken(shown[0]!)],
      text: takenLines.map(line => lines[line]).join('\n'),
    },
    [withTaken(now[0]!)],
  )
  const newLines = part?.text.split('\n') ?? []
  const isHeadKept = newLines[1] === lines[1] && (headerRows !== undefined || newLines[0] === lines[0])
  if (!part || newLines.length !== takenLines.length || !isHeadKept) return undefined
  for (const [index, line] of takenLines.entries()) lines[line] = newLines[index]!
  const [edited] = part.blocks
  const newRows = [...rows]
  for (const [index, place] of taken.entries()) newRows[place] = gridOf(edited!).rows[index]!
  const content = { ...gridOf(stored), rows: newRows }
  return { blocks: [{ ...edited!, content }], part, text: lines.join('\n') }
}
