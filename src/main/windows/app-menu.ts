/*
 * Builds the application's native menu bar and installs it. The template follows from the
 * platform, the closed Tasks and the actions handed in; the installing function supplies the live
 * values and ties the actions to the main window. Restoring a Task, and undo or redo while the
 * main page has the focus, leave here as messages to that page. Many other items are Electron
 * roles, which need no handler.
 */
import { Menu, type MenuItemConstructorOptions, webContents } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import type { EditCommand, RecentlyClosedTask } from '../../shared/window-records.ts'
import { isSimpleFullScreen, setSimpleFullScreen } from './full-screen.ts'
import { IPC_CONTEXT } from './ipc-context.ts'
import { recentlyClosedTasks } from './recently-closed.ts'
import { pushToWindow } from './window-messages.ts'

/**
 * What the items do when chosen. They are passed in, so that building a template touches no
 * window.
 */
interface MenuActions {
  edit(command: EditCommand): void
  restoreTask(id: string): void
  toggleSimpleFullScreen(): void
}

export function appMenuTemplate(
  platform: NodeJS.Platform,
  closedTasks: readonly RecentlyClosedTask[],
  actions: MenuActions,
): MenuItemConstructorOptions[] {
  const isMac = platform === 'darwin'
  // The first entry is the one that the shortcut reopens, so the caller's order matters. An empty
  // list leaves this undefined, which disables the item.
  const newest = closedTasks[0]
  const closedItems: MenuItemConstructorOptions[] = closedTasks.map(({ id, title }) => ({
    // A single "&" would underline the next letter instead of showing.
    label: isMac ? title : title.replaceAll('&', '&&'),
    click: () => actions.restoreTask(id),
  }))
  return [
    ...(isMac ? [{ role: 'appMenu' as const }] : []),
    editMenu(platform, actions),
    {
      label: 'View',
      submenu: [
        { role: 'toggleDevTools' },
        isMac
          ? {
              label: 'Toggle Simple Full Screen',
              accelerator: 'Control+Command+F',
              click: actions.toggleSimpleFullScreen,
            }
          : { role: 'togglefullscreen' },
      ],
    },
    {
      label: 'History',
      submenu: [
        {
          label: 'Reopen Closed Task',
          accelerator: 'CommandOrControl+Shift+T',
          enabled: newest !== undefined,
          click: () => newest && actions.restoreTask(newest.id),
        },
        { type: 'separator' },
        { label: 'Recently Closed', enabled: false },
        ...(closedItems.length > 0 ? closedItems : [{ label: 'No recently closed Tasks', enabled: false }]),
      ],
    },
    {
      label: 'Window',
      submenu: [
        { role: 'minimize' },
        { role: 'zoom' },
        ...(isMac ? [{ type: 'separator' as const }, { role: 'front' as const }] : []),
      ],
    },
    { role: 'help', submenu: [] },
  ]
}

/** The platform's own menu, but for Undo and Redo: its roles reach only text that is being typed. */
function editMenu(platform: NodeJS.Platform, actions: MenuActions): MenuItemConstructorOptions {
  // On Windows redo is Control+Y; elsewhere it is undo's shortcut with Shift added.
  const redoKeys = platform === 'win32' ? 'Control+Y' : 'Shift+CommandOrControl+Z'
  return {
    label: 'Edit',
    submenu: [
      { label: 'Undo', accelerator: 'CommandOrControl+Z', click: () => actions.edit('undo') },
      { label: 'Redo', accelerator: redoKeys, click: () => actions.edit('redo') },
      { type: 'separator' },
      { role: 'cut' },
      { role: 'copy' },
      { role: 'paste' },
      ...(platform === 'darwin' ? MAC_EDIT_ITEMS : OTHER_EDIT_ITEMS),
    ],
  }
}

/**
 * Both lists stand below the function that reads them. That works because it reads them when
 * called, after the module has loaded.
 */
const OTHER_EDIT_ITEMS: MenuItemConstructorOptions[] = [
  { role: 'delete' },
  { type: 'separator' },
  { role: 'selectAll' },
]
const MAC_EDIT_ITEMS: MenuItemConstructorOptions[] = [
  { role: 'pasteAndMatchStyle' },
  { role: 'delete' },
  { role: 'selectAll' },
  { type: 'separator' },
  {
    label: 'Substitutions',
    submenu: [
      { role: 'showSubstitutions' },
      { type: 'separator' },
      { role: 'toggleSmartQuotes' },
      { role: 'toggleSmartDashes' },
      { role: 'toggleTextReplacement' },
    ],
  },
  { label: 'Speech', submenu: [{ role: 'startSpeaking' }, { role: 'stopSpeaking' }] },
]

/** Only the main window's page has surfaces. Dialogs, web pages and developer tools undo what is typed in them. */
function editFocusedPage(command: EditCommand): void {
  const page = webContents.getFocusedWebContents()
  const window = IPC_CONTEXT.mainWindow
  // Any other focused page runs its own `undo()` or `redo()`, so a command's name has to be that
  // of a `webContents` method. Without a focused page nothing happens.
  if (page && page === window?.webContents) pushToWindow(window, IPC_CHANNELS.EDIT_COMMAND, command)
  else page?.[command]()
}

/** Built anew whenever the recently closed Tasks change, because a native menu's items can't be replaced. */
export function buildAppMenu(): void {
  const template = appMenuTemplate(process.platform, recentlyClosedTasks(), {
    edit: editFocusedPage,
    // The main window is looked up at the click, not when the menu is built, so a window set later
    // is reached too.
    restoreTask: id => pushToWindow(IPC_CONTEXT.mainWindow, IPC_CHANNELS.WORKSPACE_HISTORY_RESTORE, id),
    toggleSimpleFullScreen: () => {
      const window = IPC_CONTEXT.mainWindow
      // Asks for the opposite of the state at the moment of the click, so the menu keeps no state
      // of its own that could go stale.
      if (window) setSimpleFullScreen(window, !isSimpleFullScreen(window))
    },
  })
  Menu.setApplicationMenu(Menu.buildFromTemplate(template))
}
