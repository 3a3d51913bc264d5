/*
 * Puts its own functions in place of those of `dialog`, `shell` and `Menu.prototype.popup`, so
 * that while `isSeen()` holds, questions and menus go to the viewer as messages. `#ask` gives a
 * message its number, tells it and leaves a resolver in `#waiting`, and `answer` with the same
 * number settles the promise. `repeat` and `cancel` work on that same map, so whatever waits there
 * can be told again or given up. Addresses and files are first offered to the desktop's own
 * opener, whether or not anybody looks. Folder listings go past the map and are answered directly.
 */
import { spawn } from 'node:child_process'
import { existsSync, promises as fs, statSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { BrowserWindow } from '../browser-window.ts'
import { cancelAnswer, dialog } from '../dialog.ts'
import { Menu, type MenuItem, type PopupOptions } from '../menu.ts'
import { shell } from '../services.ts'
import type { FieldQuestion, FileQuestion, FolderListing, MenuEntry, Question, Told } from './messages.ts'

interface MessageOptions {
  title?: string
  message?: string
  detail?: string
  buttons?: string[]
  defaultId?: number
  cancelId?: number
  signal?: AbortSignal
}
interface FileOptions {
  title?: string
  buttonLabel?: string
  defaultPath?: string
  properties?: string[]
}
/** Electron's dialogs take their window first, or none. */
type Arguments<Options> = [BrowserWindow, Options] | [Options]

interface Place {
  x: number
  y: number
}

const OPENER = process.platform === 'darwin' ? '/usr/bin/open' : '/usr/bin/xdg-open'

/** The desktop's part in the application: its questions, its menus and its programs. */
export class Desktop {
  /**
   * Also numbers the blocking question of `showMessageBoxSync`, so the two kinds never share a
   * number.
   */
  #lastId = 0
  /**
   * The message is kept beside its resolver because `repeat` has to tell it again with the same
   * number.
   */
  #waiting = new Map<number, { told: Told; resolve: (answer: unknown) => void }>()

  constructor(
    readonly tell: (told: Told) => void,
    /** Stands still until the user has chosen a button. */
    readonly askNow: (id: number, question: Question) => number,
    readonly isSeen: () => boolean,
  ) {
    // Without anybody who looks, a question is answered as before.
    const { showMessageBox, showMessageBoxSync, showErrorBox, showOpenDialog, showSaveDialog } = dialog
    // The former functions are taken out before they are overwritten below. Looked up later, they
    // would be the replacements, which would then call themselves without end.
    const { openExternal, openPath, showItemInFolder } = shell
    Object.assign(dialog, {
      showMessageBox: async (...args: Arguments<MessageOptions>) => {
        // Asked at every call, so a viewer that comes or goes counts from the next question on.
        // One that was already told keeps waiting for `answer` or `cancel`.
        if (!isSeen()) return showMessageBox(...(args as Parameters<typeof showMessageBox>))
        const options = args.at(-1) as MessageOptions
        const question = questionOf(options)
        const response = await this.#ask(id => ({ type: 'question', id, question }), options.signal)
        // An aborted or cancelled question comes back as undefined and counts as the cancel
        // button. Button 0 is a real answer, which `??` lets through.
        return { response: Number(response ?? question.cancelButton), checkboxChecked: false }
      },
      showMessageBoxSync: (...args: Arguments<MessageOptions>) =>
        isSeen()
          ? askNow(++this.#lastId, questionOf(args.at(-1) as MessageOptions))
          : showMessageBoxSync(...args),
      showErrorBox: (title: string, detail: string) => {
        showErrorBox(title, detail)
        // This is the replaced `showMessageBox`, so the error becomes a question with a single OK
        // button. Nobody waits for its answer.
        if (isSeen()) void dialog.showMessageBox({ message: title, detail } as never)
      },
      showOpenDialog: async (...args: Arguments<FileOptions>) => {
        if (!isSeen()) return showOpenDialog()
        const { title, buttonLabel, defaultPath, properties = [] } = args.at(-1) as FileOptions
        // Folders win where both are wanted: `['openFile', 'openDirectory']` asks for folders.
        const folders = properties.includes('openDirectory')
        const filePaths = await this.#askFiles({
          title: title ?? (folders ? 'Open folder' : 'Open file'),
          button: buttonLabel ?? 'Open',
          folder: defaultPath ?? homedir(),
          folders,
          several: properties.includes('multiSelections'),
        })
        return { canceled: filePaths.length === 0, filePaths }
      },
      showSaveDialog: async (...args: Arguments<FileOptions>) => {
        if (!isSeen()) return showSaveDialog()
        const { title, buttonLabel, defaultPath = '' } = args.at(-1) as FileOptions
        // A relative path counts from the home folder: `docs/a.txt` becomes `/home/u/docs/a.txt`,
        // which is asked as folder `/home/u/docs` and name `a.txt`. An absolute path stays as it
        // is.
        const place = path.resolve(homedir(), defaultPath)
        const [filePath = ''] = await this.#askFiles({
          title: title ?? 'Save',
          button: buttonLabel ?? 'Save',
          folder: path.dirname(place),
          name: path.basename(place),
          folders: false,
          several: false,
        })
        // The second question comes only for a name that is already taken. Refusing it looks to
        // the caller like a cancelled dialog.
        const isKept = filePath !== '' && existsSync(filePath) && !(await this.#mayReplace(filePath))
        return isKept ? { canceled: true, filePath: '' } : { canceled: filePath === '', filePath }
      },
    })
    Object.assign(shell, {
      async openExternal(address: string) {
        if (openInDesktop(address)) return
        if (isSeen()) tell({ type: 'link', address })
        else await openExternal(address)
      },
      openPath: async (file: string) => (openInDesktop(file) ? '' : openPath(file)),
      // The desktop is given the folder around the file, `/home/u` for `/home/u/a.txt`. The former
      // function follows only when that returns false.
      showItemInFolder: (file: string) => openInDesktop(path.dirname(file)) || showItemInFolder(file),
    })
    const tellMenu = (menu: Menu, options: PopupOptions) => this.#popUp(menu, options)
    const { popup } = Menu.prototype
    // A plain function, because `this` has to be the menu; `tellMenu` brings the Desktop along.
    // The former `popup` runs in either case, and `#popUp` closes that menu once there is an
    // answer.
    Menu.prototype.popup = function (options = {}) {
      popup.call(this, options)
      if (isSeen()) tellMenu(this, options)
    }
  }

  chooseFiles = (several: boolean): Promise<string[]> =>
    this.#askFiles({ title: 'Open file', button: 'Open', folder: homedir(), folders: false, several })

  /** What stands in a menu, by its number. Without a place it opens at the pointer, which the viewer knows. */
  async choose(place: Place | undefined, entries: MenuEntry[], isList = false): Promise<number | undefined> {
    return (await this.#ask(id => ({ type: 'menu', id, place, entries, isList }))) as number | undefined
  }
  async fill(place: Place | undefined, question: FieldQuestion): Promise<string | undefined> {
    return (await this.#ask(id => ({ type: 'field', id, place, question }))) as string | undefined
  }

  answer(id: number, answer: unknown): void {
    const waiting = this.#waiting.get(id)
    // A number that is unknown or already answered changes nothing. The abort listener in `#ask`
    // relies on this, since it stays in place after an ordinary answer.
    if (!waiting) return
    this.#waiting.delete(id)
    // Where it was told once more while its answer was on the way, too.
    this.tell({ type: 'withdrawn', id })
    waiting.resolve(answer)
  }

  /** The viewer's page was loaded again, and knows of nothing. */
  repeat(): void {
    for (const { told } of this.#waiting.values()) this.tell(told)
  }

  /** Nobody is left to answer. */
  cancel(): void {
    // Goes over a copy of the numbers, as `answer` takes entries out of the map. Each caller then
    // sees undefined, which means the cancel button, no files or no choice.
    for (const id of [...this.#waiting.keys()]) this.answer(id, undefined)
  }

  async list(id: number, place: string, create: boolean): Promise<void> {
    // `~/docs` and `~` alone lead to the home folder. `~bob` is not expanded and is looked for as
    // a name inside the home folder.
    const named = path.resolve(homedir(), place.replace(/^~(?=\/|$)/, homedir()))
    // For the path of a file, its folder is listed and the file named in it. With `create` the
    // path is always taken as a folder.
    const isFile = !create && existsSync(named) && statSync(named).isFile()
    const folder = isFile ? path.dirname(named) : named
    const file = isFile ? path.basename(named) : undefined
    try {
      if (create) await fs.mkdir(folder, { recursive: true })
      this.tell({ type: 'folder', id, listing: { ...(await listFolder(folder)), file } })
    } catch (error) {
      // Any other failure, such as a missing permission, gets the general text. The reply still
      // names the parent, so there is a way up from here.
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
      const problem = isMissing ? 'There is no such folder.' : 'This folder can’t be opened.'
      this.tell({
        type: 'folder',
        id,
        listing: { folder, parent: path.dirname(folder), problem, entries: [] },
      })
    }
  }

  #ask(told: (id: number) => Told, signal?: AbortSignal): Promise<unknown> {
    if (signal?.aborted) return Promise.resolve()
    const id = ++this.#lastId
    const message = told(id)
    this.tell(message)
    signal?.addEventListener('abort', () => this.answer(id, undefined))
    // The promise's function runs at once, so the entry is in the map before `#ask` returns.
    return new Promise(resolve => this.#waiting.set(id, { told: message, resolve }))
  }

  async #askFiles(question: FileQuestion): Promise<string[]> {
    const answer = await this.#ask(id => ({ type: 'files', id, question }))
    return (answer as string[] | undefined) ?? []
  }

  async #mayReplace(file: string): Promise<boolean> {
    const question = questionOf({
      message: `“${path.basename(file)}” already exists.`,
      detail: 'Replacing it overwrites what it holds.',
      buttons: ['Cancel', 'Replace'],
    })
    // Only the second button, number 1, allows it. A cancelled question gives undefined and so
    // keeps the file.
    return (await this.#ask(id => ({ type: 'question', id, question }))) === 1
  }

  async #popUp(menu: Menu, { x, y, window }: PopupOptions): Promise<void> {
    const items = new Map<number, MenuItem>()
    // The menu's x and y count from the content of its window. With the content at 100, 50 and the
    // menu at 20, 30, the place is 120, 80.
    const owner = (window ?? BrowserWindow.getFocusedWindow())?.getContentBounds()
    const place =
      x === undefined || y === undefined || !owner ? undefined : { x: owner.x + x, y: owner.y + y }
    const chosen = await this.choose(place, entriesOf(menu, items))
    menu.closePopup()
    if (chosen !== undefined) items.get(chosen)?.click()
  }
}

function questionOf({ title, message, detail, buttons, defaultId, cancelId }: MessageOptions): Question {
  const labels = buttons?.length ? buttons : ['OK']
  return {
    title: title ?? '',
    message: message ?? '',
    detail: detail ?? '',
    buttons: labels,
    defaultButton: defaultId ?? 0,
    cancelButton: cancelAnswer({ cancelId, buttons: labels }),
  }
}

/**
 * One map is filled for the menu and all its submenus, so a choice at any depth is found by its
 * number. This needs command numbers that differ throughout the menu. In labels `&File` becomes
 * `File`, and `&&` becomes a single `&`.
 */
function entriesOf(menu: Menu, items: Map<number, MenuItem>): MenuEntry[] {
  return menu.items
    .filter(item => item.visible)
    .map(item => {
      items.set(item.commandId, item)
      return {
        id: item.commandId,
        label: item.label.replace(/&(.)/g, '$1'),
        keys: item.accelerator?.replace(/CmdOrCtrl|CommandOrControl/, 'Ctrl') ?? '',
        enabled: item.enabled,
        checked: item.checked,
        isSeparator: item.type === 'separator',
        pastes: item.role?.toLowerCase() === 'paste',
        items: item.submenu && entriesOf(item.submenu, items),
      }
    })
}

async function listFolder(folder: string): Promise<FolderListing> {
  const found = await fs.readdir(folder, { withFileTypes: true })
  const entries = await Promise.all(
    found
      .filter(({ name }) => !name.startsWith('.'))
      .map(async entry => {
        // The directory entry describes a link itself, so its target has to be looked up. A broken
        // link counts as a file instead of failing the whole listing.
        const isFolder = entry.isSymbolicLink()
          ? await fs.stat(path.join(folder, entry.name)).then(
              info => info.isDirectory(),
              () => false,
            )
          : entry.isDirectory()
        return { name: entry.name, isFolder }
      }),
  )
  // Folders come first, then names in the order of the locale: file `a`, folder `z` and folder `b`
  // become `b`, `z`, `a`.
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name))
  return { folder, parent: path.dirname(folder), entries }
}

/** False where there is no desktop around the application. */
function openInDesktop(target: string): boolean {
  const hasScreen = process.platform === 'darwin' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
  if (!hasScreen || !existsSync(OPENER)) return false
  // Detached and unreferenced, the opener does not keep the application from ending. Without a
  // listener, an `error` event would be thrown. True therefore means that a start was tried, not
  // that anything opened.
  spawn(OPENER, [target], { stdio: 'ignore', detached: true })
    .on('error', () => {})
    .unref()
  return true
}
