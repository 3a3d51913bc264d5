import type { BrowserDownload, BrowserOpenTab, BrowserUpdate } from '../../shared/browser-records.ts'
import { disposeAll } from '../../shared/disposers.ts'
import { parseHttpUrl } from '../../shared/tasks/browser-address.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { logFailure } from '../base/log-failure.ts'
import { ValueStore } from '../base/value-store.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import { answerPageLeaving } from '../tasks/page-leaving.ts'
import { DEFAULT_BROWSER_HOME_URL } from '../tasks/web-search-sources.ts'
import { workspaceCovered } from '../workspace/workspace-route.ts'
import { getWorkspace, type OpenWorkspace, subscribeWorkspace } from '../workspace/workspace-store.ts'

/** How the pages of the open project's Tasks stand, shown or not. */
export const webPages = new ValueStore<ReadonlyMap<string, BrowserUpdate>>(new Map())

/** Where a browser Task begins, whatever its record holds. */
export const browserStartUrl = (url: string | undefined): string =>
  parseHttpUrl(url) ?? DEFAULT_BROWSER_HOME_URL

/** The addresses of the browser Tasks, by Task. */
function addressesOf(workspace: OpenWorkspace | null | undefined): Map<string, string | undefined> {
  const browsers = workspace?.tabs.filter(tab => tab.kind === 'browser') ?? []
  return new Map(browsers.map(tab => [tab.id, tab.url]))
}

/** A page tells of itself, and its Task takes that over. */
let isTaskFollowing = false

function takeUpdate(update: BrowserUpdate): void {
  const { isAudible, isMuted, tabId } = update
  const before = webPages.get().get(tabId)
  webPages.set(new Map(webPages.get()).set(tabId, update))
  if (!findTask(getWorkspace()?.tabs ?? [], tabId)) return
  if (isAudible !== (before?.isAudible ?? false) || isMuted !== (before?.isMuted ?? false))
    sendWindowEvent('corvana:workspace-tab-browser-audio-change', { isAudible, isMuted, tabId })
  const { faviconUrl, pageReadIdentity: browserPageReadIdentity, title, url } = update
  isTaskFollowing = true
  try {
    const page = { browserPageReadIdentity, faviconUrl, tabId, title, url }
    sendWindowEvent('corvana:workspace-tab-browser-metadata-change', page)
  } finally {
    isTaskFollowing = false
  }
}

function endPage(tabId: string): void {
  const pages = new Map(webPages.get())
  pages.delete(tabId)
  webPages.set(pages)
  logFailure('Failed to end a page.', window.browser.destroy(tabId))
}

/** When the user has pressed something here last, and not in a web page. */
let pressedAt = 0
for (const name of ['keydown', 'pointerdown'])
  window.addEventListener(
    name,
    ({ isTrusted }) => {
      if (isTrusted) pressedAt = Date.now()
    },
    true,
  )

/** A page has opened a link in a tab of its own, which loads already. */
async function takeOpenedTab(opened: BrowserOpenTab): Promise<void> {
  const { groupWithSource, sourceProjectId, sourceTabId, tabId, url } = opened
  const isCurrent = sourceProjectId === undefined || sourceProjectId === getWorkspace()?.projectId
  // Who has gone on to something else since the click stays there.
  const background = opened.background || pressedAt > opened.openedAt
  const tab =
    isCurrent &&
    (await createWorkspaceTab('browser', undefined, {
      activate: !background,
      groupWithSource,
      id: tabId,
      insertAfterTabId: sourceTabId,
      source: 'link',
      title: new URL(url).host,
      url,
    }))
  if (!tab) endPage(tabId)
}

function tellOfDownload({ name, state }: BrowserDownload): void {
  if (state === 'saved') toast.success('Download finished', { description: name })
  else if (state === 'failed') toast.error('Download failed', { description: name })
  // A page may try it without end, and is told of once.
  else
    toast.warning('A page wanted to save another file', {
      description: `“${name}” was not downloaded. If you want it, click in the page and try again.`,
      id: 'refused-download',
    })
}

/** Ends the pages of Tasks that are gone, and leads those whose Task was given another address. */
function followTasks(): () => void {
  let known = addressesOf(getWorkspace())
  return subscribeWorkspace(() => {
    const now = addressesOf(getWorkspace())
    const before = known
    known = now
    for (const [tabId, url] of before) {
      if (!now.has(tabId)) endPage(tabId)
      else if (now.get(tabId) !== url && !isTaskFollowing && webPages.get().has(tabId))
        logFailure(
          'Failed to follow the address.',
          window.browser.navigate(tabId, browserStartUrl(now.get(tabId))),
        )
    }
  })
}

/** Links in chats and notes open as Tasks of the open project; under Settings nobody would see them there. */
function nameProject(): () => void {
  let named: string | undefined
  const name = () => {
    const projectId = workspaceCovered.get() ? undefined : getWorkspace()?.projectId
    if (projectId === named) return
    named = projectId
    window.browser.setActiveProject(projectId)
  }
  name()
  const disposers = [subscribeWorkspace(name), workspaceCovered.subscribe(name)]
  return () => disposeAll(disposers)
}

/** Keeps Tasks and their pages together, for as long as the workspace is there. */
export function followWebPages(): () => void {
  const disposers = [
    window.browser.onUpdate(takeUpdate),
    window.browser.onOpenTab(opened => {
      logFailure('Failed to open a link as a Task.', takeOpenedTab(opened))
    }),
    window.browser.onDownload(tellOfDownload),
    followTasks(),
    nameProject(),
    answerPageLeaving(async tabId => !webPages.get().has(tabId) || window.browser.close(tabId)),
  ]
  return () => disposeAll(disposers)
}
