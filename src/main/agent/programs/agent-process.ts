import { type ChildProcessWithoutNullStreams, spawn, spawnSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { userDataPath } from '../../base/app-paths.ts'
import { appendLogRecord } from '../../base/rotating-log.ts'
import { finishBeforeExit } from '../../base/unfinished-work.ts'
import { endWithApplication, hasEnded } from './survivors.ts'

/** An agent that was told that nobody listens any more may finish its files before it is asked to end. */
const CLOSE_GRACE_MS = 500
const KILL_AFTER_MS = 5000

export interface AgentProcessOptions {
  /** Names the process in the runtime log. */
  role: 'codex-server' | 'claude-agent' | 'sign-in' | 'probe'
  executable: string
  args: readonly string[]
  environment: Record<string, string>
  cwd?: string
  generation?: number
}

const running = new Set<AgentProcess>()

/**
 * A program that works for an agent, with everything that it starts: it leads a process group, because an installed
 * agent is often a script around the real program. None of them outlives the application.
 */
export class AgentProcess {
  /** Names this process to the user and in the runtime log. */
  readonly diagnosticId = randomUUID()
  readonly child: ChildProcessWithoutNullStreams
  readonly exited: Promise<void>
  readonly #role: AgentProcessOptions['role']
  #stopping: Promise<void> | undefined

  constructor({ role, executable, args, environment, cwd, generation }: AgentProcessOptions) {
    this.#role = role
    const command = commandFor(executable, args, environment)
    // The command processor would go on in the system's own folder, where an agent with full access must not land.
    if (command.verbatim && cwd?.startsWith('\\\\'))
      throw new Error(
        `${path.basename(executable)} can't work in a network folder. Install the agent's own program.`,
      )
    this.child = spawn(command.file, command.args, {
      cwd,
      // Without it Windows looks for programs in the project's folder first, which may come from a stranger.
      env:
        process.platform === 'win32'
          ? { ...environment, NoDefaultCurrentDirectoryInExePath: '1' }
          : environment,
      detached: process.platform !== 'win32',
      stdio: ['pipe', 'pipe', 'pipe'],
      windowsHide: true,
      windowsVerbatimArguments: command.verbatim,
    })
    installExitHook()
    running.add(this)
    const { pid } = this.child
    if (pid !== undefined) endWithApplication(pid)
    this.exited = new Promise(resolve => {
      const gone = () => {
        running.delete(this)
        resolve()
      }
      this.child.once('exit', (exitCode, signal) => {
        // What the program leaves behind belongs to nobody any more.
        this.signal('SIGKILL')
        if (pid !== undefined) hasEnded(pid)
        this.log('exit', { exitCode, signal })
        gone()
      })
      this.child.once('error', () => {
        if (this.child.pid === undefined) gone()
      })
    })
    this.log('start', { executable, path: environment.PATH, generation })
  }

  /** Rejects when the program can't be started. To be asked for right after the construction. */
  spawned(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.child.once('spawn', resolve)
      this.child.once('error', reject)
    })
  }

  get isRunning(): boolean {
    return this.child.pid !== undefined && this.child.exitCode === null && this.child.signalCode === null
  }

  /** Ends the process: closes its input, asks it to terminate, and kills it when it does neither. */
  stop(reason: 'shutdown' | 'failure' | 'timeout'): Promise<void> {
    this.#stopping ??= finishBeforeExit(this.#stop(reason))
    return this.#stopping
  }

  async #stop(reason: string): Promise<void> {
    if (!this.isRunning) return
    this.log('stop', { reason })
    this.child.stdin.end()
    const terminate = setTimeout(() => this.signal('SIGTERM'), CLOSE_GRACE_MS)
    const kill = setTimeout(() => this.signal('SIGKILL'), CLOSE_GRACE_MS + KILL_AFTER_MS)
    await this.exited
    clearTimeout(terminate)
    clearTimeout(kill)
  }

  signal(signal: NodeJS.Signals): void {
    const { pid } = this.child
    if (pid === undefined) return
    try {
      if (process.platform !== 'win32') process.kill(-pid, signal)
      else if (this.isRunning) endTreeOnWindows(pid)
    } catch {
      // Nobody is left in the group.
    }
  }

  log(event: string, details: object): void {
    logRuntimeEvent(event, {
      role: this.#role,
      processId: this.diagnosticId,
      pid: this.child.pid,
      ...details,
    })
  }
}

/** There are no process groups, and the end of the batch file around an agent is not the agent's. */
function endTreeOnWindows(pid: number): void {
  const taskkill = path.join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'taskkill.exe')
  const words = ['/pid', `${pid}`, '/t', '/f']
  const options = { stdio: 'ignore', windowsHide: true } as const
  // What this process has just started ends with it.
  if (isExiting) spawnSync(taskkill, words, options)
  else
    spawn(taskkill, words, options).on('error', error =>
      console.warn('A program of an agent could not be ended:', error),
    )
}

/** Where support finds what happened to the agents' processes. It holds no word of a conversation. */
export function logRuntimeEvent(event: string, details: object): void {
  const record = { timestamp: new Date().toISOString(), event, ...details }
  void finishBeforeExit(appendLogRecord(userDataPath('logs', 'agent-runtime.ndjson'), record))
}

/** On quit: asks every agent to end. Those that don't are killed with the application's own end. */
export function stopAgentProcesses(): void {
  for (const agentProcess of running) void agentProcess.stop('shutdown')
}

let exitHookInstalled = false
let isExiting = false

function installExitHook(): void {
  if (exitHookInstalled) return
  exitHookInstalled = true
  process.once('exit', () => {
    isExiting = true
    for (const agentProcess of running) agentProcess.signal('SIGKILL')
  })
}

/** Package managers install agents on Windows as batch files, which only the command processor can start. */
export function commandFor(
  executable: string,
  args: readonly string[],
  environment: Record<string, string>,
): { file: string; args: string[]; verbatim?: boolean } {
  if (process.platform !== 'win32' || !/\.(?:cmd|bat)$/i.test(executable)) {
    return { file: executable, args: [...args] }
  }
  const escapeForShell = (text: string) => text.replace(/[()\][%!^"`<>&|;, *?]/g, '^$&')
  const quoted = args.map(arg => `"${arg.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\*)$/, '$1$1')}"`)
  // Twice: the batch file hands its arguments to the command processor once more.
  const line = [escapeForShell(executable), ...quoted.map(arg => escapeForShell(escapeForShell(arg)))].join(
    ' ',
  )
  const file = environment.ComSpec ?? environment.COMSPEC ?? 'cmd.exe'
  return { file, args: ['/d', '/s', '/c', `"${line}"`], verbatim: true }
}

export interface ProgramResult {
  exitCode: number | null
  stdout: string
  stderr: string
}

const MAX_OUTPUT_LENGTH = 16 * 1024 * 1024

/** Runs a program to its end. Rejects when it can't be started or takes too long. */
export async function runAgentProgram(
  options: Omit<AgentProcessOptions, 'role'> & { timeoutMs: number; timeoutMessage: string },
): Promise<ProgramResult> {
  const program = new AgentProcess({ role: 'probe', ...options })
  const { child } = program
  child.stdin.on('error', () => {
    // It ended without reading.
  })
  child.stdin.end()
  const output = { stdout: '', stderr: '' }
  for (const name of ['stdout', 'stderr'] as const) {
    child[name].setEncoding('utf8').on('data', (text: string) => {
      if (output[name].length < MAX_OUTPUT_LENGTH) output[name] += text
    })
  }
  let timer: NodeJS.Timeout | undefined
  try {
    return await new Promise((resolve, reject) => {
      timer = setTimeout(() => {
        program.signal('SIGKILL')
        reject(new Error(options.timeoutMessage))
      }, options.timeoutMs)
      child.once('error', reject)
      child.once('close', exitCode => resolve({ exitCode, ...output }))
    })
  } finally {
    clearTimeout(timer)
  }
}
