import { app, dialog, nativeImage, nativeTheme, safeStorage } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { acceptSignOutCallbackUrl } from '../account/browser-sign-out.ts'
import { acceptSignInCallbackUrl } from '../account/login-challenge.ts'
import { productAnalytics } from '../analytics/usage-data.ts'
import { setAppPaths } from '../base/app-paths.ts'
import { finishBeforeExit } from '../base/unfinished-work.ts'
import { installBrowserViews, serveBrowserViews } from '../browser/index.ts'
import { workspaceRootWatcher } from '../files/workspace-root-watcher.ts'
import { installOfficeEditors } from '../office/office.ts'
import { migrateOnboardingState } from '../project/onboarding-record.ts'
import { hasOpenRpcPorts, rpcPortsClosed, startRpcServerListener } from '../rpc/rpc-server.ts'
import { registerTerminalMessages } from '../terminal/terminal-messages.ts'
import { buildAppMenu } from '../windows/app-menu.ts'
import { appFiles, locateAppFiles } from '../windows/app-page.ts'
import { appState } from '../windows/app-state.ts'
import { installAssetStaging } from '../windows/asset-staging.ts'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'
import { tellWhenKeyboardGoes } from '../windows/keyboard-gone.ts'
import { createMainWindow, showOrCreateMainWindow } from '../windows/main-window.ts'
import { attachToMainWindow } from '../windows/main-window-parts.ts'
import { installOverlayWindows, registerOverlayMessages } from '../windows/overlays/index.ts'
import { guardPagePermissions } from '../windows/page-permissions.ts'
import { installQuitSequence, onQuitAccepted } from '../windows/quit.ts'
import { followTyping, typingPause } from '../windows/typing-pause.ts'
import { loadVibrancySetting } from '../windows/vibrancy-setting.ts'
import { registerMainWindowMessages } from '../windows/window-message-handlers.ts'
import { pushToWindow } from '../windows/window-messages.ts'
import { applyApplicationName } from './application-name.ts'
import { DEEP_LINK_SCHEME, DeepLinks, deepLinkIn } from './deep-links.ts'
import { followDevelopmentLogins } from './development-logins.ts'
import { createFatalErrorReporter, ignoreBrokenPipes, installFatalErrorObserver } from './fatal-errors.ts'
import { installProjectSchemes } from './project-schemes.ts'
import { type ReadyStep, runReadySequence } from './ready-sequence.ts'
import { declareSchemes } from './schemes.ts'
import { startUpdater } from './updates.ts'
import { installUsageData } from './usage-data.ts'

/** What happens once the platform is ready, in this order. */
const readySteps: readonly ReadyStep[] = [
  { name: 'serve RPC ports', run: startRpcServerListener },
  { name: 'refuse what pages have no use for', run: guardPagePermissions },
  { name: 'prepare the agents', run: prepareAgents },
  { name: 'stage project assets', run: installAssetStaging },
  { name: 'load the vibrancy setting', run: loadVibrancySetting },
  {
    name: 'spare an older install the welcome',
    // The step returns a promise, so the sequence waits for the migration before it goes on
    // towards the main window. The void only drops the result, which a step may not return.
    run: async () => void (await migrateOnboardingState()),
    onFailure: "Failed to migrate the existing install's onboarding state.",
  },
  {
    name: 'count what is used',
    run: installUsageData,
    onFailure: 'Usage data could not be prepared:',
  },
  {
    name: 'open the main window',
    // The flag falls only after the window has been created. This step has no onFailure, so if
    // creation throws, the remaining steps are dropped and the flag falls at the end of start()
    // instead.
    run: () => {
      createMainWindow()
      appState.isStarting = false
    },
  },
  { name: 'set the dock icon', run: setDockIcon, onFailure: 'Unable to set the dock icon:' },
  { name: 'build the menu', run: buildAppMenu },
  {
    name: 'answer window messages',
    run: () => {
      registerMainWindowMessages()
      registerOverlayMessages()
      registerTerminalMessages()
    },
  },
  { name: 'serve web pages', run: serveBrowserViews },
  { name: "serve the project's files", run: installProjectSchemes },
  { name: "tell the page of changes in the project's folder", run: pushFileChanges },
  { name: 'look for updates', run: startUpdater, onFailure: 'Updater initialization failed' },
]

/** Each takes a link that it waits for and answers whether it did. */
const deepLinkAcceptors = [acceptSignInCallbackUrl, acceptSignOutCallbackUrl]

// Comes before the error observer, which prints to the console: a broken pipe there would
// otherwise raise a new error for each one reported.
ignoreBrokenPipes()
installFatalErrorObserver(
  createFatalErrorReporter({
    // Runs at once for each error, repeats included, while present below gets only the first few
    // different ones.
    observe: ({ kind, message, error }) => {
      console.error(`Main process ${kind}: ${message}`, error)
      productAnalytics.trackMainProcessError(kind, error)
    },
    present: async ({ message }) => {
      // The box takes the keyboard, so without this wait a key meant for the page could dismiss it
      // unread.
      await typingPause()
      dialog.showErrorBox(
        'Corvana hit an unexpected problem',
        `A background error was caught. Corvana is still running; restart it if the window stops behaving.\n\n${message}`,
      )
    },
  }),
)
// Must precede the first use of appFiles(), which is on the next line of code.
locateAppFiles(import.meta.url)
// The platform shows archives of its own kind as folders. The user's are files, to be copied, moved and deleted as such.
if (!appFiles().root.includes('.asar')) process.noAsar = true
// Has to come before setAppPaths, which takes over the user-data path as it is at that moment, and
// before the request for the instance lock, which Electron ties to the user-data folder. Instances
// with different folders can therefore run side by side.
applyApplicationName()
setAppPaths({
  userData: app.getPath('userData'),
  home: app.getPath('home'),
  documents: app.getPath('documents'),
  temp: app.getPath('temp'),
})
// Electron accepts this only before it is ready, as it does the declaration of schemes below.
if (process.env.CORVANA_DISABLE_HARDWARE_ACCELERATION === '1') app.disableHardwareAcceleration()
nativeTheme.themeSource = 'light'
declareSchemes()
claimDeepLinks()

// When the lock is refused, Electron hands this process's command line to the instance that holds
// it, where it arrives as 'second-instance' with any link it carries.
appState.hasInstanceLock = app.requestSingleInstanceLock()
if (appState.hasInstanceLock) start()
else app.quit()

function start(): void {
  followDeepLinks()
  followTyping()
  tellWhenKeyboardGoes()
  installOverlayWindows()
  installBrowserViews()
  installOfficeEditors()
  // Passed as functions, since the answer is needed at the time of quitting and ports open and
  // close until then.
  installQuitSequence({ hasOpenPorts: hasOpenRpcPorts, portsClosed: rpcPortsClosed })

  // macOS sends this when the dock icon is clicked, among other occasions; a visible window is
  // left as it is.
  app.on('activate', (_event, hasVisibleWindows) => {
    if (!hasVisibleWindows) showOrCreateMainWindow()
  })
  app.on('window-all-closed', () => {
    // On macOS an application outlives its windows; an end-to-end test waits for it to end.
    if (process.platform !== 'darwin' || process.env.CI === 'e2e') app.quit()
  })

  // The quitting flag is passed as a function because it is read anew before each step, so a quit
  // during start-up stops the steps that haven't begun.
  app
    .whenReady()
    .then(() => runReadySequence(readySteps, () => appState.isQuitting))
    .finally(() => {
      // Covers a start-up that ended early, before the step that opens the window could lower the
      // flag.
      appState.isStarting = false
    })
}

/** Another start of the application, or the system, may bring a link; either way the user wants to see the window. */
function followDeepLinks(): void {
  // True from the page's load until it navigates or goes. While it is false the announcer answers
  // false, and DeepLinks keeps the announcement for the next load.
  let mainPageListens = false
  const deepLinks = new DeepLinks(deepLinkAcceptors, () => {
    if (mainPageListens) pushToWindow(IPC_CONTEXT.mainWindow, IPC_CHANNELS.AUTH_CALLBACK)
    return mainPageListens
  })
  attachToMainWindow({
    created: ({ webContents: page }) => {
      // A reload or a new address replaces the document together with its listeners, so a message
      // sent before the next load would be lost. Navigation within the page doesn't raise this
      // event.
      page.on('did-navigate', () => {
        mainPageListens = false
      })
    },
    pageLoaded: () => {
      // Must be set first: pageLoaded clears its pending mark and then calls the announcer above,
      // which would still answer false, and the announcement would be lost.
      mainPageListens = true
      deepLinks.pageLoaded()
    },
    pageGone: () => {
      mainPageListens = false
    },
  })
  // The window is shown even without a link, as when the application is simply started again.
  // During a quit the link is ignored too, so that no window comes back.
  const follow = (link: string | undefined) => {
    if (appState.isQuitting) return
    if (link) deepLinks.open(link)
    showOrCreateMainWindow()
  }
  app.on('second-instance', (_event, commandLine) => follow(deepLinkIn(commandLine)))
  app.on('open-url', (event, url) => {
    // Tells Electron that the link is handled here.
    event.preventDefault()
    follow(url)
  })
  if (!app.isPackaged && process.platform !== 'win32') followDevelopmentLogins(follow)
}

/** While developing, the bare platform would be started for our links; only on Windows it can be told what to run. */
function claimDeepLinks(): void {
  if (app.isPackaged) app.setAsDefaultProtocolClient(DEEP_LINK_SCHEME)
  else if (process.platform === 'darwin') app.removeAsDefaultProtocolClient(DEEP_LINK_SCHEME)
  else if (process.platform === 'win32')
    app.setAsDefaultProtocolClient(DEEP_LINK_SCHEME, process.execPath, [app.getAppPath()])
}

function pushFileChanges(): void {
  workspaceRootWatcher.subscribe(event =>
    pushToWindow(IPC_CONTEXT.mainWindow, IPC_CHANNELS.WORKSPACE_SYNC, event),
  )
  // Before the quit sequence looks for unfinished work: the end of the process under a watch is a crash on macOS.
  app.prependListener('will-quit', () => void finishBeforeExit(workspaceRootWatcher.dispose()))
}

/** While developing, macOS takes the bare platform for the application. */
function setDockIcon(): void {
  if (app.isPackaged || process.platform !== 'darwin') return
  const icon = nativeImage.createFromPath(appFiles().icon)
  // For a file that is missing or unreadable createFromPath gives an empty image instead of
  // throwing; the dock then keeps its present icon.
  if (!icon.isEmpty()) app.dock?.setIcon(icon)
}

/** Loaded beside the window, which needn't wait for it. */
function prepareAgents(): void {
  // The promise isn't returned, so the sequence counts this step as done once the import has
  // begun. A failed import is therefore logged here, as the sequence would never see it.
  import('../agent/start-up.ts').then(
    ({ cancelRuntimeLogins, startAgentRuntime, stopAgents }) => {
      startAgentRuntime({ path: appFiles().root, isPackaged: app.isPackaged }, safeStorage)
      onQuitAccepted(cancelRuntimeLogins)
      // Before the quit sequence looks for unfinished work, which the ending agents then are.
      app.prependListener('will-quit', stopAgents)
    },
    error => console.error('Agents could not be prepared:', error),
  )
}
