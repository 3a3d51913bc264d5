import { Menu, type MenuItemConstructorOptions } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import type { RecentlyClosedTask } from '../../shared/window-records.ts'
import { isSimpleFullScreen, setSimpleFullScreen } from './full-screen.ts'
import { IPC_CONTEXT } from './ipc-context.ts'
import { recentlyClosedTasks } from './recently-closed.ts'
import { pushToWindow } from './window-messages.ts'

interface MenuActions {
  restoreTask(id: string): void
  toggleSimpleFullScreen(): void
}

export function appMenuTemplate(
  platform: NodeJS.Platform,
  closedTasks: readonly RecentlyClosedTask[],
  actions: MenuActions,
): MenuItemConstructorOptions[] {
  const isMac = platform === 'darwin'
  const newest = closedTasks[0]
  const closedItems: MenuItemConstructorOptions[] = closedTasks.map(({ id, title }) => ({
    // A single "&" would underline the next letter instead of showing.
    label: isMac ? title : title.replaceAll('&', '&&'),
    click: () => actions.restoreTask(id),
  }))
  return [
    ...(isMac ? [{ role: 'appMenu' as const }] : []),
    { role: 'editMenu' },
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

/** Built anew whenever the recently closed Tasks change, because a native menu's items can't be replaced. */
export function buildAppMenu(): void {
  const template = appMenuTemplate(process.platform, recentlyClosedTasks(), {
    restoreTask: id => pushToWindow(IPC_CONTEXT.mainWindow, IPC_CHANNELS.WORKSPACE_HISTORY_RESTORE, id),
    toggleSimpleFullScreen: () => {
      const window = IPC_CONTEXT.mainWindow
      if (window) setSimpleFullScreen(window, !isSimpleFullScreen(window))
    },
  })
  Menu.setApplicationMenu(Menu.buildFromTemplate(template))
}
