import { isEqual, type Versions } from '../../shared/merge-lists.ts'
import { isRecord } from '../../shared/unknown-values.ts'

interface AgentRead<Content> {
  /** When it was last read, by the page's clock. */
  time: number
  /** The newest first. */
  versions: readonly Content[]
}

interface ContentRules<Content> {
  /** What there is to compare. */
  contentOf: (content: Content) => unknown
  /** What comes out when two have changed it. */
  merge: (versions: Versions<Content>) => Content
}

const MAX_RUNS = 10
const MAX_VERSIONS = 10
/** Of long ones fewer are kept, since all are looked at when the user has written: so many characters, or two versions. */
const MAX_LENGTH = 1_000_000

/**
 * What agents know of one resource: each version that they have read or written there. Each run knows its own ones, and
 * begins with those of the run before.
 *
 * What an agent writes anew is a change of what it knows: the rest is the user's, and stays. An agent has read "Old", and
 * written "By train" in its place, then "On foot". The user takes back one of them, or both, and adds "Mine". It has changed
 * the version then that is nearest to what stands there now, so that "Mine" is all that is the user's.
 *
 * Only what agents have changed lies between the versions: what one has read of the user's holds for all older ones, too.
 */
export class AgentReads<Content = string> {
  readonly #reads = new Map<string, AgentRead<Content>>()
  readonly #merge: ContentRules<Content>['merge']
  readonly #partsOf: (content: Content) => unknown

  constructor({
    contentOf = content => content,
    merge = ({ theirs }) => theirs,
  }: Partial<ContentRules<Content>> = {}) {
    this.#merge = merge
    this.#partsOf = content => {
      const parts = contentOf(content)
      return typeof parts === 'string' ? parts.split('\n') : parts
    }
  }

  #of(runId = ''): AgentRead<Content> {
    const { versions = [] } = [...this.#reads.values()].at(-1) ?? {}
    const read = this.#reads.get(runId) ?? { time: 0, versions }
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

  /** What it last read or wrote, and when the run has last read it itself, or 0. */
  lastOf(runId: string | undefined): { content: Content | undefined; time: number } {
    const { time, versions } = this.#of(runId)
    return { content: versions[0], time }
  }

  /** All versions that a run knows: first the one that was changed into what stands there now, then the newest. */
  knownTo(runId: string | undefined, now: Content): Content[] {
    const { versions } = this.#of(runId)
    let place = versions.findIndex(version => this.#isSame(version, now))
    if (place === -1) {
      const distances = versions.map(version => distanceBetween(this.#partsOf(now), this.#partsOf(version)))
      place = distances.indexOf(Math.min(...distances))
    }
    return [...versions.slice(place, place + 1), ...versions.toSpliced(place, 1)]
  }

  /** The run has read it, or was told all of it. */
  noteRead(runId: string | undefined, content: Content): void {
    const read = this.#of(runId)
    const [base] = this.knownTo(runId, content)
    if (base !== undefined && !this.#isSame(base, content))
      read.versions = read.versions.map(mine =>
        mine === base ? content : this.#merge({ base, mine, theirs: content }),
      )
    this.#add(read, content)
    read.time = performance.now()
  }

  /** The run has changed it. `known` is the whole content, where it has given or was told that. */
  noteChange(runId: string | undefined, change: { after: Content; before: Content; known?: Content }): void {
    const { after, before, known } = change
    const read = this.#of(runId)
    // Who writes all of it has seen to the rest, but who has read nothing learns nothing of that from a part.
    if (known !== undefined && read.versions.length === 0) this.#add(read, before)
    const [mine] = this.knownTo(runId, before)
    if (mine === undefined) return
    // The user may have gone back to it, and may do so again.
    if (mine !== read.versions[0]) this.#add(read, mine)
    this.#add(read, known ?? this.#merge({ base: before, mine, theirs: after }))
  }

  #isSame(one: Content, other: Content): boolean {
    return one === other || isEqual(this.#partsOf(one), this.#partsOf(other))
  }

  #add(read: AgentRead<Content>, content: Content): void {
    const others = read.versions.filter(version => !this.#isSame(version, content))
    const wanted = Math.min(MAX_VERSIONS, MAX_LENGTH / JSON.stringify(content).length)
    read.versions = [content, ...others].slice(0, Math.max(2, wanted))
  }
}

/** What stands there now counts before what is gone: of what an agent has written the user may have deleted most. */
const distanceBetween = (now: unknown, old: unknown) => countNews(now, old) + countNews(old, now) / 1_000_000

function countNews(now: unknown, old: unknown): number {
  if (isEqual(now, old)) return 0
  const [members, others] = [now, old].map(membersOf)
  if (!members) return 1
  return [...members].reduce((sum, [key, member]) => sum + countNews(member, others?.get(key)), 0)
}

/** In a list a line is known by its words, and anything else by its id. */
function membersOf(value: unknown): Map<unknown, unknown> | undefined {
  if (Array.isArray(value))
    return new Map(value.map((item, place) => [isRecord(item) ? (item.id ?? place) : item, item]))
  return isRecord(value) ? new Map(Object.entries(value)) : undefined
}
