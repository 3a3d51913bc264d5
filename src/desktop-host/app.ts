/*
 * Runs the life of the application: it settles names, paths and switches, starts the browser after
 * the main script's first turn, and ends both together. Importing the module creates the one
 * `app`, which at once listens to the window events and the process signals and passes the former
 * on as its own events. Start-up and shutdown share one phase: a refused quit sets it back to
 * running, while `exit` sets it to ended for good. Paths may be changed at any time, but the
 * browser and the instance lock use what holds when they are first needed.
 */
import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { endBrowser, startBrowser } from './browser.ts'
import { BrowserWindow, windowEvents } from './browser-window.ts'
import { InstanceLock } from './instance-lock.ts'
import { PreventableEvent } from './preventable-event.ts'
import { refuseTheRest } from './unavailable.ts'
import { pageCreated } from './web-contents.ts'

const mainScript = path.resolve(process.argv[1] ?? '.')

/** The folder of the package that the main script belongs to. */
function findPackage(): { directory: string; name: string; version: string } {
  // Climbs from the script's folder to the nearest package.json with a name; one that only says
  // `"type": "module"` is passed over. The root is its own parent, which ends the loop with the
  // fallback.
  for (let directory = path.dirname(mainScript); ; directory = path.dirname(directory)) {
    const file = path.join(directory, 'package.json')
    if (existsSync(file)) {
      const { productName, name, version } = JSON.parse(readFileSync(file, 'utf8'))
      if (name) return { directory, name: productName ?? name, version: version ?? '0.0.0' }
    }
    if (directory === path.dirname(directory)) return { directory, name: 'Application', version: '0.0.0' }
  }
}

class CommandLine {
  #added: string[] = []
  readonly #given = process.argv.slice(2)
  #find(name: string): string | undefined {
    // Added switches come before given ones, so an added `--lang=de` wins over `--lang=fr` from
    // the command line. Among added ones the first wins, so replacing a value takes removeSwitch
    // before appendSwitch.
    return [...this.#added, ...this.#given].find(
      word => word === `--${name}` || word.startsWith(`--${name}=`),
    )
  }
  hasSwitch = (name: string): boolean => this.#find(name) !== undefined
  /**
   * Only the first "=" separates: `--a=b=c` gives `b=c`. A switch without a value reads like a
   * missing one; hasSwitch tells them apart.
   */
  getSwitchValue = (name: string): string => this.#find(name)?.split('=').slice(1).join('=') ?? ''
  appendSwitch(name: string, value?: string): void {
    this.#added.push(value === undefined ? `--${name}` : `--${name}=${value}`)
  }
  /**
   * Reaches added switches only; one from the command line is still found afterwards.
   */
  removeSwitch(name: string): void {
    this.#added = this.#added.filter(word => word !== `--${name}` && !word.startsWith(`--${name}=`))
  }
  /** Those that concern the browser alone. */
  browserFlags = (): string[] => [
    ...this.#added,
    ...this.#given.filter(word => /^--(remote-debugging-port|force-device-scale-factor|lang)=/.test(word)),
  ]
}

type Phase = 'running' | 'quitting' | 'ended'

class App extends EventEmitter {
  readonly commandLine = new CommandLine()
  readonly isPackaged = false
  name: string
  #hasScreenReader = false
  #package = findPackage()
  #paths = new Map<string, string>()
  #lock: InstanceLock | undefined
  #ready: Promise<void>
  #isReady = false
  #phase: Phase = 'running'

  constructor() {
    super()
    this.name = this.#package.name
    // Resolved at once, so that a relative folder keeps its meaning if the working directory
    // changes later.
    const userData = this.commandLine.getSwitchValue('user-data-dir')
    if (userData) this.#paths.set('userData', path.resolve(userData))
    // The main script runs first, to the end of its first turn: names, paths and schemes are settled there.
    this.#ready = new Promise(resolve => {
      setImmediate(async () => {
        // The script may have quit in its first turn. Then nothing is started, and whenReady stays
        // pending.
        if (this.#phase !== 'running') return
        mkdirSync(this.getPath('userData'), { recursive: true, mode: 0o700 })
        // How tests steer the platform, and how a person sees it: modules with the whole API to read and replace.
        const hooks = process.env.CORVANA_HOST_HOOK?.split(path.delimiter) ?? []
        // They are for this process, not for the programs that it starts.
        delete process.env.CORVANA_HOST_HOOK
        // One after another, so that a hook finds what those before it have changed, and all
        // before the browser starts. Empty entries are skipped.
        for (const hook of hooks) if (hook) await import(pathToFileURL(hook).href)
        if (this.#phase !== 'running') return
        startBrowser(this.getPath('sessionData'), this.commandLine.browserFlags())
        // Set before the events, so that a listener of `ready` finds isReady() true. Those who
        // wait for whenReady go on after the listeners have run.
        this.#isReady = true
        this.emit('will-finish-launching')
        this.emit('ready', {}, {})
        resolve()
      })
    })
    for (const name of ['browser-window-created', 'browser-window-focus', 'browser-window-blur']) {
      windowEvents.on(name, (...args) => this.emit(name, ...args))
    }
    pageCreated.current = page => this.emit('web-contents-created', new PreventableEvent(), page)
    windowEvents.on('all-closed', () => {
      // Windows that go during a quit or an exit aren't reported as the loss of the last one.
      if (this.#phase !== 'running') return
      // emit returns false when nobody listens: without a listener the application ends with its
      // last window, with one it decides for itself.
      if (!this.emit('window-all-closed')) this.quit()
    })
    process.on('exit', () => this.#lock?.release())
    // As on Electron, a second one ends the process, unless the application listens to them itself.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => this.quit())
  }

  whenReady = (): Promise<void> => this.#ready
  isReady = (): boolean => this.#isReady
  getName = (): string => this.name
  setName(name: string): void {
    this.name = name
  }
  getVersion = (): string => this.#package.version
  getAppPath = (): string => this.#package.directory
  getLocale = (): string => Intl.DateTimeFormat().resolvedOptions().locale
  getSystemLocale = (): string => this.getLocale()

  /**
   * What setPath stored wins. The defaults build on each other through this method, so a new
   * `appData` moves `userData`, and that takes session data, logs and crash dumps along unless
   * they have paths of their own. With the home /home/a and the name Demo, `logs` is
   * /home/a/.config/Demo/logs.
   */
  getPath(name: string): string {
    const own = this.#paths.get(name)
    if (own) return own
    const home = homedir()
    switch (name) {
      case 'home':
        return home
      case 'appData':
        return process.env.XDG_CONFIG_HOME || path.join(home, '.config')
      case 'userData':
        return path.join(this.getPath('appData'), this.name)
      case 'sessionData':
        return this.getPath('userData')
      case 'logs':
        return path.join(this.getPath('userData'), 'logs')
      case 'crashDumps':
        return path.join(this.getPath('userData'), 'Crashpad')
      case 'temp':
        return tmpdir()
      case 'exe':
        return process.execPath
      case 'module':
        return process.execPath
      case 'desktop':
      case 'documents':
      case 'downloads':
      case 'music':
      case 'pictures':
      case 'videos':
        return path.join(home, name[0]!.toUpperCase() + name.slice(1))
      default:
        throw new Error(`Failed to get '${name}' path`)
    }
  }
  setPath(name: string, directory: string): void {
    if (!path.isAbsolute(directory)) throw new Error('Path must be absolute')
    this.#paths.set(name, directory)
  }

  requestSingleInstanceLock(data?: unknown): boolean {
    // Bound to the user data folder of the first call; setName and setPath must come before it.
    this.#lock ??= new InstanceLock(this.getPath('userData'))
    return this.#lock.acquire(
      second =>
        this.emit('second-instance', new PreventableEvent(), second.argv, second.directory, second.data),
      { argv: process.argv, directory: process.cwd(), data },
    )
  }
  hasSingleInstanceLock = (): boolean => this.#lock?.held ?? false
  releaseSingleInstanceLock = (): void => this.#lock?.release()

  // Links of the system reach a running application by its command line alone.
  setAsDefaultProtocolClient = (): boolean => true
  removeAsDefaultProtocolClient = (): boolean => true
  isDefaultProtocolClient = (): boolean => false

  // The browser behind this host has no window that a screen reader could find. Whoever has one sets it.
  get accessibilitySupportEnabled(): boolean {
    return this.#hasScreenReader
  }
  set accessibilitySupportEnabled(isOn: boolean) {
    if (isOn === this.#hasScreenReader) return
    this.#hasScreenReader = isOn
    this.emit('accessibility-support-changed', {}, isOn)
  }

  quit(): void {
    // A call during a quit does nothing; after a refusal the next one asks everybody again.
    if (this.#phase === 'running') void this.#quit()
  }
  async #quit(): Promise<void> {
    this.#phase = 'quitting'
    const before = new PreventableEvent()
    this.emit('before-quit', before)
    if (before.defaultPrevented) {
      this.#phase = 'running'
      return
    }
    // Asked one by one, and the first refusal ends the quit, though windows that closed before it
    // stay closed. Children are skipped because they go with their parent. The list is a copy, so
    // a window may be gone when its turn comes.
    for (const window of BrowserWindow.getAllWindows()) {
      if (window.isDestroyed() || window.getParentWindow()) continue
      if (!(await window.tryClose())) {
        this.#phase = 'running'
        return
      }
    }
    const last = new PreventableEvent()
    this.emit('will-quit', last)
    if (last.defaultPrevented) {
      this.#phase = 'running'
      return
    }
    this.exit(0)
  }
  exit(code = 0): void {
    if (this.#phase === 'ended') return
    // Set first, since destroying windows runs listeners that may call quit or exit again.
    this.#phase = 'ended'
    for (const window of BrowserWindow.getAllWindows()) window.destroy()
    this.emit('quit', {}, code)
    // The process ends even if ending the browser fails.
    void endBrowser().finally(() => {
      this.#lock?.release()
      process.exit(code)
    })
  }
  relaunch(): void {
    throw new Error('app.relaunch is not available on this host')
  }

  getAppMetrics() {
    const { rss } = process.memoryUsage()
    const kilobytes = Math.round(rss / 1024)
    return [
      {
        pid: process.pid,
        type: 'Browser',
        creationTime: Date.now() - process.uptime() * 1000,
        cpu: { percentCPUUsage: 0, idleWakeupsPerSecond: 0 },
        memory: { workingSetSize: kilobytes, peakWorkingSetSize: kilobytes },
      },
    ]
  }

  disableHardwareAcceleration = (): void => this.commandLine.appendSwitch('disable-gpu')
  focus(): void {
    // The list is sorted by id, so this is the newest window, not the uppermost.
    BrowserWindow.getAllWindows().at(-1)?.focus()
  }
  setAppUserModelId(): void {}
  setAboutPanelOptions(): void {}
  get userAgentFallback(): string {
    return ''
  }
}
refuseTheRest(App)

export const app = new App()
