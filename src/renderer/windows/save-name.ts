import { TASK_KINDS, taskKindForFileType } from '../../shared/tasks/task-kinds.ts'
import type { SaveToFilesRequest } from '../../shared/window-records.ts'

/** The name that the dialog begins with, and the ending that stands behind its field. */
export function saveNameOf(request: SaveToFilesRequest): { extension: string; name: string } {
  if (request.fileType === 'session-asset') {
    const { fileName } = request
    const extension = /\.[^./\\]*$/.exec(fileName)?.[0] ?? ''
    return { extension, name: fileName.slice(0, fileName.length - extension.length) }
  }
  const { extension } = TASK_KINDS[taskKindForFileType(request.fileType)].file!
  const { title } = request
  const hasExtension = title.toLowerCase().endsWith(extension)
  return { extension, name: hasExtension ? title.slice(0, -extension.length) : title }
}
