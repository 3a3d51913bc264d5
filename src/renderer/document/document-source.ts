import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import type { TextStore } from '../surface/stored-text.ts'

const taskOf = ({ id: tabId, projectId = '' }: WorkspaceTab) =>
  ({ projectId, tabId, tabKind: 'document' }) as const

/** Notes are kept as Markdown, without revisions. */
export const storedDocuments: TextStore = {
  async read(tab) {
    if (tab.filePath) {
      const { content, untitledText } = await ipc.client.workspace.readWorkspaceDocument({
        filePath: tab.filePath,
      })
      return { text: untitledText ?? content }
    }
    const stored = await ipc.client.canvasStorage.readTabData(taskOf(tab))
    return typeof stored?.data === 'string' ? { text: stored.data } : {}
  },
  async write(tab, markdown) {
    const { filePath, projectId } = tab
    if (filePath) await ipc.client.workspace.writeWorkspaceFile({ content: markdown, filePath, projectId })
    else await ipc.client.canvasStorage.saveTabData({ ...taskOf(tab), data: markdown })
    return undefined
  },
}
