/*
 * Reports a renamed or moved file to analytics as a metadata edit under its old path.
 */
import { fileObjectId } from '../../shared/file-object-id.ts'
import { projectServices } from '../project/project-services.ts'

export function trackRenamedFile(oldPath: string): void {
  projectServices.analytics.track('Content Edited', {
    edit_kind: 'metadata',
    object_id: fileObjectId(oldPath),
    object_kind: 'file',
    origin: 'user',
  })
}
