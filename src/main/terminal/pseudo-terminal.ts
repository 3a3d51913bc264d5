import { closeSync, constants, openSync } from 'node:fs'
import { setTimeout as delay, setImmediate as untilEventsWereRead } from 'node:timers/promises'
import type { ReadStream } from 'node:tty'
import type { IPty } from '@lydell/node-pty'
import { TerminalInput } from './terminal-input.ts'

export interface PseudoTerminalOptions {
  shell: string
  folder: string
  variables: Record<string, string>
  columns: number
  rows: number
  onData(data: string): void
  onExit(exit: { exitCode: number; signal?: number }): void
}

/** A program that runs as in a terminal. */
export interface PseudoTerminal {
  write(data: string): void
  resize(columns: number, rows: number): void
  /** The program stands still once what it prints isn't read any more. */
  pause(): void
  resume(): void
  /** Ends it as a closing terminal does. Nothing is heard of it afterwards. */
  kill(): void
}

/** What the kit's types leave out, on Linux and macOS. Its version is pinned. */
interface UnixTerminal extends IPty {
  readonly fd: number
  readonly ptsName: string
  readonly _socket: ReadStream
}

export const TERMINAL_NAME = 'xterm-256color'

/** Loads the native kit on first use: where it has no build for the computer, only terminals are missing. */
export async function loadPseudoTerminals(): Promise<(options: PseudoTerminalOptions) => PseudoTerminal> {
  const kit = await import('@lydell/node-pty')
  return ({ columns, folder, onData, onExit, rows, shell, variables }) => {
    const options = { cols: columns, cwd: folder, env: variables, name: TERMINAL_NAME, rows }
    const terminal = kit.spawn(shell, [], options)
    let killed = false
    terminal.onData(data => {
      if (!killed) onData(data)
    })
    terminal.onExit(exit => {
      if (!killed) onExit(exit)
    })
    const control =
      process.platform === 'win32' ? windowsControl(terminal) : unixControl(terminal as UnixTerminal)
    return {
      ...control,
      kill: () => {
        killed = true
        control.kill()
      },
    }
  }
}

function windowsControl(terminal: IPty): PseudoTerminal {
  return {
    kill: () => terminal.kill(),
    pause: () => terminal.pause(),
    resize: (columns, rows) => terminal.resize(columns, rows),
    resume: () => terminal.resume(),
    write: data => terminal.write(data),
  }
}

const QUIET_MS = 30
const LAST_OUTPUT_LIMIT_MS = 1000

function unixControl(terminal: UnixTerminal): PseudoTerminal {
  const { _socket: socket, fd, ptsName } = terminal
  const input = new TerminalInput(fd)
  // While somebody holds the program's end open, the system keeps what was printed last until it is read.
  const programsEnd = openSync(ptsName, constants.O_RDWR | constants.O_NOCTTY)
  const destroy = socket.destroy.bind(socket)
  let state: 'running' | 'ending' | 'closed' = 'running'

  const readRest = async () => {
    let heard = true
    const listen = () => {
      heard = true
    }
    socket.on('data', listen).resume()
    const limit = Date.now() + LAST_OUTPUT_LIMIT_MS
    while (heard && Date.now() < limit) {
      heard = false
      await delay(QUIET_MS)
      // A busy process comes to its timers before it has read what waits.
      await untilEventsWereRead()
    }
  }
  const close = async (reads: boolean) => {
    if (state !== 'running') return
    state = 'ending'
    await Promise.all([input.close(), reads && readRest()])
    state = 'closed'
    closeSync(programsEnd)
    destroy()
  }
  // The kit ends the connection a moment after the program's end, however much is still unread.
  socket.destroy = () => {
    void close(true)
    return socket
  }

  return {
    kill: () => {
      terminal.kill()
      void close(false)
    },
    pause: () => {
      if (state === 'running') socket.pause()
    },
    resize: (columns, rows) => {
      if (state === 'running') terminal.resize(columns, rows)
    },
    resume: () => {
      if (state === 'running') socket.resume()
    },
    write: data => input.write(data),
  }
}
