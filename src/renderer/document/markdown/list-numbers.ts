import { isListItemType } from '../blocks/document-defaults.ts'
import type { Piece } from './pieces.ts'

interface Item {
  delimiter: string
  /** It is shown with a box, and without its number. */
  hasBox: boolean
  id: string | undefined
  number: number
}

/** Indent, bullet or number with its sign, and the blanks in front of the text. */
export const MARKER = /^([ \t]*)(?:([-+*])|(\d{1,9})([.)]))( {1,4}(?=[^ \n])|[ \t]|(?=\n)|$)/

function itemOf({ blocks, emptyParagraphs, shown, text }: Piece): Item | undefined {
  const [, , , number, delimiter] = (isListItemType(blocks[0]?.type) && MARKER.exec(text)) || []
  if (!number || blocks.length > 1) return undefined
  const hasBox = blocks[0]!.type === 'checkListItem'
  return { delimiter: delimiter!, hasBox, id: shown[emptyParagraphs.length]?.id, number: Number(number) }
}

/** The items of numbered lists. What no block shows doesn't end a list, unless there is no number above it to go on from. */
function listsOf(pieces: readonly Piece[]): { item: Item; place: number }[][] {
  const lists: { item: Item; place: number }[][] = []
  let above: Item | undefined
  for (const [place, piece] of pieces.entries()) {
    if (piece.blocks.length === 0 && piece.emptyParagraphs.length === 0) {
      if (above?.hasBox) above = undefined
      continue
    }
    const item = itemOf(piece)
    const isNext = item && above?.delimiter === item.delimiter && piece.emptyParagraphs.length === 0
    if (isNext) lists.at(-1)!.push({ item, place })
    else if (item) lists.push([{ item, place }])
    above = item
  }
  return lists
}

/**
 * Where an item comes, goes or moves, those below it are shown with other numbers, by which one speaks of them. So they have
 * them in the text, too, unless the list didn't count before: many have the same number before each item.
 */
export function withNumbersAsShown(pieces: Piece[], old: readonly Piece[]): Piece[] {
  const [counted, uncounted] = [new Set<string | undefined>(), new Set<string | undefined>()]
  const known = new Set<string | undefined>()
  for (const list of listsOf(old)) {
    for (const { item } of list) known.add(item.id)
    for (const [index, { item }] of list.slice(1).entries())
      (item.number === list[index]!.item.number + 1 ? counted : uncounted).add(item.id)
  }
  const result = [...pieces]
  for (const list of listsOf(pieces)) {
    if (list.some(({ item }) => uncounted.has(item.id))) {
      for (const [index, { item, place }] of list.entries()) {
        if (index === 0 || known.has(item.id)) continue
        item.number = list[index - 1]!.item.number
        result[place] = { ...pieces[place]!, text: withNumber(pieces[place]!.text, item.number) }
      }
      continue
    }
    if (!list.some(({ item }) => counted.has(item.id))) continue
    const first = list[0]!.item.number
    for (const [index, { item, place }] of list.entries()) {
      const piece = pieces[place]!
      // Behind a shorter number the indented line that follows would belong to the item.
      const isShorter = String(first + index).length < String(item.number).length
      const below = pieces[place + 1]
      if (isShorter && below && /^ /.test(below.text) && !itemOf(below)) continue
      if (item.number !== first + index)
        result[place] = { ...piece, text: withNumber(piece.text, first + index) }
    }
  }
  return result
}

function withNumber(text: string, number: number): string {
  const [, , , , delimiter, blanks] = MARKER.exec(text)!
  return withMarker(text, `${number}${delimiter}${blanks}`)
}

/** What belongs to an item is indented by the width of its marker. */
export function withMarker(text: string, marker: string): string {
  const [old, indent] = MARKER.exec(text)!
  const more = indent!.length + marker.length - old.length
  const [first, ...rest] = text.slice(old.length).split('\n')
  const moved = rest.map(line => {
    if (more > 0) return line.replace(/^(?=[ \t])/, ' '.repeat(more))
    return line.startsWith(' '.repeat(old.length)) ? line.slice(-more || 0) : line
  })
  return [indent + marker + first, ...moved].join('\n')
}
