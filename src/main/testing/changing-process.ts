import path from 'node:path'
import { setAppPaths } from '../base/app-paths.ts'
import { copyWorkspaceEntry, importWorkspaceEntries, moveWorkspaceEntries } from '../files/entry-transfers.ts'
import {
  createWorkspaceEntry,
  renameWorkspaceDocument,
  renameWorkspaceEntry,
} from '../files/workspace-entries.ts'
import { dieBeforeChange } from './crash-point.ts'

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

const [folder = '', change = '', lastChange = '0'] = process.argv.slice(2)
setAppPaths({ documents: folder, home: folder, temp: folder, userData: path.join(folder, 'user-data') })
const [name, request] = JSON.parse(change) as FileChange
dieBeforeChange(Number(lastChange))
await changes[name](path.join(folder, 'work'), request as never)
