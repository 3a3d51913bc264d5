import { type ChatScopeKey, chatScopeKeyForTask } from '../../shared/tasks/chat-scope.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'

/** Tasks that share a page, and with it the chat beside them. */
export interface PageScope {
  key: string
  tabs: WorkspaceTab[]
  /** The page fills the frame: a chat needs no chat beside it. */
  isStandaloneFullPage: boolean
  scopeId?: ChatScopeKey
}

/**
 * A loose Task has a page of its own. The Tasks of a group share one, which belongs to the group's first chat if it
 * has any; each further chat fills a page.
 */
export function groupTabsIntoPageScopes({
  projectId,
  workspaceGroups,
  workspaceTabs,
}: {
  projectId: string | undefined
  workspaceGroups: readonly TaskGroup[]
  workspaceTabs: readonly WorkspaceTab[]
}): PageScope[] {
  const pages = new Map<string, PageScope>()
  for (const tab of workspaceTabs) {
    const group = groupOfTask(workspaceGroups, tab.id)
    const isStandaloneFullPage = !group && (tab.kind === 'agent' || tab.kind === 'new-tab')
    const agent =
      tab.kind === 'agent'
        ? tab
        : group && workspaceTabs.find(other => other.kind === 'agent' && group.tabIds.includes(other.id))
    const kind = agent ? 'agent-task' : group ? 'task' : 'tab'
    const owner = agent?.id ?? group?.id ?? tab.id
    const key = JSON.stringify([kind, tab.projectId ?? projectId ?? null, owner])
    const page = pages.get(key)
    if (page) {
      page.tabs.push(tab)
    } else {
      const scopeId = isStandaloneFullPage ? undefined : chatScopeKeyForTask(tab, workspaceGroups)
      pages.set(key, { key, tabs: [tab], isStandaloneFullPage, scopeId })
    }
  }
  return [...pages.values()].map(page =>
    page.tabs.every(tab => tab.kind === 'agent')
      ? { ...page, isStandaloneFullPage: true, scopeId: undefined }
      : page,
  )
}
