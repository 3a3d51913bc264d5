import path from 'node:path'
import { setAppPaths } from '../base/app-paths.ts'
import { copyWorkspaceEntry } from '../files/entry-transfers.ts'
import { projectStore } from '../project/project-store.ts'

/** Another instance of the application, with data of its own, that works on the same project. */
const [work = '', folder = '', argument = ''] = process.argv.slice(2)
setAppPaths({ documents: folder, home: folder, temp: folder, userData: path.join(folder, 'second') })
const root = path.join(folder, 'work')
const store = projectStore()
const { manifest } = await store.openProject(root)

if (work === 'count') {
  // As a page does: it adds to what it has read, and reads again when somebody else was faster.
  for (let count = 0; count < Number(argument); ) {
    const stored = await store.readTabData(manifest.projectId, 'canvas')
    const counted = (stored?.data as { counted?: number } | undefined)?.counted ?? 0
    const saved = await store
      .saveTabData(
        manifest.projectId,
        'canvas',
        { counted: counted + 1 },
        { expectedRevision: stored?.revision ?? 0 },
      )
      .catch(() => undefined)
    if (saved) count++
  }
} else {
  process.stdout.write('copying')
  await copyWorkspaceEntry(root, { entryPath: path.join(root, argument), targetDirectoryPath: root })
}
