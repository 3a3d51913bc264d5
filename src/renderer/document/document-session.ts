import { disposeAll } from '../../shared/disposers.ts'
import {
  isPlaceholderDocumentTitle,
  isTitledAsFile,
  isUntouchedDocument,
  markdownForTitle,
  setMarkdownTitle,
} from '../../shared/document/index.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { ContentBeforeRuns } from '../surface/agent-reads.ts'
import type { FileRename } from '../surface/resource-requests.ts'
import { ResourceSession } from '../surface/resource-session.ts'
import type { TextStore } from '../surface/stored-text.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { followOpenCells, storeOpenCells } from './blocks/open-cells.ts'
import type { DocumentEditor } from './document-schema.ts'
import { storedDocuments } from './document-source.ts'
import { DocumentTitleSync, fileTitleOf } from './document-title-sync.ts'
import { createLiveEditor } from './live-editor.ts'
import { mergeTexts } from './markdown/merge-texts.ts'
import type { WrittenText } from './markdown/written-text.ts'
import { RESOURCE_LOAD } from './resource-load.ts'
import { ShownText } from './shown-text.ts'
import { textVersionOf } from './text-version.ts'

/** One open document: its editor, and the title that it shares with its Task or file. */
export class DocumentSession {
  readonly editor: DocumentEditor
  readonly resource: ResourceSession
  readonly #text: ShownText
  /** The Task, or the file, is called as the heading tells, and the other way round. */
  readonly title = new DocumentTitleSync({
    show: title => this.#text.setTitle(title),
    tab: () => this.resource.tab,
  })
  /** The document as it was after the last change. */
  #content: DocumentEditor['prosemirrorState']['doc']
  /** What no block shows can change alone. */
  #textVersion = 0
  /** The Task was renamed while its text was still being read. */
  #titleWhenLoaded: string | undefined
  /** What was read is shown under another title, which isn't stored yet. */
  #isRetitled = false
  #isApplying = false
  #isOpen = false
  #blocksBeforeRuns: ContentBeforeRuns<DocumentEditor['document']> | undefined

  constructor(
    tab: WorkspaceTab,
    {
      location = 'tasks',
      store = storedDocuments,
    }: { location?: SurfaceProps['location']; store?: TextStore } = {},
  ) {
    this.editor = createLiveEditor({
      hasTitle: true,
      place: () => ({ ...this.resource.tab, isPreview: location === 'files' }),
    })
    this.#content = this.editor.prosemirrorState.doc
    this.#text = new ShownText(this.editor, change => this.#change(change))
    this.resource = new ResourceSession(
      tab,
      {
        becameFile: ({ title }) => this.#applyTitle(displayNameWithoutExtension(title, 'document')),
        connect: () => this.#connect(),
        focus: () => this.#focus(),
        holdsClosing: () => this.title.refusal.get() !== undefined,
        followRename: (rename, stored) => this.#followRename(rename, stored),
        format: 'markdown',
        isEmpty: () => isUntouchedDocument(this.toMarkdown(), this.resource.tab.title),
        merge: (theirs, base, { isByAgent, isEdited, tab: { title } }) => {
          // Whoever makes a note also stores it, when it may have been named by now.
          if (base === undefined && isUntouchedDocument(theirs, title)) return
          this.#text.merge(base ?? markdownForTitle(title), theirs, {
            fileTitle: this.#fileTitle,
            isByAgent,
            isEdited,
          })
          this.#followStoredTitle(theirs)
        },
        mergeTexts,
        noun: 'document',
        opened: () => {
          this.#blocksBeforeRuns?.opened()
          this.#beginBelowTitle()
          if (this.#isRetitled) this.resource.changed()
        },
        read: text => this.#read(text),
        write: () => this.#write(),
      },
      { store },
    )
  }

  #write(): string {
    this.#text.repairTitle()
    const { kept } = this.title
    // What is written below a title that can't be the file's name is stored all the same.
    return kept === undefined ? this.toMarkdown() : setMarkdownTitle(this.toMarkdown(), kept)
  }

  #connect(): () => void {
    const stopFollowing = this.editor.onChange(() => this.#followEdit())
    // The kit doesn't tell of a change that no block shows.
    const followText = () => {
      if (textVersionOf(this.editor) !== this.#textVersion) this.#followEdit()
    }
    this.editor._tiptapEditor.on('transaction', followText)
    this.#isOpen = true
    const blocksBeforeRuns = new ContentBeforeRuns(() => this.editor.document)
    this.#blocksBeforeRuns = blocksBeforeRuns
    const stops = [
      blocksBeforeRuns.end,
      () => {
        this.#isOpen = false
      },
      this.resource.holdEdits(() => storeOpenCells(this.editor)),
      followOpenCells(this.editor, () => this.resource.changed()),
      () => stopFollowing?.(),
      () => this.editor._tiptapEditor.off('transaction', followText),
      ...this.title.connect(),
      onWindowEvent('corvana:workspace-session-document-title-applied', applied => {
        if (applied.tabId !== this.resource.tab.id) return
        applied.handled = true
        if (!applied.title || applied.preserveEmptyTitle) return
        if (this.resource.state.get().status !== 'ready') {
          this.#titleWhenLoaded = applied.title
        } else if (applied.title !== this.#text.title || this.title.kept !== undefined) {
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

  /** Whoever turns to a note by keyboard and types means its text. The title is the name of a file, too. */
  #beginBelowTitle(): void {
    const [title, ...blocks] = this.editor.document
    const line = blocks.find(({ content }) => Array.isArray(content) && content.length > 0)
    if (title && line) this.editor.setTextCursorPosition(line, 'start')
  }

  /** The name of a note that got one before its text did. */
  #missingTitle(text: string): string | undefined {
    const { filePath, title } = this.resource.tab
    const isUnnamed = !filePath && isTitledAsFile(text, '')
    return isUnnamed && !isPlaceholderDocumentTitle(title) ? title : undefined
  }

  #followRename(rename: FileRename, stored: string | undefined) {
    const { oldPath, preserveEmptyTitle, title } = rename
    if (!title || preserveEmptyTitle || !this.title.namesTask) return stored
    // The user may have gone on typing the title while the file got its name.
    if (!this.title.isPending) this.#applyTitle(title)
    // The heading in the file was changed along with its name.
    return stored !== undefined && isTitledAsFile(stored, fileTitleOf(oldPath))
      ? setMarkdownTitle(stored, title)
      : stored
  }

  /** What stood here when an agent's run began. */
  blocksBefore(runId: string | undefined): DocumentEditor['document'] | undefined {
    return this.#blocksBeforeRuns?.of(runId)
  }

  toMarkdown(): string {
    return this.#text.toMarkdown()
  }

  /** It can be read and edited, in a Task that is still open. */
  get isOpen(): boolean {
    return this.#isOpen && this.resource.state.get().status === 'ready'
  }

  get shownTitle(): string {
    return this.#text.title
  }

  /** The title stands in the text, and isn't only the name of its file. */
  get hasOwnTitle(): boolean {
    return !this.#text.isTitleAdded
  }

  /**
   * Puts another text in place of the whole one but for some blocks, as an edit. `isNamed`: the file is to have its title
   * as a name. `before` is the document that the new text was made from.
   */
  rewrite(
    text: WrittenText,
    {
      isNamed,
      ...own
    }: { before: DocumentEditor['document']; isNamed: boolean; keptBlocks: DocumentEditor['document'] },
  ): void {
    const hadOwnTitle = this.hasOwnTitle
    this.#text.rewrite(text, this.#fileTitle, own)
    // A heading that a text brings along is no new name for its file.
    if (this.#fileTitle !== undefined && !hadOwnTitle && !isNamed) this.title.namesTask = !this.hasOwnTitle
  }

  #followStoredTitle(markdown: string): void {
    const { filePath, title } = this.resource.tab
    this.title.accept(this.#text.title)
    this.title.namesTask =
      !filePath || this.#text.isTitleAdded || isTitledAsFile(markdown, fileTitleOf(filePath))
    // A note that someone else has changed brings its name with it.
    if (!filePath && this.title.shown && this.title.shown !== title) void this.title.commit()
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
    this.title.accept(title)
    this.#text.setTitle(title)
  }

  #followEdit(): void {
    if (this.#isApplying || this.resource.state.get().status !== 'ready') return
    // The kit also reports changes that leave everything as it is. A file must not be written because it was opened.
    const { doc } = this.editor.prosemirrorState
    const version = textVersionOf(this.editor)
    const isOtherText = version !== this.#textVersion
    if (doc.eq(this.#content) && !isOtherText) return
    this.#content = doc
    this.#textVersion = version
    // Taking back an agent's text can take back a title that the file was no more called after.
    if (isOtherText && !this.hasOwnTitle) this.title.namesTask = true
    this.resource.changed()
    this.title.follow(this.#text.title)
  }

  /** Where something is to be settled: at a title that can't be the file's name, else where the cursor was. */
  #focus(): void {
    const [title] = this.editor.document
    if (this.title.refusal.get() !== undefined && title) {
      this.editor.setTextCursorPosition(title, 'start')
      this.editor.domElement?.querySelector('.bn-block-outer')?.scrollIntoView({ block: 'center' })
    }
    this.editor.focus()
  }
}
