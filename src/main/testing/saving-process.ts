import path from 'node:path'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { setAppPaths } from '../base/app-paths.ts'
import { projectStore } from '../project/project-store.ts'
import { dieBeforeChange } from './crash-point.ts'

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

await save('old')
// Between these the disk holds at most another temporary file.
dieBeforeChange(Number(lastChange), ['rename', 'rm'])
for (const result of await save('new', 'x'.repeat(Number(size))))
  console.log(result.status === 'fulfilled' ? 'saved' : `failed ${result.reason.code}`)
