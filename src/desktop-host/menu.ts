/*
 * Builds menus that exist only as objects, and runs their items. A template becomes a tree of
 * items, submenus by the same route, and a role fills in the label, accelerator, submenu and
 * action that the options leave out. An item runs through `click`, whether code calls it or a key
 * stroke does: the function put into `keyFallback` at the end searches the application menu for a
 * matching accelerator. Loading the module is what puts it there.
 */
import { EventEmitter } from 'node:events'
import { app } from './app.ts'
import { BrowserWindow } from './browser-window.ts'
import type { KeyStroke } from './page-script.ts'
import { refuseTheRest } from './unavailable.ts'
import { keyFallback, WebContents } from './web-contents.ts'

export interface MenuItemOptions {
  id?: string
  label?: string
  role?: string
  type?: 'normal' | 'separator' | 'submenu' | 'checkbox' | 'radio'
  accelerator?: string
  enabled?: boolean
  visible?: boolean
  checked?: boolean
  submenu?: MenuItemOptions[] | Menu
  click?: (item: MenuItem, window: BrowserWindow | undefined, event: object) => void
  [other: string]: unknown
}

export interface PopupOptions {
  window?: BrowserWindow
  x?: number
  y?: number
  callback?: () => void
}

type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll'
type RoleAction = (window: BrowserWindow | undefined, page: WebContents | undefined) => void
/**
 * The command is also the name of the page's method, so one function serves all editing roles;
 * without a page nothing happens.
 */
const edit =
  (command: EditCommand): RoleAction =>
  (_, page) =>
    page?.[command]()

/** What the platform does for an item that has a role. Those without a key here are handled by the page itself. */
const ROLES: Record<string, { label: string; accelerator?: string; act?: RoleAction; submenu?: string[] }> = {
  undo: { label: 'Undo', act: edit('undo') },
  redo: { label: 'Redo', act: edit('redo') },
  cut: { label: 'Cut', act: edit('cut') },
  copy: { label: 'Copy', act: edit('copy') },
  paste: { label: 'Paste', act: edit('paste') },
  delete: { label: 'Delete', act: edit('delete') },
  selectall: { label: 'Select All', act: edit('selectAll') },
  pasteandmatchstyle: { label: 'Paste and Match Style' },
  showsubstitutions: { label: 'Show Substitutions' },
  togglesmartquotes: { label: 'Smart Quotes' },
  togglesmartdashes: { label: 'Smart Dashes' },
  toggletextreplacement: { label: 'Text Replacement' },
  startspeaking: { label: 'Start Speaking' },
  stopspeaking: { label: 'Stop Speaking' },
  reload: { label: 'Reload', accelerator: 'CmdOrCtrl+R', act: (_, page) => page?.reload() },
  minimize: { label: 'Minimize', accelerator: 'CmdOrCtrl+M', act: window => window?.minimize() },
  zoom: { label: 'Zoom', act: window => window?.maximize() },
  close: { label: 'Close Window', accelerator: 'CmdOrCtrl+W', act: window => window?.close() },
  togglefullscreen: {
    label: 'Toggle Full Screen',
    accelerator: 'F11',
    act: window => window?.setFullScreen(!window.isFullScreen()),
  },
  toggledevtools: { label: 'Toggle Developer Tools' },
  quit: { label: 'Quit', accelerator: 'CmdOrCtrl+Q', act: () => app.quit() },
  about: { label: 'About' },
  front: { label: 'Bring All to Front' },
  help: { label: 'Help' },
  appmenu: { label: app.name, submenu: ['about', 'quit'] },
  filemenu: { label: 'File', submenu: ['close'] },
  editmenu: { label: 'Edit', submenu: ['undo', 'redo', 'cut', 'copy', 'paste', 'delete', 'selectAll'] },
  viewmenu: { label: 'View', submenu: ['reload', 'toggleDevTools', 'togglefullscreen'] },
  windowmenu: { label: 'Window', submenu: ['minimize', 'zoom', 'close'] },
}

/**
 * Shared by all menus, so that no two items get the same `commandId`.
 */
let lastCommand = 0

export class MenuItem {
  readonly commandId = ++lastCommand
  readonly id: string | undefined
  readonly role: string | undefined
  readonly type: string
  readonly submenu: Menu | undefined
  readonly accelerator: string | undefined
  readonly click: (event?: object, window?: BrowserWindow, page?: WebContents) => void
  menu: Menu | undefined
  label: string
  enabled: boolean
  visible: boolean
  checked: boolean

  constructor(options: MenuItemOptions) {
    // Roles are found whatever their case: `selectAll`, as the edit menu above spells it, finds
    // the key `selectall`.
    const role = options.role ? ROLES[options.role.toLowerCase()] : undefined
    if (options.role && !role) throw new Error(`The menu role ${options.role} is not available on this host`)
    // A submenu in the options replaces the role's own. The role's names become templates, so
    // `filemenu` gives one item with the role `close`, built by this same constructor.
    const submenu = options.submenu ?? role?.submenu?.map(name => ({ role: name }))
    this.submenu = submenu instanceof Menu ? submenu : submenu && Menu.buildFromTemplate(submenu)
    this.id = options.id
    this.role = options.role
    this.type = options.type ?? (submenu ? 'submenu' : 'normal')
    this.accelerator = options.accelerator ?? role?.accelerator
    this.label = options.label ?? role?.label ?? ''
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.checked = options.checked ?? false
    // The defaults are worked out at each click, not when the item is made, so they follow the
    // focus of that moment.
    this.click = (
      event = {},
      window = BrowserWindow.getFocusedWindow() ?? undefined,
      page = WebContents.getFocusedWebContents() ?? window?.webContents,
    ) => {
      if (!this.enabled) return
      if (this.type === 'checkbox') this.checked = !this.checked
      // A `click` in the options takes the place of the role's action; the two never both run.
      if (role && !options.click) role.act?.(window, page)
      else options.click?.(this, window, event)
    }
  }
}

export class Menu extends EventEmitter {
  static #application: Menu | null = null
  readonly items: MenuItem[] = []

  static buildFromTemplate(template: (MenuItemOptions | MenuItem)[]): Menu {
    const menu = new Menu()
    for (const item of template) menu.append(item instanceof MenuItem ? item : new MenuItem(item))
    return menu
  }
  static setApplicationMenu(menu: Menu | null): void {
    Menu.#application = menu
  }
  static getApplicationMenu = (): Menu | null => Menu.#application

  append = (item: MenuItem): void => this.insert(this.items.length, item)
  insert(position: number, item: MenuItem): void {
    this.items.splice(position, 0, item)
    item.menu = this
  }
  getMenuItemById(id: string): MenuItem | null {
    for (const item of this.items) {
      // An item's own id is compared before its submenu is searched, and the first match in menu
      // order wins.
      const found = item.id === id ? item : item.submenu?.getMenuItemById(id)
      if (found) return found
    }
    return null
  }
  /** Nobody sees it here. It stands open until an item is chosen by code or it is closed. */
  popup(options: PopupOptions = {}): void {
    this.emit('menu-will-show')
    this.once('menu-will-close', () => options.callback?.())
  }
  closePopup(): void {
    // Runs the callback of each `popup` since the last close, once, since they were added with
    // `once`.
    this.emit('menu-will-close')
  }
}
refuseTheRest(Menu)

const KEY_NAMES: Record<string, string> = {
  plus: '+',
  space: ' ',
  return: 'enter',
  esc: 'escape',
  up: 'arrowup',
  down: 'arrowdown',
  left: 'arrowleft',
  right: 'arrowright',
}

export function matchesAccelerator(
  accelerator: string,
  stroke: KeyStroke,
  platform = process.platform,
): boolean {
  // A plus at the very end is a key and not a separator: `CmdOrCtrl++` splits into `cmdorctrl` and
  // `+`. Without the lookahead the key would come out empty.
  const words = accelerator.toLowerCase().split(/\+(?!$)/)
  const key = words.pop()!
  // All four start as unwanted, so that a modifier the accelerator doesn't name must not be held.
  const wanted = { control: false, meta: false, alt: false, shift: false }
  for (const word of words) {
    // `CmdOrCtrl+R` wants meta on macOS and control elsewhere, never both.
    if (/^(cmdorctrl|commandorcontrol)$/.test(word)) wanted[platform === 'darwin' ? 'meta' : 'control'] = true
    else if (/^(ctrl|control)$/.test(word)) wanted.control = true
    else if (/^(cmd|command|super|meta)$/.test(word)) wanted.meta = true
    else if (/^(alt|option|altgr)$/.test(word)) wanted.alt = true
    else if (word === 'shift') wanted.shift = true
  }
  // The modifiers must agree exactly: with control and shift held, R doesn't match `Ctrl+R`, since
  // shift is wanted as false but is true.
  return (
    (KEY_NAMES[key] ?? key) === stroke.key.toLowerCase() &&
    (['control', 'meta', 'alt', 'shift'] as const).every(name => wanted[name] === stroke[name])
  )
}

// `some` stops at the first item that takes the stroke, so one stroke runs one item at most, the
// first in menu order. Without an application menu the stroke has no effect here.
keyFallback.current = (stroke, page) => {
  const choose = (menu: Menu): boolean =>
    menu.items.some(item => {
      // An item with a submenu is only a way to those below it. If none of them matches, the
      // search goes on with its next neighbour.
      if (item.submenu) return choose(item.submenu)
      if (!item.enabled || !item.accelerator || !matchesAccelerator(item.accelerator, stroke)) return false
      const window = BrowserWindow.fromWebContents(page) ?? undefined
      // The page is passed along so that the action reaches the one that got the stroke, whichever
      // has the focus. If the page has no window, `undefined` makes `click` fall back to the
      // focused one.
      item.click({ triggeredByAccelerator: true }, window, page)
      return true
    })
  const menu = Menu.getApplicationMenu()
  if (menu) choose(menu)
}
