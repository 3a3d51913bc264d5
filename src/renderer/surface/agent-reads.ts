import { isEqual, type Versions } from '../../shared/merge-lists.ts'
import { isRecord } from '../../shared/unknown-values.ts'

/** What an agent has read or written, or its user has taken back of that. */
interface Step<Content> {
  /** What stood there then. */
  after: Content
  /** What stood there before it was changed. Nothing where it was read. */
  before?: Content
  /** What the agent has known since. It follows from the step before where the agent has changed a part alone. */
  known?: Content
}

interface AgentRead<Content> {
  steps: readonly Step<Content>[]
  /** When it was last read, by the page's clock. */
  time: number
}

interface ContentRules<Content> {
  /** What there is to compare. */
  contentOf: (content: Content) => unknown
  /** For what agents change in parts. */
  merge: (versions: Versions<Content>) => Content
}

const MAX_RUNS = 10
const MAX_STEPS = 10
/** So much is kept of the texts of a run, in characters. */
const MAX_LENGTH = 5_000_000

/**
 * What agents know of one resource: all that they have read and written there. Each run knows what it has read itself, and
 * begins with what the one before knew.
 *
 * What an agent writes anew is a change of what it knows: the rest is the user's and stays. Who takes back what an agent has
 * written has said nothing new, so the agent then knows what it knew before it wrote that.
 */
export class AgentReads<Content = string> {
  readonly #reads = new Map<string, AgentRead<Content>>()
  readonly #rules: ContentRules<Content>

  constructor({
    contentOf = content => content,
    merge = ({ theirs }) => theirs,
  }: Partial<ContentRules<Content>> = {}) {
    this.#rules = { contentOf, merge }
  }

  #isSame(one: Content | undefined, other: Content): boolean {
    const { contentOf } = this.#rules
    return one === other || (one !== undefined && isEqual(contentOf(one), contentOf(other)))
  }

  #of(runId = ''): AgentRead<Content> {
    const { steps = [] } = [...this.#reads.values()].at(-1) ?? {}
    const read = this.#reads.get(runId) ?? { steps, time: 0 }
    this.#reads.delete(runId)
    this.#reads.set(runId, read)
    const [oldest] = this.#reads.keys()
    if (this.#reads.size > MAX_RUNS) this.#reads.delete(oldest!)
    return read
  }

  /** The run has read or changed it. */
  isMetBy(runId = ''): boolean {
    return this.#reads.has(runId)
  }

  /** What stood there when it last read or wrote, and when the run has last read it itself, or 0. */
  lastOf(runId: string | undefined): { content: Content | undefined; time: number } {
    const { steps, time } = this.#of(runId)
    return { content: steps.at(-1)?.after, time }
  }

  /** What a run knows of what stands there now, and all that it knew before, the newest first. */
  knownTo(runId: string | undefined, now: Content): Content[] {
    const read = this.#of(runId)
    this.#goBack(read, now)
    // What was gone back to is in there twice.
    return [...new Set(read.steps.map((_, place) => this.#knownAt(read.steps, place)).reverse())]
  }

  /** The run has read it, or was told all of it. */
  noteRead(runId: string | undefined, content: Content): void {
    const [known] = this.knownTo(runId, content)
    const read = this.#of(runId)
    const last = read.steps.at(-1)
    // It looks at what it has just changed.
    if (last?.before !== undefined && this.#isSame(last.after, content)) this.noteKnown(runId, content)
    else if (!this.#isSame(known, content)) this.#add(read, { after: content, known: content })
    read.time = performance.now()
  }

  /** The run knows all of what it has just changed, or has given all of it. */
  noteKnown(runId: string | undefined, known: Content): void {
    const read = this.#of(runId)
    const last = read.steps.at(-1)
    if (last) read.steps = read.steps.with(-1, { ...last, known })
  }

  /** The run has changed it. */
  noteChange(runId: string | undefined, step: Step<Content> & { before: Content }): void {
    const read = this.#of(runId)
    this.#goBack(read, step.before)
    // Who has read nothing doesn't know the rest.
    if (read.steps.length > 0 || step.known !== undefined) this.#add(read, step)
  }

  /** The user may have taken back what was written, once or several times, or made it again. */
  #goBack(read: AgentRead<Content>, now: Content): void {
    const { steps } = read
    const last = steps.at(-1)
    if (!last || this.#isSame(last.after, now)) return
    const place = this.#placeBefore(steps, now)
    if (place === 0) read.steps = []
    if (place < 1) return
    this.#add(read, { after: now, before: last.after, known: this.#knownAt(steps, place - 1) })
  }

  /** Of the steps that were taken back, with all behind them, that before which it was most as it is now. */
  #placeBefore(steps: readonly Step<Content>[], now: Content): number {
    const { contentOf } = this.#rules
    const shown = contentOf(now)
    let [found, nearest] = [-1, Infinity]
    // Where a text is another one, nobody knows who has written what.
    let isGone = typeof shown !== 'string'
    for (let place = steps.length - 1; place >= 0; place--) {
      const { after, before } = steps[place]!
      if (before === undefined) break
      const [old, changed] = [before, after].map(contentOf)
      isGone &&= isNothingLeft(old, changed, shown)
      const distance = isGone || isEqual(old, shown) ? countOthers(old, shown) : Infinity
      if (distance < nearest) [found, nearest] = [place, distance]
    }
    return found
  }

  #knownAt(steps: readonly Step<Content>[], place: number): Content {
    const step = steps[place]!
    const { after: theirs, before: base } = step
    step.known ??= this.#rules.merge({ base: base!, mine: this.#knownAt(steps, place - 1), theirs })
    return step.known
  }

  #add(read: AgentRead<Content>, step: Step<Content>): void {
    let steps = [...read.steps, step]
    while (steps.length > 1 && (steps.length > MAX_STEPS || lengthOf(steps) > MAX_LENGTH))
      steps = [{ after: steps[1]!.after, known: this.#knownAt(steps, 1) }, ...steps.slice(2)]
    read.steps = steps
  }
}

/** Of a table or a tree nothing stands there any more of what was changed, whatever the user has changed beside it. */
function isNothingLeft(before: unknown, after: unknown, now: unknown): boolean {
  let isLeft = false
  const look = (old: unknown, changed: unknown, shown: unknown) => {
    if (isLeft || isEqual(old, changed)) return
    const [olds, members, others] = [old, changed, shown].map(membersOf)
    if (members && others) {
      for (const key of new Set([...members.keys(), ...(olds?.keys() ?? [])]))
        look(olds?.get(key), members.get(key), others.get(key))
      return
    }
    isLeft = changed !== undefined && isEqual(changed, shown)
  }
  look(before, after, now)
  return !isLeft
}

function countOthers(one: unknown, other: unknown): number {
  if (isEqual(one, other)) return 0
  const [members, others] = [one, other].map(membersOf)
  if (!members && !others) return 1
  const keys = [...new Set([...(members?.keys() ?? []), ...(others?.keys() ?? [])])]
  return keys.reduce((sum, key) => sum + countOthers(members?.get(key), others?.get(key)), 0)
}

/** What stands in a list is known by its id. */
function membersOf(value: unknown): Map<string, unknown> | undefined {
  if (!Array.isArray(value) && !isRecord(value)) return undefined
  const idOf = (item: unknown) => (Array.isArray(value) && isRecord(item) ? item.id : undefined)
  return new Map(Object.entries(value).map(([key, item]) => [String(idOf(item) ?? key), item]))
}

/** Tables and trees share what has stayed the same. */
function lengthOf(steps: readonly Step<unknown>[]): number {
  const texts = new Set(steps.flatMap(({ after, before, known }) => [after, before, known]))
  return [...texts].reduce<number>((sum, text) => sum + (typeof text === 'string' ? text.length : 0), 0)
}
