import { setAppPaths } from './app-paths.ts'
import { projectStore } from './project-store.ts'

/** A process that saves without end until the crash test kills it. It says "saving" once it has begun. */
const [userData = '', root = '', size = '0'] = process.argv.slice(2)
setAppPaths({ documents: userData, home: userData, temp: userData, userData })

const store = projectStore()
const { manifest } = await store.openProject(root)
process.stdout.write('saving\n')
for (let count = 1; ; count++) {
  const filler = 'x'.repeat(Number(size))
  const title = `${count}-${filler}`
  try {
    await Promise.all([
      store.saveTabData(manifest.projectId, 'canvas-1', { count, filler }),
      store.saveTabData(manifest.projectId, 'document-1', title, { tabKind: 'document' }),
      store.saveWorkspace(manifest.projectId, {
        activeTabId: null,
        layout: { filler },
        schemaVersion: 1,
        tabs: [
          { id: 'canvas-1', kind: 'canvas', title },
          { id: 'document-1', kind: 'document', title },
        ],
      }),
    ])
  } catch (error) {
    process.stdout.write(`failed ${(error as NodeJS.ErrnoException).code}\n`)
    break
  }
}
