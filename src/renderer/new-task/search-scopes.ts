/** What the search field looks through, beside the web. */
export interface NewTaskSearchScopes {
  files: boolean
  tasks: boolean
}

const STORAGE_KEY = 'corvana:new-task-search-scopes'

export function readNewTaskSearchScopes(): NewTaskSearchScopes {
  try {
    const { files, tasks } = { ...JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}') }
    return { files: files !== false, tasks: tasks !== false }
  } catch {
    return { files: true, tasks: true }
  }
}

export function saveNewTaskSearchScopes(scopes: NewTaskSearchScopes): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(scopes))
  } catch {
    // The choice then lasts as long as the page.
  }
}
