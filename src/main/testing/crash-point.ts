import { constants } from 'node:fs'
import promises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'

const CHANGES = ['link', 'mkdir', 'open', 'rename', 'rm', 'rmdir', 'unlink', 'writeFile'] as const

const isForReading = (flags: unknown) =>
  typeof flags === 'number' ? (flags & (constants.O_WRONLY | constants.O_RDWR)) === 0 : flags === 'r'

/**
 * Kills this process just before it changes the disk for the given time, so that a test can try every moment at which
 * a crash may come. Only changes of the given kinds count; a copy changes the disk once an entry.
 */
export function dieBeforeChange(
  count: number,
  kinds: readonly ((typeof CHANGES)[number] | 'cp')[] = [...CHANGES, 'cp'],
): void {
  let changes = 0
  const countChange = () => {
    changes += 1
    if (changes === count) process.kill(process.pid, 'SIGKILL')
  }
  for (const name of CHANGES.filter(name => kinds.includes(name))) {
    const change = promises[name] as (...values: unknown[]) => Promise<unknown>
    Object.assign(promises, {
      [name]: (...values: unknown[]) => {
        if (name !== 'open' || !isForReading(values[1])) countChange()
        return change(...values)
      },
    })
  }
  const { cp } = promises
  if (kinds.includes('cp'))
    promises.cp = (source, target, options) =>
      cp(source, target, {
        ...options,
        filter: (from, to) => {
          countChange()
          return options?.filter?.(from, to) ?? true
        },
      })
  syncBuiltinESMExports()
}
