import type { FocusEvent, KeyboardEvent, MouseEvent, PointerEvent } from 'react'
import { flushSync } from 'react-dom'
import { writesCharacter } from '../base/early-keys.ts'
import { followPointer, type Point } from '../controls/follow-pointer.ts'
import { isInlineEditableType } from './editor-components.ts'
import { NOTHING_CHECKED } from './editor-state.ts'
import {
  type CellPosition,
  cellBeside,
  isArrowKey,
  isEmptyingKey,
  isSameCell,
  moveGridFocus,
} from './grid-cells.ts'
import {
  cellElementOf,
  cellPositionOf,
  hasTextSelectionInside,
  isInCellPopup,
  isInteractiveGridTarget,
} from './grid-targets.ts'
import type { TableEditor } from './table-editor.ts'
import { visibleCellArea, visibleRowCount } from './use-grid-focus.ts'
import { WordComposer } from './word-composer.ts'

const RANGE_DRAG_THRESHOLD_PX = 4
const RANGE_STEP_MS = 40

const isPrintableKey = (event: KeyboardEvent): boolean => event.key !== ' ' && writesCharacter(event)

function isCommandKey(event: KeyboardEvent, letter: string): boolean {
  const { altKey, ctrlKey, key, metaKey, shiftKey } = event
  return !altKey && !shiftKey && (ctrlKey || metaKey) && key.toLowerCase() === letter
}

/** An input method takes it for itself. */
const COMPOSING_KEY_CODE = 229

/** What keys and presses on the cells of a grid do. */
export class GridInput {
  readonly #editor: TableEditor
  readonly #words: WordComposer
  /** Pressed while it was the active one: its click opens it. */
  #pressedCell: CellPosition | undefined

  constructor(editor: TableEditor) {
    this.#editor = editor
    this.#words = new WordComposer(editor)
  }

  /** Tab and Escape end every edit, whatever its editor does with keys. */
  readonly handleEditorKey = (event: KeyboardEvent): void => {
    const edit = this.#editor.edit.get()
    if (!edit || event.nativeEvent.isComposing || !isInteractiveGridTarget(event.target)) return
    const isInCell = isSameCell(cellPositionOf(cellElementOf(event.target)), edit.cell)
    if (!isInCell && !isInCellPopup(event.target)) return
    if (event.key === 'Tab') this.#editor.commitAndStep(edit.cell, { fields: event.shiftKey ? -1 : 1 })
    else if (event.key === 'Escape') this.#cancel(edit.cell)
    else return
    consume(event)
  }

  readonly handleCellKey = (event: KeyboardEvent): void => {
    const element = cellElementOf(event.target)
    const cell = cellPositionOf(element)
    if (!cell || event.defaultPrevented) return
    const isOnCell = event.target === element
    if (!isOnCell && !(event.target as Element).closest('button')) return
    if (event.keyCode === COMPOSING_KEY_CODE || this.#words.isComposing) return
    const edit = this.#editor.edit.get()
    if (edit?.composed !== undefined) {
      this.#passOn(event)
      return
    }
    if (edit && !(isOnCell && isSameCell(edit.cell, cell))) return
    const isHandled = edit ? this.#handleOpenCellKey(event, cell) : this.#handleClosedCellKey(event, cell)
    if (isHandled) consume(event)
  }

  /** Right behind a composed word it is for the cell's own editor, which also writes what is a letter. */
  #passOn(event: KeyboardEvent): void {
    flushSync(() => this.#words.end())
    event.stopPropagation()
    const copy = new window.KeyboardEvent('keydown', event.nativeEvent)
    if (!document.activeElement?.dispatchEvent(copy)) event.preventDefault()
  }

  /** A checkbox is edited without a field that takes the keys. */
  #handleOpenCellKey(event: KeyboardEvent, cell: CellPosition): boolean {
    const editor = this.#editor
    const { key, shiftKey } = event
    if (key === 'Enter') {
      editor.commitEdit()
      editor.selectAndFocusCell(cell)
    } else if (key === 'Escape') this.#cancel(cell)
    else if (key === 'Tab') editor.commitAndStep(cell, { fields: shiftKey ? -1 : 1 })
    else if (isArrowKey(key)) editor.selectAndFocusCell(moveGridFocus(cell, key, editor.shown))
    else return false
    return true
  }

  #handleClosedCellKey(event: KeyboardEvent, cell: CellPosition): boolean {
    const editor = this.#editor
    const { key, shiftKey } = event
    const { activeCell, cellRange, checkedRows } = editor.state.get()
    // Whole records are meant.
    if (isEmptyingKey(key) && checkedRows !== NOTHING_CHECKED) return false
    // After Escape nothing is selected any more, and the Tab key leads out of the grid.
    if (key === 'Tab' && !activeCell) return false
    const from = (shiftKey && cellRange?.focus) || cell
    const reached = this.#cellByKey(event, from)
    if (reached && shiftKey) editor.extendRange(reached)
    else if (reached) editor.selectAndFocusCell(reached)
    // The page would mark its own texts.
    else if (isCommandKey(event, 'a')) editor.selectAllCells(cell)
    else if (key === 'Tab') editor.commitAndStep(cell, { fields: shiftKey ? -1 : 1 })
    else if (key === ' ') editor.selectCell(cell)
    // Nobody sees where it would be written.
    else if (!activeCell) return false
    else if (key === 'Enter' || key === 'F2') editor.openCell(cell)
    else if (isEmptyingKey(key)) editor.emptySelectedCells()
    else if (isPrintableKey(event) && editor.fieldOf(cell)?.type === 'number') {
      // The field has opened before the key is written, and takes it itself: the beginning of a number, such as "-",
      // could not be given to it.
      editor.openCell(cell, '')
      return false
    } else if (isPrintableKey(event)) editor.openCell(cell, key)
    else return false
    return true
  }

  /** Home and End lead to the ends of a record, with Control to those of the table; the page keys as far as is seen. */
  #cellByKey(event: KeyboardEvent, from: CellPosition): CellPosition | undefined {
    const { shown } = this.#editor
    const { altKey, currentTarget, key } = event
    const isFar = event.ctrlKey || event.metaKey
    if (isArrowKey(key)) return moveGridFocus(from, key, shown, isFar)
    if (altKey) return undefined
    if (key === 'Home') return cellBeside(from, { fields: -Infinity, rows: isFar ? -Infinity : 0 }, shown)
    if (key === 'End') return cellBeside(from, { fields: Infinity, rows: isFar ? Infinity : 0 }, shown)
    if (isFar || (key !== 'PageDown' && key !== 'PageUp')) return undefined
    const rows = visibleRowCount(currentTarget)
    return cellBeside(from, { rows: key === 'PageDown' ? rows : -rows }, shown)
  }

  #cancel(cell: CellPosition): void {
    this.#editor.cancelEdit()
    this.#editor.selectAndFocusCell(cell)
  }

  readonly handlePress = (event: PointerEvent): void => {
    const editor = this.#editor
    this.#pressedCell = undefined
    const cell = cellPositionOf(cellElementOf(event.target))
    const field = cell && editor.fieldOf(cell)
    if (event.button !== 0 || !cell || !field || isSameCell(editor.edit.get()?.cell, cell)) return
    const { activeCell } = editor.state.get()
    if (!isSameCell(activeCell, cell)) {
      event.preventDefault()
      if (event.shiftKey && activeCell) editor.extendRange(cell)
      else editor.selectAndFocusCell(cell)
      this.#followRange(event)
    } else if (isInlineEditableType(field.type)) {
      this.#pressedCell = cell
    } else {
      event.preventDefault()
      editor.openCell(cell)
      if (field.type !== 'boolean') return
      editor.commitEdit()
      editor.focusActiveCell()
    }
  }

  readonly handleClick = (event: MouseEvent): void => {
    const pressed = this.#pressedCell
    this.#pressedCell = undefined
    const element = cellElementOf(event.target)
    if (!pressed || !element || !isSameCell(pressed, cellPositionOf(element))) return
    if (event.detail > 1 || !hasTextSelectionInside(element)) this.#editor.openCell(pressed)
  }

  /** The Tab key, or whoever reads the page aloud, can reach a cell, too. */
  readonly handleFocus = (event: FocusEvent): void => {
    const element = cellElementOf(event.target)
    const cell = cellPositionOf(element)
    if (!cell || event.target !== element) return
    if (!isSameCell(this.#editor.state.get().activeCell, cell)) this.#editor.selectCell(cell)
    this.#words.follow(element!)
  }

  readonly handleBlur = ({ target }: FocusEvent): void => {
    // The window may only be left for another one.
    if (target === cellElementOf(target) && target !== document.activeElement) this.#words.leave()
  }

  #followRange(press: PointerEvent): void {
    const grid = press.currentTarget
    let pointer: Point | undefined
    // Held beyond the edge, the pointer takes one cell after the other.
    const timer = setInterval(() => {
      if (pointer) this.#reachTo(grid, pointer)
    }, RANGE_STEP_MS)
    const stop = followPointer(press, {
      isDrag: ({ x, y }) => Math.max(x, y) >= RANGE_DRAG_THRESHOLD_PX,
      onEnd: () => clearInterval(timer),
      onMove: ({ clientX, clientY }) => {
        const point = { x: clientX, y: clientY }
        pointer = this.#reachTo(grid, point) ? point : undefined
      },
    })
    this.#editor.ownGesture(() => {
      clearInterval(timer)
      stop()
    })
  }

  /** Extends the range to the cell under the pointer, or to the next one that way. True when it is beyond the edge. */
  #reachTo(grid: Element, { x, y }: Point): boolean {
    const scrollArea = grid.closest<HTMLElement>('[data-multi-table-scroll-area]')
    if (!scrollArea) return false
    const { bottom, left, right, top } = visibleCellArea(scrollArea)
    const inside = {
      x: Math.max(left + 1, Math.min(x, right - 1)),
      y: Math.max(top + 1, Math.min(y, bottom - 1)),
    }
    const element = cellElementOf(document.elementFromPoint(inside.x, inside.y))
    const cell = cellPositionOf(element)
    const step = { fields: Math.sign(x - inside.x), rows: Math.sign(y - inside.y) }
    // Another table may lie under the pointer.
    if (cell && grid.contains(element!)) this.#editor.extendRange(cellBeside(cell, step, this.#editor.shown))
    return step.fields !== 0 || step.rows !== 0
  }
}

function consume(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
