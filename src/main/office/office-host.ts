/*
 * Lays native editor views over a window and keeps track of which Task shows which document. Tasks
 * are turned into string keys, and several keys may lead to the same entry, which holds the view,
 * the paths and the state. Opening checks the file, then reuses an entry or has the editors create
 * a view. Closes run one after another in a queue: each waits for pending openings, asks about
 * documents no other Task shows, and removes entries only once all agree. Closing the window and
 * quitting are held back until such a close has succeeded.
 */
import path from 'node:path'
import type { BrowserWindow, WebContentsView } from 'electron'
import { type OfficeDocumentKind, officeDocumentKind } from '../../shared/file-types.ts'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import type { OfficeEditorState, OfficeLayout } from '../../shared/office-editor.ts'
import { workspaceShortcutForInput } from '../../shared/workspace-shortcuts.ts'
import { UserError } from '../base/user-error.ts'
import { isPathInside } from '../base/workspace-paths.ts'
import { pushToWindow } from '../windows/window-messages.ts'
import type { OfficeEditorsHostApi } from './editors-api.ts'
import { ensureOfficeSessionDraft, findOfficeSessionDraft } from './office-drafts.ts'
import { checkedOfficeFile, type OfficeTask, officeSessionKey, realPathOf } from './office-files.ts'

/** An open document. Several Tasks that show the same file share it. */
interface OfficeEntry {
  /**
   * Decides which Tasks share an entry and which documents lie in a folder. After a save under a
   * new name, `state.filePath` has the path as the editor gave it, which may be spelled
   * differently.
   */
  canonicalPath: string
  readonly kind: OfficeDocumentKind
  /** Every path under which it was opened or moved, as given and as the disk has it. */
  readonly openedPaths: Set<string>
  readonly view: WebContentsView
  readonly window: BrowserWindow
  state: OfficeEditorState
  /** The Task that showed it last. */
  activeKey?: string
  /** The copy that is edited in place of an imported document. */
  sessionPath?: string
  /** Its process has ended: it can be asked nothing any more. */
  hasStopped?: true
}

const OPEN_LIMIT_MS = 15_000
const ABORTED_LOAD = -3
/**
 * Begins the tab id of a preview, with the file's path behind it.
 */
const PREVIEW = 'preview:'

export interface OfficeHostParts {
  /**
   * Called when a view is to be created, not at the start, so missing editors fail an opening and
   * not the application.
   */
  loadEditors(): { api: OfficeEditorsHostApi; directory: string }
  quit(): void
}

/** The editors of Office documents: views over the page, of which each belongs to one file. */
export class OfficeHost {
  readonly #parts: OfficeHostParts
  /**
   * One entry can stand under several keys, so whoever walks over documents instead of Tasks
   * removes the duplicates with a `Set`.
   */
  readonly #entries = new Map<string, OfficeEntry>()
  readonly #opening = new Map<string, Promise<OfficeEditorState>>()
  readonly #closing = new Map<string, Promise<boolean>>()
  /**
   * The end of the queue. Its errors are swallowed, or one failed close would make every later one
   * fail.
   */
  #closeQueue: Promise<unknown> = Promise.resolve()
  #isConfirming = false
  #isCheckingQuit = false
  /**
   * Unset until the first editor is wanted, and kept after a stop.
   */
  #api: OfficeEditorsHostApi | undefined
  /**
   * The listener for new paths is registered a single time, even if the editors are stopped and
   * started again.
   */
  #follows = false
  /**
   * The start that parallel openings share. Unset before the first one, after a failed one and
   * after a stop.
   */
  #initializing: Promise<void> | undefined

  constructor(parts: OfficeHostParts) {
    this.#parts = parts
  }

  open(task: OfficeTask, filePath: string, window: BrowserWindow): Promise<OfficeEditorState> {
    const key = officeSessionKey(task)
    const known = this.#entries.get(key)
    // The close in progress works on a fixed set of documents, so no new one may appear beside it.
    // A Task that already shows this very file still gets its state.
    if (this.#isConfirming) {
      if (known?.state.filePath === filePath) return Promise.resolve({ ...known.state })
      throw new UserError('Finish closing the Office documents before opening another editor.')
    }
    return this.#joinOpening(key, () => this.#openFile(key, filePath, window))
  }

  /** An imported document, which is edited as a copy of its own. */
  async openSession(task: OfficeTask, window: BrowserWindow): Promise<OfficeEditorState> {
    const key = officeSessionKey(task)
    const known = this.state(task)
    if (known) return known
    const draft = await ensureOfficeSessionDraft(task)
    await this.open(task, draft, window)
    // Looked up again, since opening returns just a copy of the state and the Task may have been
    // closed by now.
    const entry = this.#entries.get(key)
    if (!entry) throw new UserError('The Office Task closed before its editor opened.')
    entry.sessionPath = draft
    return this.#stateOf(entry)
  }

  state(task: OfficeTask): OfficeEditorState | null {
    const entry = this.#entries.get(officeSessionKey(task))
    return entry ? this.#stateOf(entry) : null
  }

  /** A file that is only looked at is known by its path, and so gets another id when that changes. */
  rebindPreview(task: OfficeTask, filePath: string): OfficeTask & { filePath: string } {
    const key = officeSessionKey(task)
    const entry = this.#entries.get(key)
    // A path from before a move will do as well, because `openedPaths` keeps the old ones.
    if (!task.tabId.startsWith(PREVIEW) || !entry?.openedPaths.has(filePath))
      throw new UserError('The Office preview changed before it could be rebound.')
    // After a move from `/w/a.docx` to `/w/b.docx`, the id `preview:/w/a.docx` becomes
    // `preview:/w/b.docx`.
    const moved = { projectId: task.projectId, tabId: PREVIEW + entry.state.filePath }
    const movedKey = officeSessionKey(moved)
    const other = this.#entries.get(movedKey)
    // Replacing the other entry would leave its view in the window with no key to reach it.
    if (other && other !== entry) throw new UserError('The destination already has an open Office preview.')
    this.#entries.delete(key)
    this.#entries.set(movedKey, entry)
    // The old key can't steer the view any more. It stays hidden until a layout comes under the
    // new key.
    if (entry.activeKey === key && movedKey !== key) this.#hideView(entry)
    return { ...moved, filePath: entry.state.filePath }
  }

  async layout(task: OfficeTask, { bounds, visible }: OfficeLayout): Promise<void> {
    const key = officeSessionKey(task)
    const entry = this.#entries.get(key)
    if (!entry || isGone(entry)) return
    // When two Tasks share the view, the one that leaves must not hide it from the one that shows
    // it now.
    if (!visible && entry.activeKey !== undefined && entry.activeKey !== key) return
    if (visible) entry.activeKey = key
    const [width, height] = entry.window.getContentSize() as [number, number]
    // Keeps the view within the window. At a width of 1000, an `x` of 900 with a width of 300
    // leaves a width of 100.
    const within = (value: number, most: number) => Math.max(0, Math.min(value, most))
    const x = within(bounds.x, width)
    const y = within(bounds.y, height)
    entry.view.setBounds({
      height: within(bounds.height, height - y),
      width: within(bounds.width, width - x),
      x,
      y,
    })
    // A failed editor was hidden by `#followPage`, and a later layout must not bring it back.
    entry.view.setVisible(visible && !entry.state.error && bounds.width > 0 && bounds.height > 0)
    if (visible) await this.#api?.activate(entry.kind, entry.view.webContents)
  }

  hide(task: OfficeTask): void {
    const key = officeSessionKey(task)
    const entry = this.#entries.get(key)
    if (entry?.activeKey === key) this.#hideView(entry)
  }

  async save(task: OfficeTask): Promise<void> {
    const entry = this.#entries.get(officeSessionKey(task))
    // A Task without an editor has nothing to save, and that is no error.
    if (entry && !(await this.#saveEntry(entry)))
      throw new UserError('The Office document could not be saved.')
  }

  /** What an imported document has become by editing it. Nothing when it is as it came. */
  async saveSessionDraft(task: OfficeTask): Promise<string | undefined> {
    // Throws if saving fails, so the caller doesn't go on with a draft that lacks the latest
    // changes.
    await this.save(task)
    return findOfficeSessionDraft(task)
  }

  /** False when the user keeps the document open. */
  close(task: OfficeTask): Promise<boolean> {
    const key = officeSessionKey(task)
    // Closing the same Task twice joins the first close, and the user is asked once.
    const closing = this.#closing.get(key)
    if (closing) return closing
    const job = this.#queueClose(() => [key]).finally(() => this.#closing.delete(key))
    this.#closing.set(key, job)
    return job
  }

  closeAll(): Promise<boolean> {
    // The keys are read when the job's turn comes, so documents opened while it waited are
    // included.
    return this.#queueClose(() => [...this.#entries.keys()])
  }

  /** The documents at or below a path. */
  closePath(entryPath: string): Promise<boolean> {
    return this.#queueClose(async () => {
      const inside = await this.#entriesWithin(entryPath)
      // Takes every key of an entry, so no other Task is left to keep the document open.
      return [...this.#entries].flatMap(([key, entry]) => (inside.includes(entry) ? [key] : []))
    })
  }

  /** The editors save first, and write to the new place from then on. */
  async movePath(source: string, target: string, move: () => Promise<void>): Promise<void> {
    // Both lookups come before the move, since the source can't be resolved once it is gone.
    const moved = await this.#entriesWithin(source)
    const realSource = await realPathOf(source)
    // All are saved before anything moves, so a failure leaves the files where they were.
    for (const entry of moved) {
      if (!(await this.#saveEntry(entry)))
        throw new UserError('Save the Office document before moving or renaming it.')
    }
    await move()
    for (const entry of moved) {
      // Moving `/w/plans` to `/w/old` takes `/w/plans/b.xlsx` to `/w/old/b.xlsx`. If the source is
      // the file itself, the relative part is empty and the target is used as it is.
      const newPath = path.join(target, path.relative(realSource, entry.canonicalPath))
      await this.#retarget(entry, await realPathOf(newPath), newPath)
    }
  }

  /** Ahead of whoever else takes part in closing the window, which is held while documents are open. */
  attachWindow(window: BrowserWindow): void {
    let isAsking = false
    window.prependListener('close', event => {
      if (!this.#hasDocuments()) return
      event.preventDefault()
      // A repeated attempt is held back as well, but doesn't begin a second round of questions.
      if (isAsking) return
      isAsking = true
      this.closeAll()
        .then(isClosed => {
          if (!isClosed || window.isDestroyed()) return
          this.#stop()
          // This raises `close` again, and with no documents left the listener lets it pass.
          window.close()
        })
        .catch(error => console.error('Office close failed', error))
        .finally(() => {
          isAsking = false
        })
    })
    window.once('closed', () => this.#stop())
  }

  /** True when the quit has to wait. It is asked for again once every document is closed. */
  beforeQuit(): boolean {
    // The flag also covers the moment when the last document is gone but the check has yet to
    // finish.
    if (!this.#hasDocuments() && !this.#isCheckingQuit) return false
    this.#api?.cancelQuit()
    if (this.#isCheckingQuit) return true
    this.#isCheckingQuit = true
    this.closeAll()
      .catch(error => {
        console.error('Office quit failed', error)
        // A failed close counts as a document that is kept, so the application stays open.
        return false
      })
      .then(isClosed => {
        // Reset before quitting, because the quit leads back into `beforeQuit`, which would
        // otherwise hold it again.
        this.#isCheckingQuit = false
        if (isClosed) this.#parts.quit()
        else this.#api?.cancelQuit()
      })
    return true
  }

  /**
   * A pending opening counts too, since its view may still come.
   */
  #hasDocuments = (): boolean => this.#entries.size > 0 || this.#opening.size > 0

  #stop(): void {
    // Makes a second call harmless, as when the window reports `closed` after its documents were
    // closed.
    if (!this.#initializing) return
    this.#initializing = undefined
    this.#api?.stop()
  }

  async #editors(window: BrowserWindow): Promise<OfficeEditorsHostApi> {
    const { api, directory } = this.#parts.loadEditors()
    this.#api = api
    // The async wrapper turns an error thrown at once into a rejection, so both kinds of failure
    // reach the handler below.
    this.#initializing ??= (async () => api.initialize(directory, window))()
    await this.#initializing.catch(error => {
      // Forgets the failed start, so the next opening tries again instead of getting the same
      // error.
      this.#initializing = undefined
      throw error
    })
    if (!this.#follows) api.onPathChanged((page, newPath) => void this.#followSaveAs(page, newPath))
    this.#follows = true
    // Repeated for each new view, because the shared start may have been made with another window.
    api.setWindow(window)
    return api
  }

  async #followSaveAs(pageId: number, newPath: string): Promise<void> {
    const canonicalPath = await realPathOf(newPath)
    for (const entry of new Set(this.#entries.values())) {
      if (isGone(entry) || entry.view.webContents.id !== pageId) continue
      this.#takePath(entry, canonicalPath, newPath)
      entry.state = { ...entry.state, filePath: newPath }
    }
  }

  #joinOpening(key: string, open: () => Promise<OfficeEditorState>): Promise<OfficeEditorState> {
    const opening = this.#opening.get(key)
    if (opening) return opening
    // `finally` runs in a later turn even if the opening ends quickly, so the key is set before it
    // is deleted.
    const started = open().finally(() => this.#opening.delete(key))
    this.#opening.set(key, started)
    return started
  }

  async #openFile(key: string, filePath: string, window: BrowserWindow): Promise<OfficeEditorState> {
    const before = this.#entries.get(key)
    if (before?.state.filePath === filePath) return this.#stateOf(before)
    const canonicalPath = await checkedOfficeFile(filePath)
    const kind = officeDocumentKind(canonicalPath)
    // Read again, since the entry under this key may have changed during the check of the file.
    const own = this.#entries.get(key)
    if (own?.openedPaths.has(canonicalPath)) return this.#stateOf(own)
    if (own) {
      // Free means that the entry's old file is gone or may no longer be edited, as after a move
      // made outside the application. The editor may then go over to the new file, if that is of
      // the same kind.
      const isFree =
        (await realPathOf(own.canonicalPath)
          .then(checkedOfficeFile)
          .catch(() => undefined)) === undefined
      if (!isFree || own.kind !== kind)
        throw new UserError(
          'This editor already owns another file. Close it before opening a different file.',
        )
      await this.#retarget(own, canonicalPath, filePath)
      return this.#stateOf(own)
    }
    const shared = [...this.#entries.values()].find(entry => entry.canonicalPath === canonicalPath)
    if (shared) {
      this.#entries.set(key, shared)
      return this.#stateOf(shared)
    }
    // The check went by the name as given. A link called `a.docx` may lead to a file with another
    // ending, which has no kind.
    if (!kind) throw new UserError('Unsupported Office format.')
    const view = await this.#createView(kind, canonicalPath, window)
    const entry: OfficeEntry = {
      canonicalPath,
      kind,
      openedPaths: new Set([canonicalPath, filePath]),
      state: { error: null, filePath: canonicalPath, ready: false },
      view,
      window,
    }
    this.#entries.set(key, entry)
    this.#followPage(entry)
    window.contentView.addChildView(view)
    return this.#stateOf(entry)
  }

  /** An editor that never comes would hold every close and the quit. */
  async #createView(
    kind: OfficeDocumentKind,
    filePath: string,
    window: BrowserWindow,
  ): Promise<WebContentsView> {
    // The limit covers the start of the editors as well as the creation of the view.
    const created = this.#editors(window).then(api => api.create(kind, filePath))
    let timer: ReturnType<typeof setTimeout> | undefined
    const expiry = new Promise<undefined>(resolve => {
      timer = setTimeout(() => resolve(undefined), OPEN_LIMIT_MS)
    })
    const view = await Promise.race([created, expiry]).finally(() => clearTimeout(timer))
    if (!view) {
      // Nobody holds a view that comes too late, so its page is closed. A late failure is
      // swallowed, as the caller already has an error.
      created.then(late => late.webContents.close()).catch(() => undefined)
      throw new UserError('The Office editor did not open in time.')
    }
    // Hidden until the first layout gives it a place.
    view.setVisible(false)
    view.setBorderRadius(0)
    return view
  }

  #followPage(entry: OfficeEntry): void {
    const { view, window } = entry
    const page = view.webContents
    const fail = (error: string) => {
      entry.state = { ...entry.state, error }
      if (!isGone(entry)) view.setVisible(false)
    }
    // Keys pressed in the editor go to its own page, so the workspace's shortcuts are caught here
    // and passed on to the window.
    page.on('before-input-event', (event, input) => {
      const shortcut = workspaceShortcutForInput(input, process.platform, false)
      if (!shortcut) return
      event.preventDefault()
      pushToWindow(window, IPC_CHANNELS.WORKSPACE_SHORTCUT, shortcut)
    })
    page.on('did-finish-load', () => {
      entry.state = { ...entry.state, ready: true }
    })
    page.on('did-fail-load', (_event, code, description, _url, isMainFrame) => {
      // A failure in an inner frame or a load that was broken off leaves the editor in use.
      if (isMainFrame && code !== ABORTED_LOAD) fail(description)
    })
    page.on('render-process-gone', () => {
      // Set before `fail`, which then leaves the view alone. Saves and closes pass over the entry
      // from here on.
      entry.hasStopped = true
      fail('The Office editor stopped. Close and reopen this tab to recover the document.')
    })
    // A small one may have loaded before anybody listened.
    if (page.getURL() && !page.isLoading()) entry.state = { ...entry.state, ready: true }
  }

  #stateOf({ sessionPath, state }: OfficeEntry): OfficeEditorState {
    if (sessionPath === undefined) return { ...state }
    // Turns false once the document was saved under another name, as edits no longer go into the
    // draft then.
    return { ...state, sessionDraft: state.filePath === sessionPath }
  }

  #takePath(entry: OfficeEntry, canonicalPath: string, givenPath: string): void {
    entry.canonicalPath = canonicalPath
    entry.openedPaths.add(canonicalPath)
    entry.openedPaths.add(givenPath)
  }

  async #retarget(entry: OfficeEntry, canonicalPath: string, givenPath: string): Promise<void> {
    // Comes before the entry changes, because the editor needs the old path too. If it refuses,
    // the entry keeps that path.
    if (!isGone(entry))
      await this.#api?.retarget(entry.kind, entry.view.webContents, entry.canonicalPath, canonicalPath)
    this.#takePath(entry, canonicalPath, givenPath)
    entry.state = { ...entry.state, filePath: canonicalPath }
  }

  /** One whose process has ended has nothing left to save. */
  async #saveEntry(entry: OfficeEntry): Promise<boolean> {
    if (isGone(entry)) return true
    // Without loaded editors the result is undefined, which counts as not saved.
    return (await this.#api?.save(entry.kind, entry.view.webContents)) === true
  }

  #hideView(entry: OfficeEntry): void {
    entry.activeKey = undefined
    if (!isGone(entry)) entry.view.setVisible(false)
  }

  async #entriesWithin(entryPath: string): Promise<OfficeEntry[]> {
    if (this.#entries.size === 0) return []
    // Resolved, because it is compared with canonical paths.
    const root = await realPathOf(entryPath)
    return [...new Set(this.#entries.values())].filter(entry => isPathInside(root, entry.canonicalPath))
  }

  #queueClose(keysToClose: () => Promise<string[]> | string[]): Promise<boolean> {
    const job = this.#closeQueue.then(async () => {
      this.#isConfirming = true
      try {
        // Pending openings end first, whether they succeed or fail, so their documents are known
        // when the keys are read.
        await Promise.allSettled(this.#opening.values())
        return await this.#confirmAndClose(new Set(await keysToClose()))
      } finally {
        this.#isConfirming = false
      }
    })
    this.#closeQueue = job.catch(() => undefined)
    return job
  }

  async #confirmAndClose(keys: ReadonlySet<string>): Promise<boolean> {
    // With Tasks 1 and 2 on one document, closing 1 alone keeps it, while closing both doesn't.
    const isKept = (entry: OfficeEntry) =>
      [...this.#entries].some(([key, other]) => other === entry && !keys.has(key))
    const named = new Set([...this.#entries].flatMap(([key, entry]) => (keys.has(key) ? [entry] : [])))
    const closing = [...named].filter(entry => !isKept(entry))
    // One question at a time, and nothing is removed yet: a single no leaves every document open.
    for (const entry of closing) {
      if (!isGone(entry) && !(await this.#mayClose(entry))) return false
    }
    for (const [key, entry] of [...this.#entries]) {
      // A preview may have been rebound to another key while the user was asked, so the keys of
      // closing entries go as well.
      if (!keys.has(key) && !closing.includes(entry)) continue
      if (entry.activeKey === key) this.#hideView(entry)
      this.#entries.delete(key)
    }
    for (const { view, window } of closing) {
      if (!window.isDestroyed()) window.contentView.removeChildView(view)
      if (!view.webContents?.isDestroyed()) view.webContents.close()
    }
    return true
  }

  /** An editor whose process ends while it asks will never answer. */
  async #mayClose(entry: OfficeEntry): Promise<boolean> {
    const page = entry.view.webContents
    let ended = () => {}
    // Resolves with true, so an editor that ends by itself counts as agreeing to close.
    const end = new Promise<true>(resolve => {
      ended = () => resolve(true)
      page.once('render-process-gone', ended)
      page.once('destroyed', ended)
    })
    const answer = this.#api?.requestClose(entry.kind, page, entry.window) ?? Promise.resolve(true)
    return Promise.race([answer, end]).finally(() => {
      // Both listeners are taken off, or each refused close would leave one more pair on the page.
      page.off('render-process-gone', ended)
      page.off('destroyed', ended)
    })
  }
}

/**
 * The page object outlives its process, so a crash doesn't show in `isDestroyed` and needs a mark
 * of its own.
 */
const isGone = ({ hasStopped, view }: OfficeEntry): boolean =>
  hasStopped === true || !view.webContents || view.webContents.isDestroyed()
