import type { Editor, TLShapeId } from 'tldraw'
import type { CanvasShape } from '../../../../shared/canvas/shape-props.ts'
import { readMultiTableShapeDocument } from '../../../../shared/canvas/table-shape.ts'
import { type MultiTableDocument, storableMultiTableDocument } from '../../../../shared/multi-table/index.ts'
import { ValueStore } from '../../../base/value-store.ts'
import { type MultiTableEditorProps, mergeTables, type OpenCell } from '../../../multi-table/index.ts'
import { followSteps } from '../../followed-steps.ts'

export type TableShape = CanvasShape<'multi-table'>

interface TableState {
  document: MultiTableDocument
  loadError?: string
}

/** The table of one shape, as its editor shows it. */
export class ShapeTable {
  readonly state: ValueStore<TableState>
  readonly #canvas: Editor
  readonly #id: TLShapeId
  readonly #noteEdit: () => void
  readonly #openCells = new Set<OpenCell>()
  /** The table that the shape holds, as far as it is known here, and its text. */
  #stored: MultiTableDocument
  #text: string
  /** The same as the shape has it. */
  #given: TableShape['props']['document']
  /** It has to be written as it is. */
  #isOutdated: boolean
  /** What is edited as long as the table is in use is one step on the canvas, unless something else happens there. */
  #isStepOpen = false

  constructor(canvas: Editor, { id, props }: TableShape, noteEdit: () => void) {
    const { document, loadError, migrated } = readMultiTableShapeDocument(props.document)
    this.#canvas = canvas
    this.#id = id
    this.#noteEdit = noteEdit
    this.#stored = document
    this.#text = textOf(props.document)
    this.#given = props.document
    this.#isOutdated = migrated || props.document === undefined
    this.state = new ValueStore<TableState>({ document, loadError })
  }

  /** The answered function ends it, and puts into the shape what isn't there yet. */
  connect(): () => void {
    if (this.#isOutdated) this.#renew()
    const stopFollowing = followSteps(this.#canvas, () => {
      this.#isStepOpen = false
    })
    return () => {
      this.store()
      stopFollowing()
    }
  }

  readonly change: MultiTableEditorProps['setDocument'] = change => {
    const { document, loadError } = this.state.get()
    const changed = typeof change === 'function' ? change(document) : change
    if (loadError !== undefined || changed === document) return
    this.state.set({ document: changed })
    this.#noteEdit()
  }

  /** What stands in an open cell is kept like the rest, though the table hears of it only at the end. */
  readonly holdCell = (cell: OpenCell): (() => void) => {
    this.#openCells.add(cell)
    return () => void this.#openCells.delete(cell)
  }

  /** Puts into the shape what isn't there yet, open cells included. */
  readonly store = (): void => {
    for (const cell of this.#openCells) cell.store()
    const { document, loadError } = this.state.get()
    if (loadError !== undefined || document === this.#stored) return
    const text = textOf(storableMultiTableDocument(document))
    this.#stored = document
    if (text === this.#text) return
    if (!this.#isStepOpen) this.#canvas.markHistoryStoppingPoint('edit table')
    this.#update(text)
    this.#isStepOpen = true
  }

  /** Nobody works in it any more. */
  leave(): void {
    this.store()
    this.#isStepOpen = false
  }

  /** Brings what others have made of the shape into the table, beside what is being edited there. */
  follow({ document: given }: TableShape['props']): void {
    if (given === this.#given) return
    this.#given = given
    const text = textOf(given)
    if (text === this.#text) return
    this.#text = text
    const { document: theirs, loadError, migrated } = readMultiTableShapeDocument(given)
    const mine = this.state.get().document
    if (loadError !== undefined) {
      this.state.set({ document: mine, loadError })
      return
    }
    const base = this.#stored
    this.#stored = theirs
    this.state.set({ document: mine === base ? theirs : mergeTables({ base, mine, theirs }) })
    if (migrated) this.#renew()
  }

  /** The same table in today's form is no edit: looking at a canvas doesn't save it. */
  #renew(): void {
    const { document } = this.state.get()
    this.#stored = document
    this.#canvas.store.mergeRemoteChanges(() => this.#update(textOf(storableMultiTableDocument(document))))
  }

  #update(text: string): void {
    this.#text = text
    this.#given = JSON.parse(text)
    const props = { document: this.#given }
    // Who locks a shape while somebody types in it doesn't mean the last words.
    this.#canvas.run(
      () => this.#canvas.updateShape<TableShape>({ id: this.#id, props, type: 'multi-table' }),
      { ignoreShapeLock: true },
    )
  }
}

const textOf = (stored: unknown) => JSON.stringify(stored) ?? ''
