import { AGENT_DRIVERS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import { UserError } from '../base/user-error.ts'

export const MAX_ACTIVE_RUNS = 16
/** How long a new message waits for the turn before it to tidy up. */
export const TURN_RELEASE_WAIT_MS = 5000

export interface RunIdentity {
  driverId: AgentDriverId
  runId: string
}

/** Keeps the number of agents that work at once within what a machine carries. */
export class RunAdmission {
  readonly #active = new Map<string, RunIdentity>()

  /** Answers the release of the run's place. */
  admit({ driverId, runId }: RunIdentity): () => void {
    if (this.#active.has(runId)) {
      throw new UserError(`Agent Run is already active: ${runId}`, { code: 'CONFLICT' })
    }
    if (this.#active.size >= MAX_ACTIVE_RUNS) {
      throw new UserError('Corvana has too many active Agent runs. Wait for another run to finish.', {
        code: 'TOO_MANY_REQUESTS',
      })
    }
    const ofDriver = [...this.#active.values()].filter(run => run.driverId === driverId).length
    if (ofDriver >= AGENT_DRIVERS[driverId].maxRuns) {
      throw new UserError('This Agent Provider has too many active runs. Wait for another run to finish.', {
        code: 'TOO_MANY_REQUESTS',
      })
    }
    const entry = { driverId, runId }
    this.#active.set(runId, entry)
    return () => {
      if (this.#active.get(runId) === entry) this.#active.delete(runId)
    }
  }
}

export interface TurnClaim {
  /** The page has seen the turn's end, or asked for it: the next message may wait for the release. */
  markEnded(): void
  release(): void
}

interface Turn {
  ended: boolean
  released: Promise<void>
}

/** One turn at a time for each conversation: two would write the same session of the agent. */
export class ConversationTurns {
  readonly #turns = new Map<string, Turn>()

  async claim(conversation: { sessionId: string; workspacePath: string | undefined }): Promise<TurnClaim> {
    const key = JSON.stringify([conversation.workspacePath ?? null, conversation.sessionId])
    const previous = this.#turns.get(key)
    if (previous?.ended && !(await settlesWithin(previous.released, TURN_RELEASE_WAIT_MS))) {
      throw new UserError('The previous Agent turn is still finishing. Please try again.', {
        code: 'CONFLICT',
      })
    }
    if (this.#turns.has(key)) {
      throw new UserError('This conversation already has an active Agent turn.', { code: 'CONFLICT' })
    }
    let release = () => {}
    const turn: Turn = {
      ended: false,
      released: new Promise(resolve => {
        release = resolve
      }),
    }
    this.#turns.set(key, turn)
    return {
      markEnded: () => {
        turn.ended = true
      },
      release: () => {
        if (this.#turns.get(key) === turn) this.#turns.delete(key)
        release()
      },
    }
  }
}
