import { stripVTControlCharacters } from 'node:util'
import type { ProgramAgentId } from '../../../shared/agent-drivers.ts'
import { CLI_AGENTS } from './agent-probes.ts'
import { AgentProcess } from './agent-process.ts'
import { findAgent } from './agent-program.ts'

const LOGIN_LIMIT_MS = 5 * 60 * 1000
const MAX_OUTPUT = 16_000
/** A local address only waits for the answer of the page. */
const LINK = /https:\/\/\S{1,2000}/

/** One agent's own sign-in, which opens the browser and ends when the user is through. */
export class RuntimeLogin {
  readonly #agentId: ProgramAgentId
  #process: AgentProcess | undefined
  #failed = false
  #output = ''
  /** Counts the cancels, so that a sign-in which was still being prepared doesn't start after one. */
  #cancels = 0

  constructor(agentId: ProgramAgentId) {
    this.#agentId = agentId
  }

  get isRunning(): boolean {
    return this.#process !== undefined
  }

  get cancels(): number {
    return this.#cancels
  }

  /** Where the user signs in, for when no browser opens. The program has told it. */
  get link(): string | undefined {
    return this.isRunning ? LINK.exec(stripVTControlCharacters(this.#output))?.[0] : undefined
  }

  /** True once after a sign-in that ended without success. */
  takeFailure(): boolean {
    const failed = this.#failed
    this.#failed = false
    return failed
  }

  /** False when the program is not there. */
  async start(): Promise<boolean> {
    const { program, login } = CLI_AGENTS[this.#agentId]
    const cancels = this.#cancels
    const { executable, environment, found } = await findAgent(program)
    if (!found) return false
    if (this.#process || cancels !== this.#cancels) return true
    this.#failed = false
    const started = new AgentProcess({ role: 'sign-in', executable, args: login, environment })
    this.#process = started
    const { child } = started
    this.#output = ''
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', (text: string) => {
        if (this.#process === started) this.#output = (this.#output + text).slice(0, MAX_OUTPUT)
      })
    child.stdin.on('error', () => {
      // It never reads; the pipe only has to stay open, because some programs take its end for a cancel.
    })
    const limit = setTimeout(() => void started.stop('timeout'), LOGIN_LIMIT_MS)
    const ended = (succeeded: boolean) => {
      clearTimeout(limit)
      if (this.#process !== started) return
      this.#process = undefined
      this.#failed = !succeeded
    }
    child.once('error', () => ended(false))
    child.once('exit', exitCode => ended(exitCode === 0))
    return true
  }

  cancel(): void {
    const cancelled = this.#process
    this.#process = undefined
    this.#failed = false
    this.#cancels += 1
    void cancelled?.stop('shutdown')
  }
}
