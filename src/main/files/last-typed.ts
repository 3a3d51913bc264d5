import { createHash } from 'node:crypto'
import { readdir, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { KeyedQueue } from '../../shared/queue.ts'
import { userDataPath } from '../base/app-paths.ts'
import { isAbandoned, temporaryFileOwner, writeFileAtomically } from '../base/atomic-write.ts'
import { isNotFound } from '../base/file-errors.ts'
import { readFileText } from '../base/read-file.ts'

/*
 * What was typed in each note since it was last saved, for the next page if this one ends without warning. It lies among
 * the application's own data: a project that comes from elsewhere must not bring words along.
 */

/** Nobody has opened these notes since; most of them are gone. */
const LIFETIME_MS = 90 * 24 * 60 * 60 * 1000

const folder = () => userDataPath('last-typed')
const fileOf = (note: string) =>
  path.join(folder(), `${createHash('sha256').update(note).digest('hex')}.json`)
const queue = new KeyedQueue()
/** Which page writes each note, or has taken up what was left of it. What belongs to none that is there is left over. */
const pages = new Map<string, string>()
let isTidy = false

async function dropOutdated(): Promise<void> {
  if (isTidy) return
  isTidy = true
  for (const name of await readdir(folder()).catch(() => [])) {
    const file = path.join(folder(), name)
    const changedAt = await stat(file).then(
      ({ mtimeMs }) => mtimeMs,
      () => 0,
    )
    // A crash in the middle of a write leaves its words in a file that nobody would ask for.
    const writer = temporaryFileOwner(name)
    const isOutdated = writer ? await isAbandoned(writer, file) : Date.now() - changedAt > LIFETIME_MS
    if (isOutdated) await rm(file, { force: true })
  }
}

/** Undefined: the note has been saved. */
export function keepLastTyped(note: string, page: string, typed: string | undefined): Promise<void> {
  return queue.run(note, async () => {
    if (typed === undefined) await rm(fileOf(note), { force: true })
    else await writeFileAtomically(fileOf(note), typed, { createFolder: true, mode: 0o600 })
    pages.set(note, page)
  })
}

/** Answers once what an earlier run, or a page that has crashed, has left. It stays there until the note is saved with it. */
export function takeLastTyped(note: string, page: string): Promise<string | undefined> {
  return queue.run(note, async () => {
    await dropOutdated()
    if (pages.get(note) === page) return undefined
    pages.set(note, page)
    return readFileText(fileOf(note)).catch(error => {
      if (isNotFound(error)) return undefined
      throw error
    })
  })
}
