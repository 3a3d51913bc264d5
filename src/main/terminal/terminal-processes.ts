import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { TerminalSession } from '../../shared/bridge-api.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import { captureLoginShellEnvironment, defaultUserShell } from '../base/login-shell.ts'
import { UserError } from '../base/user-error.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { JoinedOutput } from './joined-output.ts'
import { loadPseudoTerminals, type PseudoTerminal, TERMINAL_NAME } from './pseudo-terminal.ts'

export interface TerminalRequest {
  id: string
  columns?: number
  rows?: number
}

/** The page that shows a terminal. */
export interface TerminalPage {
  isGone(): boolean
  data(id: string, data: string): void
  exit(id: string, exit: { exitCode: number; signal?: number }): void
}

interface RunningTerminal {
  readonly process: PseudoTerminal
  readonly page: TerminalPage
  /** Characters that the page has been sent and hasn't drawn. Nothing is counted while no page shows the terminal. */
  undrawn: number | undefined
}

const DEFAULT_COLUMNS = 80
const DEFAULT_ROWS = 24
/** Enough to draw without a break, and few enough that Control+C takes effect at once. */
const MOST_UNDRAWN = 100_000
const ENVIRONMENT_LIMIT_MS = 1000
/** A program notices two sizes only when there is a moment between them. */
const REDRAW_MS = 50

/** They tell of the terminal that the application itself was started from. */
const FOREIGN_VARIABLES = ['COLUMNS', 'LINES', 'STY', 'TERMCAP', 'TMUX', 'TMUX_PANE', 'WINDOW', 'WINDOWID']

/** The shells of all terminals, by ids that the pages choose. */
export class TerminalProcesses {
  readonly #running = new Map<string, RunningTerminal>()
  /** Raised by every start and end of an id: a start that was overtaken meanwhile shows by it. */
  readonly #generations = new Map<string, number>()

  /** Answers nothing when a shell of that id runs already, or when the terminal was closed meanwhile. */
  async spawn(request: TerminalRequest, page: TerminalPage): Promise<TerminalSession | undefined> {
    const running = this.#running.get(request.id)
    if (!running) return this.#start(request, page)
    // The page was loaded anew, and its screen is empty. Programs draw theirs again for another size alone, and then the
    // page tells the right one.
    running.undrawn = 0
    running.process.resume()
    const { columns = DEFAULT_COLUMNS, rows = DEFAULT_ROWS } = request
    running.process.resize(columns, rows + 1)
    await delay(REDRAW_MS)
    return undefined
  }

  async restart(request: TerminalRequest, page: TerminalPage): Promise<TerminalSession | undefined> {
    this.#end(request.id)
    return this.#start(request, page)
  }

  write(id: string, data: string): void {
    this.#running.get(id)?.process.write(data)
  }

  resize(id: string, columns: number, rows: number): void {
    this.#running.get(id)?.process.resize(columns, rows)
  }

  /** The page has drawn so many characters more. */
  drawn(id: string, characters: number): void {
    const running = this.#running.get(id)
    if (running?.undrawn === undefined) return
    running.undrawn = Math.max(0, running.undrawn - characters)
    if (running.undrawn <= MOST_UNDRAWN) running.process.resume()
  }

  /** Another page begins in its place: what was on the way is lost, and a program doesn't wait for somebody to look. */
  pageLeft(page: TerminalPage): void {
    for (const running of this.#running.values()) {
      if (running.page !== page) continue
      running.undrawn = undefined
      running.process.resume()
    }
  }

  kill(id: string): void {
    this.#nextGeneration(id)
    this.#end(id)
  }

  killAll(page?: TerminalPage): void {
    for (const [id, running] of this.#running) if (!page || running.page === page) this.kill(id)
    if (!page) this.#generations.clear()
  }

  #nextGeneration(id: string): number {
    const generation = (this.#generations.get(id) ?? 0) + 1
    this.#generations.set(id, generation)
    return generation
  }

  #end(id: string): void {
    const running = this.#running.get(id)
    this.#running.delete(id)
    running?.process.kill()
  }

  async #start(
    { columns = DEFAULT_COLUMNS, id, rows = DEFAULT_ROWS }: TerminalRequest,
    page: TerminalPage,
  ): Promise<TerminalSession | undefined> {
    const generation = this.#nextGeneration(id)
    const shell = defaultUserShell()
    const shellName = path.basename(shell).replace(/\.exe$/i, '')
    await checkShell(shell)
    const [startProcess, variables, root] = await Promise.all([
      loadPseudoTerminals(),
      terminalVariables(shellName),
      readCurrentWorkspaceRoot(),
    ])
    const folder = root ?? process.cwd()
    await checkFolder(folder)
    if (page.isGone() || this.#generations.get(id) !== generation) return undefined

    const isCurrent = () => this.#running.get(id) === running
    const output = new JoinedOutput(data => isCurrent() && page.data(id, data))
    const program = startProcess({
      columns,
      folder,
      onData: data => {
        output.add(data)
        if (running.undrawn === undefined) return
        running.undrawn += data.length
        if (running.undrawn > MOST_UNDRAWN) program.pause()
      },
      onExit: exit => {
        if (!isCurrent()) return
        output.flush()
        this.#running.delete(id)
        page.exit(id, exit)
      },
      rows,
      shell,
      variables,
    })
    const running: RunningTerminal = { page, process: program, undrawn: 0 }
    this.#running.set(id, running)
    return { directoryName: path.basename(folder) || folder, shellName }
  }
}

/** The system's own words for it name a function and no file. One without a folder is looked for along the path. */
async function checkShell(shell: string): Promise<void> {
  if (!path.isAbsolute(shell)) return
  await access(shell, constants.X_OK).catch(cause => {
    throw new UserError(`The shell ${shell} can't be started.`, { cause })
  })
}

/** It may lie on a drive that is away. The shell would only name a function, and end. */
async function checkFolder(folder: string): Promise<void> {
  await access(folder, constants.X_OK).catch(cause => {
    throw new UserError('This workspace folder is no longer available.', { cause })
  })
}

/** A desktop starts applications without what the user's profile sets. A slow profile isn't waited for. */
async function terminalVariables(shellName: string): Promise<Record<string, string>> {
  const capture = captureLoginShellEnvironment()
  const inTime = await settlesWithin(capture, ENVIRONMENT_LIMIT_MS)
  const variables = { ...(inTime ? (await capture).variables : process.env) } as Record<string, string>
  for (const name of FOREIGN_VARIABLES) delete variables[name]
  return {
    ...variables,
    // Programs that have more than 256 colours to show ask for it.
    COLORTERM: 'truecolor',
    TERM: TERMINAL_NAME,
    // Its default leaves the last column empty.
    ...(shellName === 'zsh' && { ZLE_RPROMPT_INDENT: '0' }),
  }
}
