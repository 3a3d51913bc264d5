import type { ToolResult } from '../../shared/agent-tools/tool-result.ts'
import type { ContextItem } from '../../shared/chat-context/context-item.ts'
import type { BrowserSelectionReference } from '../../shared/conversation.ts'
import type { ToolCallOrigin } from './call-origin.ts'
import { type ToolExecutor, toolFailure, toolSuccess } from './tool-executor.ts'
import { createWorkspaceToolExecutor } from './workspace-executor.ts'

/** The web page and the selection that a message was sent with. An agent reads these and no others. */
export interface BrowserToolOrigin {
  page?: { tabId: string; pageReadIdentity: string; pageLocation: string; pageTitle?: string }
  selection?: BrowserSelectionReference
}

function pageOf(item: ContextItem | undefined): BrowserToolOrigin['page'] {
  const { browserPageLocation, browserPageReadIdentity, browserPageTitle, browserTabId } = item ?? {}
  if (!browserTabId || !browserPageLocation || !browserPageReadIdentity) return undefined
  return {
    pageLocation: browserPageLocation,
    pageReadIdentity: browserPageReadIdentity,
    tabId: browserTabId,
    ...(browserPageTitle && { pageTitle: browserPageTitle }),
  }
}

/**
 * What of the web a message brings along. `stored` are the selections of a message that is answered again: its page may
 * show anything by now.
 */
export function resolveBrowserToolOrigin(
  items: readonly ContextItem[],
  stored: readonly BrowserSelectionReference[] = [],
): BrowserToolOrigin | undefined {
  const selected = items.find(item => item.kind === 'browser-selection' && item.browserSelectionReference)
  const selection = selected?.browserSelectionReference ?? stored[0]
  const shown = items.find(
    item => item.kind === 'active-tab' && item.tabKind === 'browser' && pageOf(item) !== undefined,
  )
  const page = pageOf(selection ? selected : shown)
  if (!page && !selection) return undefined
  return { ...(page && { page }), ...(selection && { selection }) }
}

/** Reads the web for a run, and does for it what every run about a workspace can have done. */
export function createBrowserContextToolExecutor({
  browserOrigin,
  workspaceOrigin,
}: {
  browserOrigin: BrowserToolOrigin
  workspaceOrigin?: ToolCallOrigin
}): ToolExecutor {
  return (toolName, args, options) => {
    const { signal } = options
    if (toolName === 'browser_read_page_context')
      return readBrowserPageContext({ args, origin: browserOrigin, signal })
    if (toolName === 'browser_read_selection') return readBrowserSelection({ origin: browserOrigin, signal })
    return workspaceOrigin
      ? createWorkspaceToolExecutor(workspaceOrigin)(toolName, args, options)
      : toolFailure(`Unsupported browser-context tool: ${toolName}`)
  }
}

type Scope = 'article' | 'controls'

function scopeOf(args: unknown): Scope | undefined {
  if (typeof args !== 'object' || args === null || Object.keys(args).join() !== 'scope') return undefined
  const { scope } = args as { scope: unknown }
  return scope === 'article' || scope === 'controls' ? scope : undefined
}

const PAGE_READ_CANCELLED = 'Browser page-context read was cancelled.'

export async function readBrowserPageContext({
  args,
  origin: { page },
  signal,
}: {
  args: unknown
  origin: BrowserToolOrigin
  signal: AbortSignal
}): Promise<ToolResult> {
  const scope = scopeOf(args)
  if (!scope) return toolFailure('Invalid browser page-context arguments.')
  if (signal.aborted) return toolFailure(PAGE_READ_CANCELLED)
  if (!page) {
    return toolFailure(
      'No live browser page is attached to this Agent turn. The persisted selection is still available.',
    )
  }
  const read = await window.browser.getPageContext(page.tabId, page.pageReadIdentity).catch(() => null)
  if (signal.aborted) return toolFailure(PAGE_READ_CANCELLED)
  if (!read) {
    return toolFailure(
      'The attached browser page changed, is loading, or no longer exposes readable context.',
    )
  }
  const { context, pageLocation, pageTitle } = read
  const common = { headings: context.headings, pageLocation, ...(pageTitle && { pageTitle }) }
  if (scope === 'controls') {
    return toolSuccess(
      { ...common, interactiveElements: context.interactiveElements },
      'Read visible link and control context from the attached browser page.',
    )
  }
  const { visibleText } = context
  return toolSuccess(
    { ...common, interactiveElements: [], ...(visibleText && { visibleText }) },
    'Read bounded article context from the attached browser page.',
  )
}

export function readBrowserSelection({
  origin: { selection },
  signal,
}: {
  origin: BrowserToolOrigin
  signal: AbortSignal
}): ToolResult {
  if (signal.aborted) return toolFailure('Browser selection read was cancelled.')
  if (!selection) return toolFailure('No browser selection was attached to this Agent turn.')
  const { anchor, element, pageLocation, pageTitle, text } = selection
  return toolSuccess(
    {
      ...(anchor && { anchor }),
      ...(element && { element }),
      ...(pageLocation && { pageLocation }),
      ...(pageTitle && { pageTitle }),
      text,
    },
    'Read the user-selected browser quote and source details.',
  )
}
