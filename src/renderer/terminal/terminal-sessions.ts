import { FitAddon } from '@xterm/addon-fit'
import { Unicode11Addon } from '@xterm/addon-unicode11'
import { type IDisposable, Terminal } from '@xterm/xterm'
import type { TerminalSession as StartedTerminal } from '../../shared/bridge-api.ts'
import { disposeAll } from '../../shared/disposers.ts'
import { errorMessage } from '../../shared/error-message.ts'
import { trackToolAction } from '../base/analytics.ts'
import { followPageTheme } from '../base/page-preferences.ts'
import { setTerminalRunning } from '../tasks/running-terminals.ts'
import { colorTerminal } from './terminal-colors.ts'
import { handleTerminalKey } from './terminal-keys.ts'
import { limitTerminalCommands } from './terminal-limits.ts'
import {
  createTerminalResizeScheduler,
  finishTerminalWrite,
  proposeTerminalSize,
  resizeTerminalWhenIdle,
  type SizedSession,
  syncPtySize,
  type TerminalSize,
} from './terminal-size.ts'
import { scrollFullScreenPrograms } from './terminal-wheel.ts'

/** An emulator and the shell behind it. They live on while no element shows them. */
interface TerminalSession extends SizedSession {
  readonly terminal: Terminal
  readonly fitAddon: FitAddon
  readonly dataDisposable: IDisposable
  removeDataListener: () => void
  removeExitListener: () => void
  stopFollowingScreenReader: () => void
  stopFollowingTheme: () => void
  /** What is typed while the shell starts. Nothing can be typed once it has ended. */
  typedAhead: string | undefined
  /** Characters that are drawn, and of which the main process doesn't know yet. */
  untold: number
  disposed: boolean
}

export type TerminalStatus = 'exited' | 'running'

export interface TerminalSessionEvents {
  started(sessionId: string, answer: StartedTerminal | undefined): void
  ended(sessionId: string): void
  /** The user wants to leave the terminal by keyboard. */
  left(sessionId: string): void
}

const DEFAULT_TERMINAL_COLUMNS = 80
const DEFAULT_TERMINAL_ROWS = 24
const TERMINAL_OVERVIEW_RULER_WIDTH = 1
const SCROLLBACK_LINES = 10_000
/** The main process needn't hear of every line. */
const TOLD_TOGETHER = 16_000

function createEmulator(container: HTMLElement): { terminal: Terminal; fitAddon: FitAddon } {
  const terminal = new Terminal({
    // For the widths of characters, which the kit's first version takes from before there were emoji.
    allowProposedApi: true,
    cursorBlink: true,
    fontFamily: 'ui-monospace, SFMono-Regular, monospace',
    fontSize: 13,
    // Without one the kit asks at each click on what a program marks as a link, and the window stands still until then.
    linkHandler: { activate: () => undefined },
    // Programs choose colours for a dark screen or a light one and can't know which this is.
    minimumContrastRatio: 4.5,
    overviewRuler: { width: TERMINAL_OVERVIEW_RULER_WIDTH },
    scrollback: SCROLLBACK_LINES,
  })
  const fitAddon = new FitAddon()
  terminal.loadAddon(fitAddon)
  terminal.loadAddon(new Unicode11Addon())
  terminal.unicode.activeVersion = '11'
  limitTerminalCommands(terminal)
  scrollFullScreenPrograms(terminal)
  terminal.open(container)
  colorTerminal(terminal, container.parentElement)
  return { fitAddon, terminal }
}

/** The terminals of one Task. */
export class TerminalSessions {
  readonly #sessions = new Map<string, TerminalSession>()
  readonly #events: TerminalSessionEvents

  constructor(events: TerminalSessionEvents) {
    this.#events = events
  }

  /** Shows the session in the element, and begins it when it is new. Ends with the answered function. */
  attachTerminalSession(id: string, container: HTMLElement): () => void {
    // A page outside the application's window has no shells.
    if (!window.terminal) return () => undefined
    const known = this.#sessions.get(id)
    const session = known ?? this.#create(id, container)
    session.container = container
    if (known) {
      session.terminal.options.overviewRuler = { width: TERMINAL_OVERVIEW_RULER_WIDTH }
      const { element } = session.terminal
      if (element && element.parentElement !== container) container.append(element)
    }

    const apply = (size: TerminalSize) => resizeTerminalWhenIdle(session, size, resizePty(id))
    const scheduler = createTerminalResizeScheduler(session, container, apply)
    const observer = new ResizeObserver(() => scheduler.schedule())
    observer.observe(container)
    const size = proposeTerminalSize(session, container)
    if (size) apply(size)
    if (!known) void this.#begin(id, session, 'spawn')
    return () => {
      observer.disconnect()
      scheduler.dispose()
      if (session.container === container) session.container = null
    }
  }

  /** A new shell on an empty screen. */
  restartTerminalSession(id: string): void {
    const session = this.#sessions.get(id)
    const size = session?.container && proposeTerminalSize(session, session.container)
    if (!session || !size) return
    resizeTerminalWhenIdle(session, size, resizePty(id))
    // After what the old shell has printed last, and with everything that its programs had switched on.
    session.terminal.write('\x1bc')
    session.terminal.focus()
    void this.#begin(id, session, 'restart')
  }

  focus(id: string): void {
    this.#sessions.get(id)?.terminal.focus()
  }

  disposeTerminalSession(id: string): void {
    const session = this.#sessions.get(id)
    this.#sessions.delete(id)
    setTerminalRunning(id, false)
    window.terminal?.kill(id)
    if (!session) return
    session.disposed = true
    session.pendingResize = undefined
    disposeAll([
      () => session.dataDisposable.dispose(),
      session.removeDataListener,
      session.removeExitListener,
      session.stopFollowingScreenReader,
      session.stopFollowingTheme,
      () => session.terminal.dispose(),
    ])
  }

  #create(id: string, container: HTMLElement): TerminalSession {
    const { fitAddon, terminal } = createEmulator(container)
    const session: TerminalSession = {
      container,
      dataDisposable: terminal.onData(input => {
        if (input.includes('\r')) trackToolAction('terminal', 'execute')
        if (session.ptyReady) window.terminal.write(id, input)
        else if (session.typedAhead !== undefined) session.typedAhead += input
      }),
      disposed: false,
      fitAddon,
      pendingWriteCount: 0,
      ptyReady: false,
      removeDataListener: window.terminal.onData(id, data => writeTerminalOutput(id, session, data)),
      removeExitListener: window.terminal.onExit(id, ({ exitCode }) => {
        writeTerminalOutput(id, session, `\r\nProcess exited with code ${exitCode}.`, true)
        this.#ended(id, session)
      }),
      stopFollowingScreenReader: window.terminal.onScreenReader(isOn => {
        // The kit then tells what is printed. It costs time at each line, so that it isn't done for nobody.
        terminal.options.screenReaderMode = isOn
      }),
      stopFollowingTheme: followPageTheme(() => {
        colorTerminal(terminal, session.container?.parentElement ?? null)
      }),
      terminal,
      typedAhead: undefined,
      untold: 0,
    }
    terminal.attachCustomKeyEventHandler(event =>
      handleTerminalKey(event, terminal, {
        hasEnded: !session.ptyReady && session.typedAhead === undefined,
        leave: () => this.#events.left(id),
      }),
    )
    const { textarea } = terminal
    textarea?.addEventListener('focus', () => window.terminal.takesKeyboard(true))
    textarea?.addEventListener('blur', () => window.terminal.takesKeyboard(false))
    this.#sessions.set(id, session)
    return session
  }

  async #begin(id: string, session: TerminalSession, operation: 'restart' | 'spawn'): Promise<void> {
    const size = session.dimensions ?? { columns: DEFAULT_TERMINAL_COLUMNS, rows: DEFAULT_TERMINAL_ROWS }
    session.ptyDimensions = size
    session.ptyReady = false
    session.typedAhead = ''
    const isSame = () => this.#sessions.get(id) === session
    try {
      const answer = await window.terminal[operation](id, size.columns, size.rows)
      if (!isSame()) return
      session.ptyReady = true
      // A shell that ran already has the size that an earlier page gave it.
      if (!answer) session.ptyDimensions = undefined
      syncPtySize(session, resizePty(id))
      if (session.typedAhead) window.terminal.write(id, session.typedAhead)
      session.typedAhead = undefined
      setTerminalRunning(id, true)
      this.#events.started(id, answer)
    } catch (error) {
      if (!isSame()) return
      const verb = operation === 'spawn' ? 'start' : 'restart'
      writeTerminalOutput(
        id,
        session,
        `Failed to ${verb} terminal: ${errorMessage(error, String(error))}`,
        true,
      )
      this.#ended(id, session)
    }
  }

  #ended(id: string, session: TerminalSession): void {
    session.ptyReady = false
    session.typedAhead = undefined
    setTerminalRunning(id, false)
    this.#events.ended(id)
  }
}

const resizePty = (id: string) => (size: TerminalSize) => window.terminal.resize(id, size.columns, size.rows)

function writeTerminalOutput(id: string, session: TerminalSession, text: string, asLine = false): void {
  session.pendingWriteCount++
  const drawn = () => {
    if (session.disposed) return
    finishTerminalWrite(session)
    session.untold += text.length
    if (session.pendingWriteCount > 0 && session.untold < TOLD_TOGETHER) return
    window.terminal.drawn(id, session.untold)
    session.untold = 0
  }
  if (asLine) session.terminal.writeln(text, drawn)
  else session.terminal.write(text, drawn)
}
