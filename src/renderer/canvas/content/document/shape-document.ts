import type { Editor, TLShapeId } from 'tldraw'
import type { CanvasShape } from '../../../../shared/canvas/shape-props.ts'
import { isEqual } from '../../../../shared/merge-lists.ts'
import type { EditCommand } from '../../../../shared/window-records.ts'
import { hasCommand } from '../../../controls/system-keys.ts'
import type { loadLiveDocument } from '../../../document/index.ts'
import { historyShortcut } from '../../../multi-table/index.ts'
import type { EditHistory } from '../../../surface/edit-history.ts'
import { canvasSteps } from '../../canvas-steps.ts'
import { followSteps } from '../../followed-steps.ts'
import { startEditingShape } from '../frame/editing-shape.ts'
import { storedBlockNames } from './block-names.ts'

export type DocumentKit = Awaited<ReturnType<typeof loadLiveDocument>>
export type DocumentShape = CanvasShape<'blocknote'>

type DocumentEditor = ReturnType<DocumentKit['createLiveEditor']>
type ShapeProps = DocumentShape['props']

const NEW_DOCUMENT = '# Untitled'

export interface ShapeDocumentOptions {
  canvas: Editor
  id: TLShapeId
  kit: DocumentKit
  /** Told of each edit, which is in the shape only after `store`. */
  noteEdit: () => void
  projectId: () => string | undefined
}

/**
 * The document of one shape in its editor. The shape holds it as blocks and as Markdown, which say the same; where they
 * don't, the Markdown counts: that is what agents write.
 */
export class ShapeDocument {
  readonly editor: DocumentEditor
  /**
   * While somebody writes in it, Undo takes back letters; after that the canvas takes back what was written. Only the canvas
   * knows what agents have written.
   */
  readonly history: EditHistory = {
    element: () => this.editor.domElement,
    redo: () => this.editor.redo() || this.#goOnCanvas('redo'),
    undo: () => this.editor.undo() || this.#goOnCanvas('undo'),
  }
  readonly #options: ShapeDocumentOptions
  readonly #text: InstanceType<DocumentKit['ShownText']>
  /** The text and the blocks that the shape holds, as far as the editor knows. */
  #markdown: string
  #blocks: string
  /** The same blocks as the shape has them. */
  #stored: ShapeProps['document']
  #content: DocumentEditor['prosemirrorState']['doc']
  #isApplying = false
  /** Something was edited that the shape lacks. */
  #isEdited = false
  /** What is written as long as the document is in use is one step on the canvas, unless something else happens there. */
  #isStepOpen = false

  constructor(options: ShapeDocumentOptions, { document, markdown }: ShapeProps) {
    const { kit, projectId } = options
    this.#options = options
    this.editor = kit.createLiveEditor({
      hasTitle: true,
      place: () => ({ projectId: projectId() }),
    })
    this.#content = this.editor.prosemirrorState.doc
    this.#text = new kit.ShownText(this.editor, change => this.#change(change))
    this.#markdown = markdown?.trim() ? markdown : this.#markdownOf(document)
    this.#stored = document
    this.#text.show(this.#markdown)
    this.#takeNames(document)
    this.#blocks = this.#readBlocks()
  }

  /** The answered function ends it, and puts into the shape what isn't there yet. */
  connect(): () => void {
    if (this.#shape && !this.#shape.props.document) this.#fillIn()
    const { canvas, kit, noteEdit } = this.#options
    const stopFollowing = this.editor.onChange(() => this.#followEdit())
    const stopFollowingSteps = followSteps(canvas, () => {
      this.#isStepOpen = false
    })
    const stopFollowingCells = kit.followOpenCells(this.editor, noteEdit)
    const { domElement } = this.editor
    domElement?.addEventListener('keydown', this.#runHistoryKey, true)
    return () => {
      domElement?.removeEventListener('keydown', this.#runHistoryKey, true)
      stopFollowing?.()
      stopFollowingCells()
      this.#write()
      stopFollowingSteps()
    }
  }

  /** Brings what others have made of the shape into the editor, beside what is being written there. */
  follow({ document, markdown = this.#markdown }: ShapeProps): void {
    if (document === this.#stored && markdown === this.#markdown) return
    this.#stored = document
    const isEdited = this.#isEdited
    if (markdown !== this.#markdown) {
      this.#text.merge(this.#markdown, markdown, { isEdited })
      this.#markdown = markdown
    }
    this.#takeNames(document)
    if (!isEdited) this.#blocks = this.#readBlocks()
  }

  /** Takes in everything that is still being typed. */
  readonly store = (): void => {
    this.#options.kit.storeOpenCells(this.editor)
    this.#write()
  }

  /** Nobody writes in it any more. */
  readonly leave = (): void => {
    this.store()
    this.#isStepOpen = false
  }

  /** Puts the cursor under the pointer, if that is given and in the text, else where it was. */
  focus(pointer?: { x: number; y: number }): void {
    const { editor } = this
    const { prosemirrorView: view } = editor
    this.#addFirstLine()
    const isInText = pointer && view.dom.contains(document.elementFromPoint(pointer.x, pointer.y))
    const found = isInText ? view.posAtCoords({ left: pointer.x, top: pointer.y }) : null
    if (found) editor._tiptapEditor.commands.setTextSelection(found.pos)
    else if (this.#markdown.trim() === NEW_DOCUMENT) this.#selectTitle()
    editor.focus()
  }

  /** Below a title that stands alone there was nothing to press on but the title. */
  #addFirstLine(): void {
    const [title, body] = this.editor.document
    if (!title || body) return
    this.#change(() => this.editor.insertBlocks([{ type: 'paragraph' }], title, 'after'))
    if (!this.#isEdited) this.#blocks = this.#readBlocks()
  }

  /** What is typed next is the name that it lacks. */
  #selectTitle(): void {
    const title = this.#options.kit.titleOf(this.editor.prosemirrorState.doc)
    if (!title) return
    const { contentEnd, contentStart } = title
    this.editor._tiptapEditor.commands.setTextSelection({ from: contentStart, to: contentEnd })
  }

  /** The editor would take them for its own letters alone. A table in the text has the keyboard itself. */
  readonly #runHistoryKey = (event: KeyboardEvent): void => {
    const command = hasCommand(event) && event.target === this.editor.domElement && historyShortcut(event)
    if (!command) return
    event.preventDefault()
    event.stopImmediatePropagation()
    this.history[command]()
  }

  /** Takes the canvas back to where this document said something else, if its last step has changed that. */
  #goOnCanvas(command: EditCommand): void {
    const { canvas, id } = this.#options
    this.store()
    // By itself the canvas takes the user out of what he works in.
    const go = () => {
      canvas[command]()
      startEditingShape(canvas.select(id), { id })
      this.editor.focus()
    }
    for (const { diff, presses } of canvasSteps(canvas, command)) {
      const [before, after] = (diff.updated[id] ?? []) as DocumentShape[]
      if (!before || !after) return
      const isSame = before.props.markdown === after.props.markdown
      if (isSame && !isEqual(before, after)) return
      for (let press = 0; press < presses; press++) canvas.run(go, { history: 'ignore' })
      if (!isSame) return
    }
  }

  get #shape(): DocumentShape | undefined {
    return this.#options.canvas.getShape(this.#options.id) as DocumentShape | undefined
  }

  #takeNames(stored: unknown): void {
    const names = storedBlockNames(this.editor.document, stored)
    for (const name of names.values()) if (this.editor.getBlock(name)) return
    if (names.size === 0) return
    this.#change(() =>
      this.editor.transact(transaction =>
        transaction.doc.descendants((node, position) => {
          const name = names.get(node.attrs.id)
          if (name !== undefined) transaction.setNodeAttribute(position, 'id', name)
          return !node.isTextblock
        }),
      ),
    )
  }

  #markdownOf(stored: unknown): string {
    const { blocksToStoredMarkdown, createBlockMaker, normalizeDocumentShapeBlocks } = this.#options.kit
    const { schema } = this.editor
    const blocks = normalizeDocumentShapeBlocks(stored, createBlockMaker(this.editor))
    return blocksToStoredMarkdown({ document: blocks, schema } as never)
  }

  #readBlocks(): string {
    const { createBlockMaker, normalizeDocumentShapeBlocks } = this.#options.kit
    return JSON.stringify(normalizeDocumentShapeBlocks(this.editor.document, createBlockMaker(this.editor)))
  }

  #change(change: () => void): void {
    this.#isApplying = true
    try {
      this.editor.transact(transaction => {
        transaction.setMeta(this.#options.kit.RESOURCE_LOAD, true).setMeta('addToHistory', false)
        change()
      })
    } finally {
      this.#isApplying = false
      this.#content = this.editor.prosemirrorState.doc
    }
  }

  #followEdit(): void {
    const { doc } = this.editor.prosemirrorState
    // The kit also reports changes that leave everything as it is.
    if (this.#isApplying || doc.eq(this.#content)) return
    this.#content = doc
    this.#isEdited = true
    this.#options.noteEdit()
  }

  #write(): void {
    if (!this.#isEdited) return
    this.#isEdited = false
    this.#text.repairTitle()
    const blocks = this.#readBlocks()
    if (blocks === this.#blocks) return
    this.#blocks = blocks
    this.#markdown = this.#text.toMarkdown()
    const { canvas } = this.#options
    // Undo on the canvas takes back the writing, and not what was done before it.
    if (!this.#isStepOpen) canvas.markHistoryStoppingPoint('edit document')
    this.#update()
    this.#isStepOpen = true
  }

  /** What says the same is no edit: looking at a canvas doesn't save it. */
  #fillIn(): void {
    this.#options.canvas.store.mergeRemoteChanges(() => this.#update())
  }

  #update(): void {
    const { canvas, id } = this.#options
    this.#stored = JSON.parse(this.#blocks)
    const props = { document: this.#stored, markdown: this.#markdown }
    // Who locks a shape while somebody writes in it doesn't mean the last words.
    canvas.run(() => canvas.updateShape<DocumentShape>({ id, props, type: 'blocknote' }), {
      ignoreShapeLock: true,
    })
  }
}
