import { KeyedQueue } from '../../shared/queue.ts'
import { inTurnOfProcesses } from '../base/living-process.ts'

/**
 * Proof that its holder is the project's only writer. What may only run under the lock takes it as its first argument,
 * so that a call from outside doesn't compile.
 */
class ProjectLock {
  readonly projectId: string
  #isHeld = true

  constructor(projectId: string) {
    this.projectId = projectId
  }

  /** Finds what the compiler can't: work that nobody waited for, and that goes on after the lock was given back. */
  assertHeld(): void {
    if (!this.#isHeld) throw new Error(`The lock of project ${this.projectId} is no longer held.`)
  }

  release(): void {
    this.#isHeld = false
  }
}

// As a type alone: nobody else can make one.
export type { ProjectLock }

/** One writer a project, on the whole machine. Not re-entrant: who holds the lock passes it on instead of asking for it again. */
export class ProjectLocks {
  readonly #queue = new KeyedQueue()

  run<T>(projectId: string, work: (lock: ProjectLock) => Promise<T>): Promise<T> {
    const locked = async () => {
      const lock = new ProjectLock(projectId)
      try {
        return await work(lock)
      } finally {
        lock.release()
      }
    }
    return this.#queue.run(projectId, () => inTurnOfProcesses(`project ${projectId}`, locked))
  }
}
