import promises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { setAppPaths } from './app-paths.ts'
import { projectStore } from './project-store.ts'

/**
 * A process of its own for the crash tests: it stores a project's old state, then saves the new one over it, and
 * either dies on the way or says how each save ended.
 */
const [folder = '', size = '0', lastChange = '0'] = process.argv.slice(2)
setAppPaths({ documents: folder, home: folder, temp: folder, userData: path.join(folder, 'user-data') })

const store = projectStore()
const { manifest } = await store.openProject(path.join(folder, 'work'))
const { projectId } = manifest

/** Every state has a picture, a canvas that cites it, and another Task that the next state has no more. */
async function save(state: 'old' | 'new', filler = ''): Promise<PromiseSettledResult<unknown>[]> {
  const { src } = await store.saveAsset(projectId, { content: Buffer.from(state) })
  const own = `canvas-${state}`
  const tab = (id: string): WorkspaceTab => ({ id, kind: 'canvas', title: state })
  return Promise.allSettled([
    store.saveTabData(projectId, 'canvas', { filler, src, state }),
    store.saveTabData(projectId, own, { filler, state }),
    store.saveWorkspace(projectId, {
      activeTabId: null,
      layout: { filler },
      schemaVersion: 1,
      tabs: [tab('canvas'), tab(own)],
    }),
  ])
}

/** Kills this process just before it changes the disk for the given time. */
function dieBeforeChange(count: number): void {
  let changes = 0
  const countChange = () => {
    changes += 1
    if (changes === count) process.kill(process.pid, 'SIGKILL')
  }
  const { rename, rm } = promises
  promises.rename = (...names) => {
    countChange()
    return rename(...names)
  }
  promises.rm = (...names) => {
    countChange()
    return rm(...names)
  }
  syncBuiltinESMExports()
}

await save('old')
dieBeforeChange(Number(lastChange))
for (const result of await save('new', 'x'.repeat(Number(size))))
  console.log(result.status === 'fulfilled' ? 'saved' : `failed ${result.reason.code}`)
