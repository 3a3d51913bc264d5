import { stat } from 'node:fs/promises'
import path from 'node:path'

/** Asks the user whether the project in the one folder is that of the other, which was moved. */
export type AskWhetherMoved = (folders: { from: string; to: string }) => Promise<boolean>

/**
 * Tells a project's folder that was moved from another copy with the same identity, such as a colleague's: what a chat
 * wrote in the one must not end up in the other.
 */
export class ConversationFolders {
  readonly #ask: AskWhetherMoved
  /** By path, each as it was when it was last reached. */
  readonly #known = new Map<string, string>()
  readonly #answers = new Map<string, Promise<boolean>>()

  constructor(ask: AskWhetherMoved) {
    this.#ask = ask
  }

  async reached(folder: string): Promise<void> {
    const mark = await markOf(folder)
    if (mark !== undefined) this.#known.set(path.resolve(folder), mark)
  }

  /** What a folder that is away was when it was still there. */
  markOf(folder: string): string | undefined {
    return this.#known.get(path.resolve(folder))
  }

  /** `mark`: of the folder that was left, if it is known. */
  async isSame(from: string, to: string, mark = this.markOf(from)): Promise<boolean> {
    if (path.resolve(from) === path.resolve(to)) return true
    const now = await markOf(to)
    if (mark !== undefined && mark === now) return true
    const question = JSON.stringify([path.resolve(from), path.resolve(to), now])
    const answer = this.#answers.get(question) ?? this.#ask({ from, to })
    this.#answers.set(question, answer)
    return answer
  }
}

/** Stays with a folder that is moved on its disk. A copy gets another one. */
async function markOf(folder: string): Promise<string | undefined> {
  try {
    const { birthtimeMs, ino } = await stat(folder)
    return `${ino}:${birthtimeMs}`
  } catch {
    return undefined
  }
}
