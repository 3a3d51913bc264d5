import { isExternalLink } from '../../../shared/external-link.ts'
import { ipc } from '../../base/ipc.ts'
import { toast } from '../../controls/toast.tsx'
import { localFilePathFromHref, rewriteRelativeFileLink } from '../../files/link-paths.ts'
import { openMarkdownLinkTarget } from '../../files/open-link.ts'
import { getWorkspace } from '../../workspace/workspace-store.ts'

/** Whether a link leads anywhere: outside the application, or to a file that a Task can show. */
export function isLinkOpenable(target: string): boolean {
  return (
    isExternalLink(target) ||
    localFilePathFromHref(target) !== undefined ||
    rewriteRelativeFileLink(target, '/') !== undefined
  )
}

/** Opens what a cell leads to. The table may come from a stranger, so only plain links leave the application. */
export async function openCellLink(target: string): Promise<void> {
  const rootPath = getWorkspace()?.rootPath
  await openMarkdownLinkTarget(target, { baseDirectory: rootPath, onWebLink: openOutside, rootPath })
}

function openOutside(url: string): void {
  if (!isExternalLink(url)) {
    toast.error('This link leads to no file.', { description: url })
    return
  }
  ipc.client.shell.openExternalLink({ url }).catch(() => {
    toast.error('This link could not be opened.', { description: url })
  })
}
