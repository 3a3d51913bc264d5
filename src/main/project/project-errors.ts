import { UserError } from '../base/user-error.ts'

/** A save against a revision that is no longer the stored one. The page offers to overwrite what is on disk. */
export class ProjectConflictError extends UserError {
  override name = 'ProjectConflictError'
  readonly tabId: string
  readonly projectId: string
  readonly expectedRevision: number
  readonly actualRevision: number

  constructor(conflict: {
    tabId: string
    projectId: string
    expectedRevision: number
    actualRevision: number
  }) {
    const { tabId, projectId, expectedRevision, actualRevision } = conflict
    super(
      `Tab ${tabId} in project ${projectId} changed on disk (expected revision ${expectedRevision}, actual revision ${actualRevision}).`,
      { code: 'PROJECT_CONFLICT', data: conflict },
    )
    this.tabId = tabId
    this.projectId = projectId
    this.expectedRevision = expectedRevision
    this.actualRevision = actualRevision
  }
}

/** A folder that is not the project it is registered or taken for: a copy, a stranger, or one that lost its data. */
export class ProjectIdentityError extends UserError {
  override name = 'ProjectIdentityError'

  constructor(message: string) {
    super(message, { code: 'CONFLICT' })
  }
}

export function notRegistered(projectId: string): UserError {
  return new UserError(`Project ${projectId} is not registered.`)
}
