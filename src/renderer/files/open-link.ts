import { lastPathSegment, parentPath } from '../../shared/file-paths.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { canOpenInTask, localFilePathFromHref, resolveRelativeLink } from './link-paths.ts'

export interface LinkTargetOptions {
  /** The folder that relative links start from. */
  baseDirectory?: string
  /** What to do with a link that leads to no file. */
  onWebLink: (href: string) => void
  /** The project folder. */
  rootPath?: string
}

/** Follows a link that a document, a table or an agent holds. */
export async function openMarkdownLinkTarget(
  href: string,
  { baseDirectory, onWebLink, rootPath }: LinkTargetOptions,
): Promise<void> {
  const local = localFilePathFromHref(href)
  if (local !== undefined) return openLocalFile(local)
  const path = baseDirectory === undefined ? undefined : resolveRelativeLink(href, baseDirectory)
  const file = path !== undefined && rootPath !== undefined && (await findFile(rootPath, path))
  if (file) openLocalFile(file)
  else onWebLink(href)
}

/** The file as the disk spells it. */
async function findFile(rootPath: string, path: string): Promise<string | undefined> {
  const spelling = (text: string) => text.replaceAll('\\', '/').normalize('NFC')
  try {
    const { children } = await ipc.client.workspace.readWorkspaceDirectory({
      directoryPath: parentPath(path),
      rootPath,
    })
    return children.find(entry => entry.kind === 'file' && spelling(entry.path) === spelling(path))?.path
  } catch {
    // A folder that isn't there, or isn't the project's, holds nothing that the link could mean.
    return undefined
  }
}

/** As a Task where it can be one; the system's program asks first. */
export function openLocalFile(path: string): void {
  const name = lastPathSegment(path)
  if (canOpenInTask(name)) {
    sendWindowEvent('corvana:workspace-open-file-in-new-task', {
      file: { name, path },
      inheritSourcePlacement: true,
      requireWorkspaceContainment: true,
    })
    return
  }
  // Refused, or no program takes the file: the system has told it.
  ipc.client.shell.openLocalFile({ path }).catch(() => undefined)
}
