import { DevToolsPipe, type DevToolsSession } from '../devtools-pipe.ts'

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** A window of an installed Chromium without tabs and address bar. */
export class OwnWindow {
  readonly #pipe: DevToolsPipe
  readonly #page: Promise<{ session: DevToolsSession; targetId: string }>

  constructor(
    options: { program: string; profile: string; width: number; height: number },
    /** The user wants to close it. It stays: whether it goes is for the application to say. */
    onClose: () => void,
  ) {
    const { program, profile, width, height } = options
    this.#pipe = new DevToolsPipe(program, profile, [
      // Its real address holds a secret, which no list of processes may show.
      '--app=data:text/html,<title>Corvana</title>',
      `--window-size=${width},${height}`,
      '--no-default-browser-check',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-features=Translate,LocalNetworkAccessChecks',
      '--password-store=basic',
      // Keeps its own warnings about the other words here out of the window.
      '--test-type',
    ])
    this.#page = this.#attach(onClose)
    this.#page.catch(() => {})
  }

  get ended(): Promise<void> {
    return this.#pipe.exited
  }

  async #attach(onClose: () => void) {
    const { root } = this.#pipe
    root.tell('Target.setDiscoverTargets', { discover: true })
    const targetId = await new Promise<string>((resolve, reject) => {
      root.on('Target.targetCreated', ({ targetInfo }) => {
        if (targetInfo.type === 'page') resolve(targetInfo.targetId)
      })
      void this.ended.then(() => reject(new Error('The browser ended.')))
    })
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
    const session = this.#pipe.session(sessionId)
    session.on('Page.javascriptDialogOpening', () => {
      session.tell('Page.handleJavaScriptDialog', { accept: false })
      onClose()
    })
    await session.send('Page.enable')
    return { session, targetId }
  }

  async show(address: string): Promise<void> {
    const { session } = await this.#page
    await this.#pipe.root.send('Browser.grantPermissions', {
      origin: new URL(address).origin,
      permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'],
    })
    await session.send('Page.navigate', { url: address })
    // Chromium asks before it closes a page only if the page wants it and somebody has used it.
    session.on('Page.loadEventFired', () =>
      session.tell('Runtime.evaluate', {
        expression: 'onbeforeunload = event => event.preventDefault()',
        userGesture: true,
      }),
    )
  }

  async setState(windowState: WindowState): Promise<void> {
    const { session, targetId } = await this.#page
    const { windowId } = await session.send('Browser.getWindowForTarget', { targetId })
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }
}
