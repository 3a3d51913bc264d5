import { nodeToBlock } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { storeOpenCells } from './blocks/open-cells.ts'
import { changedPart } from './changed-blocks.ts'
import type { DocumentEditor } from './document-schema.ts'

type Block = DocumentEditor['document'][number]

/** One place in which a text has changed, with a little of what stands around it. */
export interface TypedChange {
  after: Block[]
  before: Block[]
  place: number
}

/** Where the last words are kept until their note is saved. */
export interface TypedStore {
  keep: (tab: WorkspaceTab, changes: readonly TypedChange[] | undefined) => Promise<unknown>
  take: (tab: WorkspaceTab) => Promise<readonly TypedChange[] | undefined>
}

/** A page takes up what another one has left, not what its own editors are keeping. */
const page = crypto.randomUUID()

const noteOf = ({ filePath, id, projectId }: WorkspaceTab) => filePath ?? `${projectId} ${id}`

export const storedLastTyped: TypedStore = {
  keep: (tab, changes) =>
    ipc.client.canvasStorage.keepLastTyped({
      note: noteOf(tab),
      page,
      typed: changes && JSON.stringify(changes),
    }),
  async take(tab) {
    const { typed } = await ipc.client.canvasStorage.takeLastTyped({ note: noteOf(tab), page })
    return typed === undefined ? undefined : JSON.parse(typed)
  },
}

/** With the time that the disk takes it is what a crash may cost. */
const DELAY_MS = 150
/** What takes long, as a large table does, is done so much more rarely that typing doesn't suffer. */
const SHARE_OF_TIME = 0.05
/** So many blocks on each side tell the place, also when somebody else has changed the text meanwhile. */
const AROUND = 2
/** So many texts can be on their way to the disk. */
const MAX_SENT = 4

/**
 * To write a whole note at every letter would hold up whoever types in a long one. What has changed since it was saved is
 * kept beside it instead, and the next page takes that up if this one ends without warning.
 */
export class LastTyped {
  readonly #editor: DocumentEditor
  readonly #store: TypedStore
  readonly #tab: () => WorkspaceTab
  /** What may stand in the file: the text that was last stored, and those that were sent since. */
  #texts: { document: Node; text?: string }[] = []
  #timer: ReturnType<typeof setTimeout> | undefined
  #delay = DELAY_MS
  /** The note for which something is kept. It may have another name by now. */
  #keptFor: WorkspaceTab | undefined
  #lastCall: Promise<unknown> = Promise.resolve()

  constructor(editor: DocumentEditor, tab: () => WorkspaceTab, store: TypedStore) {
    this.#editor = editor
    this.#tab = tab
    this.#store = store
  }

  /** The editor shows what is stored, and nothing else. */
  begin(): void {
    this.#texts = [{ document: this.#document }]
    if (this.#keptFor) void this.#write()
  }

  /** Answers what another page could not save. */
  async takeUp(): Promise<readonly TypedChange[] | undefined> {
    const tab = this.#tab()
    const left = await this.#inTurn(() => this.#store.take(tab))
    if (!left) return undefined
    this.#keptFor ??= tab
    // It goes as soon as everything is stored, also when nothing was missing.
    this.follow()
    return left
  }

  /** To be called after each edit. */
  follow(): void {
    this.#timer ??= setTimeout(() => void this.#write(), this.#delay)
  }

  /** This text of the note is about to be stored. */
  sent(text: string): void {
    const [stored, ...sent] = this.#texts
    if (stored) this.#texts = [stored, ...sent.slice(1 - MAX_SENT), { document: this.#document, text }]
  }

  async stored(text: string): Promise<void> {
    const place = this.#texts.findLastIndex(sent => sent.text === text)
    if (place === -1) return
    this.#texts = this.#texts.slice(place)
    await this.#write()
  }

  stop(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  get #document(): Node {
    return this.#editor.prosemirrorState.doc
  }

  async #write(): Promise<void> {
    const start = performance.now()
    storeOpenCells(this.#editor)
    this.stop()
    const changes = this.#texts
      .map(({ document }) => changeBetween(this.#editor, document))
      .filter(change => change !== undefined)
    const [tab, keptFor] = [this.#tab(), this.#keptFor]
    this.#keptFor = changes.length > 0 ? tab : undefined
    const calls = []
    if (keptFor && (changes.length === 0 || keptFor.filePath !== tab.filePath))
      calls.push(this.#inTurn(() => this.#store.keep(keptFor, undefined)))
    if (changes.length > 0) calls.push(this.#inTurn(() => this.#store.keep(tab, changes)))
    this.#delay = Math.max(DELAY_MS, (performance.now() - start) / SHARE_OF_TIME)
    await Promise.all(calls)
  }

  async #inTurn<Result>(call: () => Promise<Result>): Promise<Result | undefined> {
    const result = this.#lastCall.then(call).catch(error => {
      // The note itself is saved all the same.
      console.warn('What was typed last could not be kept.', error)
      return undefined
    })
    this.#lastCall = result
    return result
  }
}

function changeBetween(editor: DocumentEditor, document: Node): TypedChange | undefined {
  const [before, now] = [nodesOf(document), nodesOf(editor.prosemirrorState.doc)]
  const { end, oldEnd, start } = changedPart(before, now)
  const isSame =
    end === oldEnd && now.slice(start, end).every((node, index) => node.eq(before[start + index]!))
  if (isSame) return undefined
  const place = Math.max(0, start - AROUND)
  const blocksOf = (nodes: readonly Node[]) => nodes.map(node => nodeToBlock(node, editor.pmSchema) as Block)
  return {
    after: blocksOf(now.slice(place, end + AROUND)),
    before: blocksOf(before.slice(place, oldEnd + AROUND)),
    place,
  }
}

/** An empty line at the end waits for words, and isn't stored. */
function nodesOf(document: Node): readonly Node[] {
  const nodes = document.firstChild!.content.content
  const isEmptyLine = nodes.at(-1)!.textContent === '' && nodes.at(-1)!.firstChild?.type.name === 'paragraph'
  return isEmptyLine && nodes.length > 1 ? nodes.slice(0, -1) : nodes
}
