import promises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import { setAppPaths } from './app-paths.ts'
import { copyWorkspaceEntry, importWorkspaceEntries, moveWorkspaceEntries } from './entry-transfers.ts'
import { createWorkspaceEntry, renameWorkspaceDocument, renameWorkspaceEntry } from './workspace-entries.ts'

/** A process of its own for the crash test: it makes one change to a project's files, and may die on the way. */

const changes = {
  copyWorkspaceEntry,
  createWorkspaceEntry,
  importWorkspaceEntries,
  moveWorkspaceEntries,
  renameWorkspaceDocument,
  renameWorkspaceEntry,
}
export type FileChange = {
  [Name in keyof typeof changes]: [name: Name, request: Parameters<(typeof changes)[Name]>[1]]
}[keyof typeof changes]

/** Kills this process just before it changes the disk for the given time. A copy changes it once an entry. */
function dieBeforeChange(count: number): void {
  let changesMade = 0
  const countChange = () => {
    changesMade += 1
    if (changesMade === count) process.kill(process.pid, 'SIGKILL')
  }
  for (const name of ['link', 'mkdir', 'open', 'rename', 'rm', 'rmdir', 'unlink', 'writeFile'] as const) {
    const change = promises[name] as (...values: unknown[]) => Promise<unknown>
    Object.assign(promises, {
      [name]: (...values: unknown[]) => {
        if (name !== 'open' || values[1] !== 'r') countChange()
        return change(...values)
      },
    })
  }
  const { cp } = promises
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

const [folder = '', change = '', lastChange = '0'] = process.argv.slice(2)
setAppPaths({ documents: folder, home: folder, temp: folder, userData: path.join(folder, 'user-data') })
const [name, request] = JSON.parse(change) as FileChange
dieBeforeChange(Number(lastChange))
await changes[name](path.join(folder, 'work'), request as never)
