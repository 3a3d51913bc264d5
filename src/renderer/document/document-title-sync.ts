import { NAME_EXISTS_MESSAGE } from '../../shared/entry-names.ts'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { type ReadableStore, ValueStore } from '../base/value-store.ts'
import { onWindowEvent, type TitleTarget } from '../base/window-events.ts'
import { checkFileTitle, readNamesBeside, refusalOf } from '../files/file-title-check.ts'
import {
  clearTitleDraft,
  dispatchTitleDraftEvent,
  titleDraftKey,
  titleTargetOf,
} from '../workspace/title-drafts.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'

/** A Task takes its name from its document once nothing was typed there for this long. */
const TITLE_COMMIT_DELAY_MS = 700

export const fileTitleOf = (filePath: string) =>
  displayNameWithoutExtension(lastPathSegment(filePath), 'document')

interface TitledText {
  /** Puts a title into the text. That is no edit of the user's. */
  show: (title: string) => void
  tab: () => WorkspaceTab
}

/** The heading that a document begins with and the name of its Task or file, which follow each other. */
export class DocumentTitleSync {
  /** False for a heading that says something else than its file's name: neither follows the other then. */
  namesTask = true
  readonly #refusal = new ValueStore<string | undefined>(undefined)
  readonly #text: TitledText
  /** The title in the text, as last seen. */
  #title = ''
  /** The one to store meanwhile, while the text shows one that is no name, or not yet. */
  #kept: string | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(text: TitledText) {
    this.#text = text
  }

  /** Why the title that stands there can't be the file's name. */
  get refusal(): ReadableStore<string | undefined> {
    return this.#refusal
  }

  /** The user is typing a name, which isn't sent yet. */
  get isPending(): boolean {
    return this.#timer !== undefined
  }

  /** The title to store in place of the one that is shown. */
  get kept(): string | undefined {
    return this.#kept
  }

  get shown(): string {
    return this.#title
  }

  connect(): (() => void)[] {
    const isOwn = (target: TitleTarget) =>
      titleDraftKey(target) === titleDraftKey(titleTargetOf(this.#text.tab()))
    return [
      () => clearTimeout(this.#timer),
      onWindowEvent('corvana:workspace-title-draft', ({ preserveEmptyTitle, source, target, title }) => {
        if (!isOwn(target) || source === 'document' || preserveEmptyTitle || !this.namesTask) return
        this.#stopTyping()
        this.#kept ??= this.#title
        // A blank at its end is part of no name, and would stand before what is typed here next.
        this.#title = title.trim()
        this.#text.show(this.#title)
      }),
      onWindowEvent('corvana:workspace-title-cancel', ({ target }) => {
        if (isOwn(target)) this.restore()
      }),
      onWindowEvent('corvana:workspace-title-conflict', ({ target }) => {
        if (!isOwn(target)) return
        const { filePath } = this.#text.tab()
        if (filePath) this.#kept ??= fileTitleOf(filePath)
        this.#refusal.set(NAME_EXISTS_MESSAGE)
      }),
    ]
  }

  /** What the text says now is no edit of the user's. */
  accept(title: string): void {
    this.#stopTyping()
    this.#title = title
    this.#kept = undefined
  }

  /** Goes along with what the user has made of the title. */
  follow(title: string): void {
    if (title === this.#title) return
    this.#title = title
    if (!this.namesTask) return
    this.#refusal.set(undefined)
    const { filePath } = this.#text.tab()
    this.#kept = filePath && !this.#isUsable(filePath) ? fileTitleOf(filePath) : undefined
    if (this.#kept === undefined) {
      dispatchTitleDraftEvent('corvana:workspace-title-draft', { ...this.#detail(), source: 'document' })
    } else {
      clearTitleDraft(titleTargetOf(this.#text.tab()))
    }
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.commit(), TITLE_COMMIT_DELAY_MS)
  }

  /** Gives the Task or file the name that stands in the text, or tells why it can't have it. */
  async commit(): Promise<void> {
    this.#stopTyping()
    const title = this.#title
    const { filePath } = this.#text.tab()
    const rootPath = getWorkspace()?.rootPath
    if (filePath && title && rootPath) {
      await readNamesBeside(filePath, rootPath)
      if (title !== this.#title || filePath !== this.#text.tab().filePath || this.isPending) return
      const refusal = refusalOf(checkFileTitle(filePath, title))
      this.#refusal.set(refusal)
      if (refusal) return
    }
    this.#kept = undefined
    dispatchTitleDraftEvent('corvana:workspace-title-commit', this.#detail())
  }

  /** Back to the name that the Task or file has. */
  restore(): void {
    if (!this.namesTask || (this.#kept === undefined && this.#refusal.get() === undefined)) return
    const { filePath, title } = this.#text.tab()
    const last = this.#kept ?? (filePath ? fileTitleOf(filePath) : title)
    this.#text.show(last)
    this.accept(last)
  }

  #stopTyping(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#refusal.set(undefined)
  }

  #isUsable(filePath: string): boolean {
    return !this.#title || refusalOf(checkFileTitle(filePath, this.#title)) === undefined
  }

  #detail() {
    const target = titleTargetOf(this.#text.tab())
    return this.#title
      ? { target, title: this.#title }
      : { target, title: 'Untitled', preserveEmptyTitle: true }
  }
}
