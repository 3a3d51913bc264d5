import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'

/** Where the text of a document Task is kept: in a file of the user's, or in the project's own data. */
export interface DocumentSource {
  /** Nothing when the Task was never written to. */
  read: (tab: WorkspaceTab) => Promise<string | undefined>
  write: (tab: WorkspaceTab, markdown: string) => Promise<unknown>
}

const taskOf = ({ id: tabId, projectId = '' }: WorkspaceTab) =>
  ({ projectId, tabId, tabKind: 'document' }) as const

export const storedDocuments: DocumentSource = {
  async read(tab) {
    if (tab.filePath) {
      const { content, untitledText } = await ipc.client.workspace.readWorkspaceDocument({
        filePath: tab.filePath,
      })
      return untitledText ?? content
    }
    const stored = await ipc.client.canvasStorage.readTabData(taskOf(tab))
    return typeof stored?.data === 'string' ? stored.data : undefined
  },
  write(tab, markdown) {
    const { filePath, projectId } = tab
    return filePath
      ? ipc.client.workspace.writeWorkspaceFile({ content: markdown, filePath, projectId })
      : ipc.client.canvasStorage.saveTabData({ ...taskOf(tab), data: markdown })
  },
}
