import type { ContextItem } from './context-item.ts'

/** The block that stands in front of a message and tells the agent its context. */

const CONTEXT_TAG = 'workspace-context'

/** What goes between tags comes from titles, pages and selections: none of it may end them. */
export function escapeContextTag(text: string, tag: string): string {
  return text.replaceAll(`<${tag}>`, `&lt;${tag}&gt;`).replaceAll(`</${tag}>`, `&lt;/${tag}&gt;`)
}

export function composeWorkspaceContextBlock(items: readonly ContextItem[]): string {
  if (items.length === 0) return ''
  const entries = items.map(({ label, text }, index) =>
    escapeContextTag(`${index + 1}. ${label}\n${text}`, CONTEXT_TAG),
  )
  return [`<${CONTEXT_TAG}>`, ...entries, `</${CONTEXT_TAG}>`, ''].join('\n')
}

/** Tells Codex where the user's own words begin. */
export const CODEX_REQUEST_HEADING = '## My request for Codex:'

export function stripCodexRequestHeading(text: string): string {
  const heading = text.lastIndexOf(CODEX_REQUEST_HEADING)
  return heading === -1 ? text : text.slice(heading + CODEX_REQUEST_HEADING.length).trimStart()
}
