import { type Node, Slice } from 'prosemirror-model'
import { Selection, type SelectionBookmark, TextSelection, type Transaction } from 'prosemirror-state'
import type { Mappable } from 'prosemirror-transform'
import type { DocumentEditor } from '../document-schema.ts'

const JSON_ID = 'corvana-body'

/** Whole blocks with all that is nested in them, from one place between blocks to another. */
export class BodySelection extends Selection {
  static create(document: Node, anchor: number, head: number): BodySelection {
    return new BodySelection(document.resolve(anchor), document.resolve(head))
  }

  static override fromJSON(document: Node, json: unknown): BodySelection {
    const { anchor, head } = (json ?? {}) as { anchor?: unknown; head?: unknown }
    if (typeof anchor !== 'number' || typeof head !== 'number') {
      throw new RangeError('Invalid input for BodySelection.fromJSON')
    }
    return BodySelection.create(document, anchor, head)
  }

  /** The blocks alone, without the group around them. */
  override content(): Slice {
    return this.$from.doc.slice(this.from, this.to)
  }

  override eq(other: Selection): boolean {
    return other instanceof BodySelection && other.anchor === this.anchor && other.head === this.head
  }

  /** What is deleted leaves a line to write on. The cursor would go to the title, and the next words would rename the file. */
  override replace(transaction: Transaction, content = Slice.empty): void {
    if (content.size > 0) {
      super.replace(transaction, content)
      return
    }
    const { blockContainer, paragraph } = transaction.doc.type.schema.nodes
    transaction.replaceWith(this.from, this.to, blockContainer!.create(null, paragraph!.create()))
    transaction.setSelection(TextSelection.create(transaction.doc, this.from + 2))
  }

  override map(document: Node, mapping: Mappable): Selection {
    return BodySelectionBookmark.of(this).map(mapping).resolve(document)
  }

  override toJSON() {
    return { anchor: this.anchor, head: this.head, type: JSON_ID }
  }

  override getBookmark(): SelectionBookmark {
    return BodySelectionBookmark.of(this)
  }
}

class BodySelectionBookmark implements SelectionBookmark {
  readonly anchor: number
  readonly head: number

  static of({ anchor, head }: BodySelection): BodySelectionBookmark {
    return new BodySelectionBookmark(anchor, head)
  }

  constructor(anchor: number, head: number) {
    this.anchor = anchor
    this.head = head
  }

  map(mapping: Mappable): BodySelectionBookmark {
    return new BodySelectionBookmark(mapping.map(this.anchor), mapping.map(this.head))
  }

  resolve(document: Node): Selection {
    const $anchor = document.resolve(this.anchor)
    const $head = document.resolve(this.head)
    // Once all its blocks are gone there is a cursor in what is left.
    return this.anchor === this.head ? Selection.near($head) : new BodySelection($anchor, $head)
  }
}

BodySelection.prototype.visible = false
// A page that is loaded anew in development registers it again.
try {
  Selection.jsonID(JSON_ID, BodySelection)
} catch {}

/** The kit looks for a block around each end of a selection, which here stands between blocks. */
export function tellSelectedBody(editor: DocumentEditor): void {
  const getSelection = editor.getSelection.bind(editor)
  editor.getSelection = () => {
    // The kit also asks in the middle of a change, as when a key moves a block.
    const selection = editor.transact(transaction => transaction.selection)
    if (!(selection instanceof BodySelection)) return getSelection()
    const [start, end] = [selection.$from.index(), selection.$to.index()]
    return { blocks: editor.document.slice(start, end) }
  }
}
