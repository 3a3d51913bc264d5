import { ORPCError } from '@orpc/client'
import {
  isPlaceholderDocumentTitle,
  isTitledAsFile,
  isUntouchedDocument,
  markdownForTitle,
  setMarkdownTitle,
} from '../../shared/document/index.ts'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import { createSaveScheduler, type SaveScheduler } from '../../shared/save-scheduler.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackContentEdited, trackTaskOpenFailed } from '../base/analytics.ts'
import { type EditOrigin, getEditOrigin } from '../base/edit-origin.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { onChangeAround } from '../files/project-files.ts'
import { resolveMediaUrl, uploadMediaFile } from '../surface/media-url.tsx'
import { registerLiveResourceReader } from '../tools/live-readers.ts'
import { dispatchTitleDraftEvent, titleTargetOf } from '../workspace/title-drafts.ts'
import { multiImageDrop } from './added-files.ts'
import { copiedWords } from './copied-words.ts'
import { handleDocumentPaste } from './document-paste.ts'
import { createDocumentEditor, type DocumentEditor } from './document-schema.ts'
import { type DocumentSource, storedDocuments } from './document-source.ts'
import { followLink } from './follow-link.ts'
import { ShownText } from './shown-text.ts'
import { writeBelow } from './write-below.ts'

/** A Task takes its name from its document once nothing was typed there for this long. */
const TITLE_COMMIT_DELAY_MS = 700

/** Marks changes that put stored text into the editor: they are no edits and can't be undone. */
const RESOURCE_LOAD = 'corvana:document-resource-load'

type Block = DocumentEditor['document'][number]

const fileTitleOf = (filePath: string) => displayNameWithoutExtension(lastPathSegment(filePath), 'document')

export interface DocumentState {
  status: 'error' | 'loading' | 'ready'
  /** Why it can't be shown, if that was told in a sentence for the user. */
  loadError?: string
  /** Why the last save failed. What it held is still only in the editor. */
  saveError?: unknown
}

/** One open document: its editor, what is saved of it, and what the rest of the page asks of it. */
export class DocumentSession {
  readonly editor: DocumentEditor
  readonly #source: DocumentSource
  readonly #subscribers = new Set<() => void>()
  #tab: WorkspaceTab
  #state: DocumentState = { status: 'loading' }
  readonly #text: ShownText
  /** The text as this session last read or wrote it. What differs from it is someone else's. */
  #stored: string | undefined
  /** The Task, or the file, is called as the heading tells, and the other way round. */
  #namesTask = true
  /** Reads and writes in their order: a text read before a save must not be taken for a newer one. */
  #lastAccess: Promise<unknown> = Promise.resolve()
  #isSaving = false
  #title = ''
  /** The document as it was after the last change. */
  #content: DocumentEditor['prosemirrorState']['doc']
  /** The Task was renamed while its text was still being read. */
  #titleWhenLoaded: string | undefined
  #titleTimer: ReturnType<typeof setTimeout> | undefined
  #isApplying = false
  #loadCount = 0
  #saves: SaveScheduler

  constructor(tab: WorkspaceTab, source: DocumentSource = storedDocuments) {
    this.#tab = tab
    this.#source = source
    this.#saves = this.#createSaves()
    this.editor = createDocumentEditor({
      extensions: [copiedWords(), multiImageDrop(), writeBelow()],
      links: {
        onClick: ({ target }) => {
          const href = target instanceof Element && target.closest('a')?.getAttribute('href')
          if (href) void followLink(this.editor, href, this.#tab.filePath)
        },
      },
      pasteHandler: paste => handleDocumentPaste(this.editor, paste),
      placeholders: {
        checkListItem: 'To-do',
        default: 'Type / to run a command',
        emptyDocument: 'Type / to run a command',
        // The title has one of its own, in the stylesheet.
        heading: '',
      },
      resolveFileUrl: address => resolveMediaUrl(address, this.#tab.projectId, this.#tab.filePath),
      tabBehavior: 'prefer-indent',
      uploadFile: file => uploadMediaFile(file, this.#tab.projectId),
    })
    this.#content = this.editor.prosemirrorState.doc
    this.#text = new ShownText(this.editor, change => this.#change(change))
  }

  getState = (): DocumentState => this.#state

  subscribe = (subscriber: () => void): (() => void) => {
    this.#subscribers.add(subscriber)
    return () => this.#subscribers.delete(subscriber)
  }

  /**
   * The session's own Task after a change. A draft that became a file goes on there as it is; of a renamed file the
   * session hears before its Task does.
   */
  followTab(tab: WorkspaceTab): void {
    const becomesFile = !this.#tab.filePath && tab.filePath
    this.#tab = tab
    if (!becomesFile) return
    this.#stored = undefined
    this.#applyTitle(displayNameWithoutExtension(tab.title, 'document'))
  }

  /** Starts to load and to answer the page; the answer ends both, with a last save. */
  connect(): () => void {
    void this.load()
    const flush = () => this.#saves.flush()
    const owns = (owner: { filePath?: string; tabId?: string }) =>
      owner.tabId === this.#tab.id || (owner.filePath !== undefined && owner.filePath === this.#tab.filePath)
    const disconnects = [
      registerLiveResourceReader({
        filePath: () => this.#tab.filePath,
        projectId: this.#tab.projectId,
        read: async () => {
          if (this.#state.status !== 'ready') throw new Error('The document is still loading. Retry.')
          // While it isn't looked at, it doesn't follow what others write.
          await this.refresh()
          return { content: this.toMarkdown(), format: 'markdown' }
        },
        tabId: this.#tab.id,
      }),
      this.editor.onChange(() => this.#followEdit()),
      onWindowEvent('corvana:workspace-tab-flush-request', request => {
        if (owns(request)) request.flushes.push(flush)
      }),
      onWindowEvent('corvana:workspace-document-title-flush', ({ filePath, flushes, renameStarts }) => {
        if (filePath !== this.#tab.filePath) return
        flushes?.push(flush)
        renameStarts?.push(() => this.#saves.beginRename())
      }),
      onWindowEvent('corvana:workspace-file-renamed', ({ newPath, oldPath, preserveEmptyTitle, title }) => {
        if (oldPath !== this.#tab.filePath) return
        this.#tab = { ...this.#tab, filePath: newPath }
        if (title && !preserveEmptyTitle && this.#namesTask) {
          // The heading in the file was changed along with its name.
          if (this.#stored !== undefined && isTitledAsFile(this.#stored, fileTitleOf(oldPath))) {
            this.#stored = setMarkdownTitle(this.#stored, title)
          }
          // The user may have gone on typing the title while the file got its name.
          if (this.#titleTimer === undefined) this.#applyTitle(title)
        }
        this.#endRename()
      }),
      onWindowEvent('corvana:workspace-title-conflict', ({ target }) => {
        if (target.kind === 'file' && target.filePath === this.#tab.filePath) this.#endRename()
      }),
      onWindowEvent('corvana:workspace-title-cancel', ({ target }) => {
        if (target.kind === 'file' && target.filePath === this.#tab.filePath) this.#endRename()
      }),
      onWindowEvent('corvana:workspace-tab-empty-state-request', request => {
        if (request.tabId !== this.#tab.id || this.#tab.filePath || this.#state.status !== 'ready') return
        request.handled = true
        request.isEmpty = isUntouchedDocument(this.toMarkdown(), this.#tab.title)
      }),
      onWindowEvent('corvana:workspace-document-close-guard-request', request => {
        if (owns(request) && this.#hasUnsavableChanges()) request.blocked = true
      }),
      onWindowEvent('corvana:workspace-document-conflict-focus', request => {
        if (owns(request)) requestAnimationFrame(() => this.editor.focus())
      }),
      onWindowEvent('corvana:workspace-session-document-title-applied', applied => {
        if (applied.tabId !== this.#tab.id) return
        applied.handled = true
        if (!applied.title || applied.preserveEmptyTitle) return
        if (this.#state.status !== 'ready') {
          this.#titleWhenLoaded = applied.title
        } else if (applied.title !== this.#text.title) {
          this.#applyTitle(applied.title)
          this.#saves.schedule()
        }
      }),
    ]
    const leave = () => this.#sendUnsaved()
    const askToStay = (event: BeforeUnloadEvent) => {
      leave()
      if (!this.#hasUnsavableChanges()) return
      event.preventDefault()
      // Whoever stays is told whether it worked by now.
      this.retrySave()
    }
    window.addEventListener('pagehide', leave)
    window.addEventListener('beforeunload', askToStay)
    return () => {
      this.#loadCount++
      clearTimeout(this.#titleTimer)
      for (const disconnect of disconnects) disconnect?.()
      window.removeEventListener('pagehide', leave)
      window.removeEventListener('beforeunload', askToStay)
      void this.#saves.dispose()
    }
  }

  /** Reads the stored text, also in place of changes that could not be saved. */
  async load(): Promise<void> {
    const load = ++this.#loadCount
    this.#setState({ status: 'loading' })
    try {
      const stored = await this.#source.read(this.#tab)
      if (load !== this.#loadCount) return
      this.#saves = this.#createSaves()
      const text = stored ?? markdownForTitle(this.#tab.title)
      const renamed = this.#titleWhenLoaded ?? this.#missingTitle(text)
      this.#stored = text
      const shown = renamed === undefined ? text : setMarkdownTitle(text, renamed)
      this.#text.show(shown, this.#fileTitle)
      this.#followStoredTitle(shown)
      this.#titleWhenLoaded = undefined
      this.#setState({ status: 'ready' })
      if (renamed !== undefined) this.#saves.schedule()
    } catch (error) {
      if (load !== this.#loadCount) return
      console.error('The document could not be loaded.', error)
      trackTaskOpenFailed('document', error)
      this.#setState({ status: 'error', loadError: error instanceof ORPCError ? error.message : undefined })
    }
  }

  /** The name of a note that got one before its text did. */
  #missingTitle(text: string): string | undefined {
    const { filePath, title } = this.#tab
    const isUnnamed = !filePath && isTitledAsFile(text, '')
    return isUnnamed && !isPlaceholderDocumentTitle(title) ? title : undefined
  }

  /** Goes along with what others write while the document is looked at. The answered function ends it. */
  followOthers(): (() => void) | undefined {
    void this.refresh()
    const { filePath } = this.#tab
    return filePath === undefined ? undefined : onChangeAround(filePath, () => void this.refresh())
  }

  /** Shows what an agent or another program has written since. */
  async refresh(): Promise<void> {
    if (this.#state.status !== 'ready') return
    try {
      await this.#inTurn(() => this.#takeOver(this.#tab, () => this.#saves.hasPendingChanges()))
    } catch (error) {
      // What is on screen stays. A failed save has its own message.
      console.warn('The document could not be read again.', error)
    }
  }

  #inTurn<Result>(access: () => Promise<Result>): Promise<Result> {
    const result = this.#lastAccess.then(access)
    this.#lastAccess = result.catch(() => undefined)
    return result
  }

  /** Puts what others have written since into the editor, beside what is unsaved there. Answers whether there was any. */
  async #takeOver(tab: WorkspaceTab, hasChanges: () => boolean): Promise<boolean> {
    const load = this.#loadCount
    const text = await this.#source.read(tab).catch(error => {
      // A file that was deleted meanwhile has nothing to take over.
      if (error instanceof ORPCError && error.code === 'NOT_FOUND') return undefined
      throw error
    })
    const base = this.#stored
    if (text === undefined || text === base || load !== this.#loadCount) return false
    this.#stored = text
    if (base === undefined) return false
    this.#text.merge(base, text, { fileTitle: this.#fileTitle, isEdited: hasChanges() })
    this.#followStoredTitle(text)
    return true
  }

  toMarkdown(): string {
    return this.#text.toMarkdown()
  }

  /** A line to write on. It is stored with what is written there. */
  addFirstLine(title: Block): Block {
    this.#change(() => this.editor.insertBlocks([{ type: 'paragraph' }], title, 'after'))
    return this.editor.document[1]!
  }

  retrySave(): void {
    // A failure comes back through the scheduler's report.
    this.#saves.flush().catch(() => undefined)
  }

  /** A page that goes gets no answers any more: its last text has to leave in one message, without a look at the file. */
  #sendUnsaved(): void {
    if (!this.#isSaving && !this.#saves.hasPendingChanges()) return
    this.#text.repairTitle()
    this.#source.write(this.#tab, this.toMarkdown()).catch(() => undefined)
  }

  /** The scheduler reports what it couldn't save. */
  #endRename(): void {
    this.#saves.resume().catch(() => undefined)
  }

  #createSaves(): SaveScheduler {
    return createSaveScheduler<{ markdown: string; tab: WorkspaceTab }, EditOrigin>({
      // With its Task as it is now: before the write begins, the file may have another name.
      getContent: () => {
        this.#text.repairTitle()
        return { markdown: this.toMarkdown(), tab: this.#tab }
      },
      getContext: getEditOrigin,
      save: async ({ markdown, tab }, origin) => {
        this.#isSaving = true
        await this.#inTurn(async () => {
          const isMerged = await this.#takeOver(tab, () => true)
          const text = isMerged ? this.toMarkdown() : markdown
          if (text === this.#stored) return
          await this.#source.write(tab, text)
          this.#stored = text
        }).finally(() => {
          this.#isSaving = false
        })
        trackContentEdited('document', tab.id, origin ?? getEditOrigin())
      },
      onSettled: ({ error }) => {
        if (error) console.error('The document could not be saved.', error)
        this.#setState({ ...this.#state, saveError: error })
      },
    })
  }

  #hasUnsavableChanges(): boolean {
    return this.#state.saveError !== undefined && this.#saves.hasPendingChanges()
  }

  #followStoredTitle(markdown: string): void {
    const { filePath, title } = this.#tab
    this.#title = this.#text.title
    this.#namesTask = !filePath || this.#text.isTitleAdded || isTitledAsFile(markdown, fileTitleOf(filePath))
    // A note that someone else has changed brings its name with it.
    if (!filePath && this.#title && this.#title !== title) this.#commitTitle()
  }

  get #fileTitle(): string | undefined {
    const { filePath } = this.#tab
    return filePath === undefined ? undefined : fileTitleOf(filePath)
  }

  /** A change that is no edit of the user's: it is neither saved by itself nor undone. */
  #change(change: () => void): void {
    this.#isApplying = true
    try {
      this.editor.transact(transaction => {
        transaction.setMeta(RESOURCE_LOAD, true).setMeta('addToHistory', false)
        change()
      })
    } finally {
      this.#isApplying = false
      this.#content = this.editor.prosemirrorState.doc
    }
  }

  #applyTitle(title: string): void {
    this.#title = title
    this.#text.setTitle(title)
  }

  #followEdit(): void {
    if (this.#isApplying || this.#state.status !== 'ready') return
    // The kit also reports changes that leave everything as it is. A file must not be written because it was opened.
    const { doc } = this.editor.prosemirrorState
    if (doc.eq(this.#content)) return
    this.#content = doc
    this.#saves.schedule()
    const { title } = this.#text
    if (title === this.#title) return
    this.#title = title
    if (!this.#namesTask) return
    dispatchTitleDraftEvent('corvana:workspace-title-draft', { ...this.#titleDetail(), source: 'document' })
    clearTimeout(this.#titleTimer)
    this.#titleTimer = setTimeout(() => this.#commitTitle(), TITLE_COMMIT_DELAY_MS)
  }

  #commitTitle(): void {
    clearTimeout(this.#titleTimer)
    this.#titleTimer = undefined
    dispatchTitleDraftEvent('corvana:workspace-title-commit', this.#titleDetail())
  }

  #titleDetail() {
    const target = titleTargetOf(this.#tab)
    return this.#title
      ? { target, title: this.#title }
      : { target, title: 'Untitled', preserveEmptyTitle: true }
  }

  #setState(state: DocumentState): void {
    this.#state = state
    for (const subscriber of this.#subscribers) subscriber()
  }
}
