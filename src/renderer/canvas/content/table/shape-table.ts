import type { Editor, TLShapeId } from 'tldraw'
import type { CanvasShape } from '../../../../shared/canvas/shape-props.ts'
import { readMultiTableShapeDocument } from '../../../../shared/canvas/table-shape.ts'
import { type MultiTableDocument, storableMultiTableDocument } from '../../../../shared/multi-table/index.ts'
import { ValueStore } from '../../../controls/value-store.ts'
import { type MultiTableEditorProps, mergeTables, type OpenCell } from '../../../multi-table/index.ts'
import { PendingEdits } from '../pending-edits.ts'

export type TableShape = CanvasShape<'multi-table'>

interface TableState {
  document: MultiTableDocument
  loadError?: string
}

/** The table of one shape, as its editor shows it. */
export class ShapeTable {
  readonly state: ValueStore<TableState>
  readonly edits = new PendingEdits(() => this.#write())
  /** Its changes can wait for the end of the editing: each one in the shape is a step to be undone. */
  isInUse = false
  readonly #canvas: Editor
  readonly #id: TLShapeId
  readonly #openCells = new Set<OpenCell>()
  /** The table that the shape holds, as far as it is known here, and its text. */
  #stored: MultiTableDocument
  #text: string
  /** The same as the shape has it. */
  #given: TableShape['props']['document']
  /** It has to be written as it is. */
  #isOutdated: boolean

  constructor(canvas: Editor, { id, props }: TableShape) {
    const { document, loadError, migrated } = readMultiTableShapeDocument(props.document)
    this.#canvas = canvas
    this.#id = id
    this.#stored = document
    this.#text = textOf(props.document)
    this.#given = props.document
    this.#isOutdated = migrated || props.document === undefined
    this.state = new ValueStore<TableState>({ document, loadError })
  }

  /** The answered function ends it, and puts into the shape what isn't there yet. */
  connect(): () => void {
    if (this.#isOutdated) this.#renew()
    return this.store
  }

  readonly change: MultiTableEditorProps['setDocument'] = change => {
    const { document, loadError } = this.state.get()
    const changed = typeof change === 'function' ? change(document) : change
    if (loadError !== undefined || changed === document) return
    this.state.set({ document: changed })
    this.edits.add({ isHeld: this.isInUse })
  }

  /** What stands in an open cell is kept like the rest, though the table hears of it only at the end. */
  readonly holdCell = (cell: OpenCell): (() => void) => {
    this.#openCells.add(cell)
    this.edits.add({ isHeld: true })
    return () => void this.#openCells.delete(cell)
  }

  /** Puts into the shape what isn't there yet, open cells included. */
  readonly store = (): void => {
    if (this.#openCells.size > 0) this.edits.add()
    this.edits.flush()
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
      this.edits.discard()
      this.state.set({ document: mine, loadError })
      return
    }
    const base = this.#stored
    this.#stored = theirs
    this.state.set({ document: mine === base ? theirs : mergeTables({ base, mine, theirs }) })
    if (migrated) this.#renew()
  }

  #write(): void {
    for (const cell of this.#openCells) cell.store()
    // What the cells have changed is written right here; what is typed in them from now on has to be, too.
    this.edits.discard()
    if (this.#openCells.size > 0) this.edits.add({ isHeld: true })
    const { document, loadError } = this.state.get()
    if (loadError !== undefined || document === this.#stored) return
    const text = textOf(storableMultiTableDocument(document))
    this.#stored = document
    if (text === this.#text) return
    this.#canvas.markHistoryStoppingPoint('edit table')
    this.#update(text)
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
