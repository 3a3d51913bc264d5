/**
 * Answers `import … from 'electron'` where Electron's binary can't be had. It holds what the application calls;
 * anything else fails by name.
 */
import './popups.ts'
import { app } from './app.ts'
import { autoUpdater } from './auto-updater.ts'
import { BrowserWindow } from './browser-window.ts'
import { ClipboardItem, clipboard } from './clipboard.ts'
import { dialog } from './dialog.ts'
import { ipcMain } from './ipc-main.ts'
import { Menu, MenuItem } from './menu.ts'
import { MessageChannelMain, MessagePortMain } from './message-port.ts'
import { nativeImage } from './native-image.ts'
import { safeStorage } from './safe-storage.ts'
import { screen } from './screen.ts'
import { nativeTheme, shell } from './services.ts'
import { net, protocol, session } from './session.ts'
import { View, WebContentsView } from './view.ts'
import { WebContents as webContents } from './web-contents.ts'

export {
  app,
  autoUpdater,
  BrowserWindow,
  ClipboardItem,
  clipboard,
  dialog,
  ipcMain,
  Menu,
  MenuItem,
  MessageChannelMain,
  MessagePortMain,
  nativeImage,
  nativeTheme,
  net,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
  View,
  WebContentsView,
  webContents,
}
