/*
 * Reads and writes a document's text over IPC, either in the file at the tab's `filePath` or,
 * without one, in canvas storage under the tab's ids. The version that a read or write returns
 * comes back in `known` on later calls, where it spares a reload and goes along as
 * `expectedVersion`.
 */
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { fetchText, type TextStore, uploadLongText } from '../surface/stored-text.ts'

const taskOf = ({ id: tabId, projectId = '' }: WorkspaceTab) =>
  ({ projectId, tabId, tabKind: 'document' }) as const

/** Notes are kept as Markdown, without revisions: the version of the file tells whether somebody else has written. */
export const storedDocuments: TextStore = {
  async read(tab, known) {
    const knownVersion = known?.version
    const options = { isOpening: known === undefined, knownVersion, mayBeFetched: true }
    if (tab.filePath) {
      const { content, textUrl, untitledText, version } = await ipc.client.workspace.readWorkspaceDocument({
        filePath: tab.filePath,
        ...options,
      })
      // Handing back `known` itself comes before `fetchText`, so an unchanged long text isn't
      // fetched again.
      if (known && version === knownVersion) return known
      return { text: textUrl ? await fetchText(textUrl) : (untitledText ?? content), version }
    }
    const stored = await ipc.client.canvasStorage.readTabData({ ...taskOf(tab), ...options })
    // Two absent versions are no match: without the `undefined` check, a record that is gone would
    // pass for an unchanged one.
    if (known && stored?.version !== undefined && stored.version === knownVersion) return known
    if (stored?.textUrl) return { text: await fetchText(stored.textUrl), version: stored.version }
    // An empty string still counts as stored text; only data that isn't a string gives `{}`.
    return typeof stored?.data === 'string' ? { text: stored.data, version: stored.version } : {}
  },
  async write(tab, markdown, known, isLast) {
    const { filePath, projectId } = tab
    const expectedVersion = known?.version
    const { canvasStorage, workspace } = ipc.client
    // The last write carries its text inline, with no upload to wait for first.
    const address = isLast ? undefined : await uploadLongText(markdown)
    if (filePath) {
      const content = address === undefined ? { content: markdown } : { contentUrl: address }
      // Only a write that is neither the last nor preceded by a known state leaves this false.
      const refuseMissing = isLast || known !== undefined
      const options = { expectedVersion, filePath, projectId, refuseMissing }
      return (await workspace.writeWorkspaceFile({ ...content, ...options })).version
    }
    const data = address === undefined ? { data: markdown } : { dataUrl: address }
    return (await canvasStorage.saveTabData({ ...taskOf(tab), ...data, expectedVersion })).version
  },
}
