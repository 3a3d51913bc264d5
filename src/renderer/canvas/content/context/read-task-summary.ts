import {
  summarizeCanvasData,
  summarizeDocumentData,
  summarizeMultiTableData,
} from '../../../../shared/canvas/task-summary.ts'
import type { TabKind, WorkspaceTab } from '../../../../shared/workspace-record.ts'
import { ipc } from '../../../base/ipc.ts'

/** The kinds of Task whose content agents can be given as text. */
const SUMMARIES: Partial<Record<TabKind, (data: unknown) => string>> = {
  canvas: summarizeCanvasData,
  document: summarizeDocumentData,
  'multi-table': summarizeMultiTableData,
}

/** What is stored of a Task, as text. Fails when it can't be read. */
export async function readTabContentSummary(tab: WorkspaceTab): Promise<string> {
  const summarize = SUMMARIES[tab.kind]
  return summarize ? summarize(await readStoredData(tab)) : ''
}

async function readStoredData({ filePath, id: tabId, kind, projectId }: WorkspaceTab): Promise<unknown> {
  if (filePath) {
    const { content } = await ipc.client.workspace.readWorkspaceFile({ filePath })
    return kind === 'document' ? content : parseJson(content)
  }
  if (!projectId) return undefined
  const tabKind = kind === 'document' ? kind : undefined
  const stored = await ipc.client.canvasStorage.readTabData({ projectId, tabId, ...(tabKind && { tabKind }) })
  return stored?.data
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
