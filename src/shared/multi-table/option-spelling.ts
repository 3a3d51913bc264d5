import type { MultiTableCellValue } from './document.ts'
import { type FieldWithOptions, fieldOptionsOf, optionKey } from './options.ts'

/**
 * Writes the options of cells as their column spells them: another letter case is the same option. What is new to the
 * column keeps the spelling in which it came first.
 */
export function optionSpeller(
  field: FieldWithOptions,
): <Cell extends MultiTableCellValue | undefined>(cell: Cell) => Cell {
  const spellings = new Map(fieldOptionsOf(field).map(option => [optionKey(option), option]))
  const spell = (text: string) => {
    const key = optionKey(text)
    const option = spellings.get(key) ?? text.trim()
    spellings.set(key, option)
    return option
  }
  return cell => {
    if (Array.isArray(cell)) return cell.map(spell) as typeof cell
    return typeof cell === 'string' ? (spell(cell) as typeof cell) : cell
  }
}
