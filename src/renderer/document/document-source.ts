import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import type { TextStore } from '../surface/stored-text.ts'

const taskOf = ({ id: tabId, projectId = '' }: WorkspaceTab) =>
  ({ projectId, tabId, tabKind: 'document' }) as const

/** Notes are kept as Markdown, without revisions: the version of the file tells whether somebody else has written. */
export const storedDocuments: TextStore = {
  async read(tab) {
    if (tab.filePath) {
      const { content, untitledText, version } = await ipc.client.workspace.readWorkspaceDocument({
        filePath: tab.filePath,
      })
      return { text: untitledText ?? content, version }
    }
    const stored = await ipc.client.canvasStorage.readTabData(taskOf(tab))
    return typeof stored?.data === 'string' ? { text: stored.data, version: stored.version } : {}
  },
  async write(tab, markdown, known) {
    const { filePath, projectId } = tab
    const expectedVersion = known?.version
    const { canvasStorage, workspace } = ipc.client
    if (filePath)
      await workspace.writeWorkspaceFile({ content: markdown, expectedVersion, filePath, projectId })
    else await canvasStorage.saveTabData({ ...taskOf(tab), data: markdown, expectedVersion })
    return undefined
  },
}
