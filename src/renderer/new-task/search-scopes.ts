/*
 * Keeps the two search switches through keptValue, with both on by default.
 */
import { keptValue } from '../base/kept-value.ts'

/** What the search field looks through, beside the web. */
export interface NewTaskSearchScopes {
  files: boolean
  tasks: boolean
}

const searchScopes = keptValue<NewTaskSearchScopes>(
  'corvana:new-task-search-scopes',
  stored => {
    // Spreading null or undefined gives an empty object, and only a stored false turns a scope
    // off, so a missing field counts as on.
    const { files, tasks } = { ...(stored as Partial<NewTaskSearchScopes>) }
    return { files: files !== false, tasks: tasks !== false }
  },
  { files: true, tasks: true },
)

export const readNewTaskSearchScopes = (): NewTaskSearchScopes => searchScopes.read()

export function saveNewTaskSearchScopes(scopes: NewTaskSearchScopes): void {
  searchScopes.write(scopes)
}
