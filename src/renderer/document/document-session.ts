import { disposeAll } from '../../shared/disposers.ts'
import {
  isPlaceholderDocumentTitle,
  isTitledAsFile,
  isUntouchedDocument,
  markdownForTitle,
  setMarkdownTitle,
} from '../../shared/document/index.ts'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { onWindowEvent } from '../base/window-events.ts'
import type { FileRename } from '../surface/resource-requests.ts'
import { ResourceSession } from '../surface/resource-session.ts'
import type { TextStore } from '../surface/stored-text.ts'
import { dispatchTitleDraftEvent, titleTargetOf } from '../workspace/title-drafts.ts'
import { storeOpenCells } from './blocks/open-cells.ts'
import type { DocumentEditor } from './document-schema.ts'
import { storedDocuments } from './document-source.ts'
import { createLiveEditor } from './live-editor.ts'
import { RESOURCE_LOAD } from './resource-load.ts'
import { ShownText } from './shown-text.ts'

/** A Task takes its name from its document once nothing was typed there for this long. */
const TITLE_COMMIT_DELAY_MS = 700

type Block = DocumentEditor['document'][number]

const fileTitleOf = (filePath: string) => displayNameWithoutExtension(lastPathSegment(filePath), 'document')

/** One open document: its editor, and the title that it shares with its Task or file. */
export class DocumentSession {
  readonly editor: DocumentEditor
  readonly resource: ResourceSession
  readonly #text: ShownText
  /** The Task, or the file, is called as the heading tells, and the other way round. */
  #namesTask = true
  #title = ''
  /** The document as it was after the last change. */
  #content: DocumentEditor['prosemirrorState']['doc']
  /** The Task was renamed while its text was still being read. */
  #titleWhenLoaded: string | undefined
  /** What was read is shown under another title, which isn't stored yet. */
  #isRetitled = false
  #titleTimer: ReturnType<typeof setTimeout> | undefined
  #isApplying = false

  constructor(tab: WorkspaceTab, store: TextStore = storedDocuments) {
    this.editor = createLiveEditor({ hasTitle: true, place: () => this.resource.tab })
    this.#content = this.editor.prosemirrorState.doc
    this.#text = new ShownText(this.editor, change => this.#change(change))
    this.resource = new ResourceSession(
      tab,
      {
        becameFile: ({ title }) => this.#applyTitle(displayNameWithoutExtension(title, 'document')),
        connect: () => this.#connect(),
        focus: () => this.editor.focus(),
        followRename: (rename, stored) => this.#followRename(rename, stored),
        format: 'markdown',
        isEmpty: () => isUntouchedDocument(this.toMarkdown(), this.resource.tab.title),
        merge: (theirs, base = markdownForTitle(this.resource.tab.title), { isEdited }) => {
          this.#text.merge(base, theirs, { fileTitle: this.#fileTitle, isEdited })
          this.#followStoredTitle(theirs)
        },
        noun: 'document',
        opened: () => {
          if (this.#isRetitled) this.resource.changed()
        },
        read: text => this.#read(text),
        write: () => {
          this.#text.repairTitle()
          return this.toMarkdown()
        },
      },
      { store },
    )
  }

  #connect(): () => void {
    const stopFollowing = this.editor.onChange(() => this.#followEdit())
    const stops = [
      this.resource.holdEdits(() => storeOpenCells(this.editor)),
      () => stopFollowing?.(),
      () => clearTimeout(this.#titleTimer),
      onWindowEvent('corvana:workspace-session-document-title-applied', applied => {
        if (applied.tabId !== this.resource.tab.id) return
        applied.handled = true
        if (!applied.title || applied.preserveEmptyTitle) return
        if (this.resource.state.get().status !== 'ready') {
          this.#titleWhenLoaded = applied.title
        } else if (applied.title !== this.#text.title) {
          this.#applyTitle(applied.title)
          this.resource.changed()
        }
      }),
    ]
    return () => disposeAll(stops)
  }

  #read(stored: string | undefined): void {
    const text = stored ?? markdownForTitle(this.resource.tab.title)
    const renamed = this.#titleWhenLoaded ?? this.#missingTitle(text)
    const shown = renamed === undefined ? text : setMarkdownTitle(text, renamed)
    this.#text.show(shown, this.#fileTitle)
    this.#followStoredTitle(shown)
    this.#titleWhenLoaded = undefined
    this.#isRetitled = renamed !== undefined
  }

  /** The name of a note that got one before its text did. */
  #missingTitle(text: string): string | undefined {
    const { filePath, title } = this.resource.tab
    const isUnnamed = !filePath && isTitledAsFile(text, '')
    return isUnnamed && !isPlaceholderDocumentTitle(title) ? title : undefined
  }

  #followRename({ oldPath, preserveEmptyTitle, title }: FileRename, stored: string | undefined) {
    if (!title || preserveEmptyTitle || !this.#namesTask) return stored
    // The user may have gone on typing the title while the file got its name.
    if (this.#titleTimer === undefined) this.#applyTitle(title)
    // The heading in the file was changed along with its name.
    return stored !== undefined && isTitledAsFile(stored, fileTitleOf(oldPath))
      ? setMarkdownTitle(stored, title)
      : stored
  }

  toMarkdown(): string {
    return this.#text.toMarkdown()
  }

  /** A line to write on. It is stored with what is written there. */
  addFirstLine(title: Block): Block {
    this.#change(() => this.editor.insertBlocks([{ type: 'paragraph' }], title, 'after'))
    return this.editor.document[1]!
  }

  #followStoredTitle(markdown: string): void {
    const { filePath, title } = this.resource.tab
    this.#title = this.#text.title
    this.#namesTask = !filePath || this.#text.isTitleAdded || isTitledAsFile(markdown, fileTitleOf(filePath))
    // A note that someone else has changed brings its name with it.
    if (!filePath && this.#title && this.#title !== title) this.#commitTitle()
  }

  get #fileTitle(): string | undefined {
    const { filePath } = this.resource.tab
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
    if (this.#isApplying || this.resource.state.get().status !== 'ready') return
    // The kit also reports changes that leave everything as it is. A file must not be written because it was opened.
    const { doc } = this.editor.prosemirrorState
    if (doc.eq(this.#content)) return
    this.#content = doc
    this.resource.changed()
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
    const target = titleTargetOf(this.resource.tab)
    return this.#title
      ? { target, title: this.#title }
      : { target, title: 'Untitled', preserveEmptyTitle: true }
  }
}
