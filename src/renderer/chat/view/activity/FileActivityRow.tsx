/*
 * Shows one file that a tool call touches, behind a word for what happens to it. The name is a
 * link if resolveToolPath finds a path for it, and plain underlined text if not.
 */
import type { MouseEvent } from 'react'
import { fileUrlForPath } from '../../../files/link-paths.ts'
import { openLocalFile } from '../../../files/open-link.ts'
import type { ToolPart } from '../../messages/types.ts'
import { isToolPartActive } from './activity-kind.ts'
import { resolveToolPath } from './tool-input.ts'

export interface FileActivityRowProps {
  /**
   * Shown as it is given; only the link uses the resolved path.
   */
  file: string
  isRead: boolean
  part: ToolPart
  workspacePath: string | undefined
}

export function FileActivityRow({ file, isRead, part, workspacePath }: FileActivityRowProps) {
  const isActive = isToolPartActive(part)
  // Whatever is not a read counts as an edit, so a file being written says 'Editing' and later
  // 'Edited'.
  const status = isRead ? (isActive ? 'Reading' : 'Read') : isActive ? 'Editing' : 'Edited'
  const path = resolveToolPath(file, workspacePath)
  const open = (event: MouseEvent) => {
    // Keeps the window from navigating to the file's URL; openLocalFile opens it instead.
    event.preventDefault()
    if (path !== undefined) openLocalFile(path)
  }
  return (
    <li className="flex h-6 min-w-0 items-center text-muted-foreground" title={`${status}: ${file}`}>
      <span className="shrink-0 whitespace-pre">{status}: </span>
      {path === undefined ? (
        <span className="truncate font-mono text-xs underline">{file}</span>
      ) : (
        <a
          className="focus-ring truncate rounded-sm font-mono text-xs underline decoration-border underline-offset-3 hover:text-foreground"
          href={fileUrlForPath(path)}
          onClick={open}
        >
          {file}
        </a>
      )}
    </li>
  )
}
