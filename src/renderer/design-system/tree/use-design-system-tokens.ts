import { useEffect, useState } from 'react'
import type { TokenValues } from '../../../shared/design-system/design-system-document.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { ipc } from '../../base/ipc.ts'
import { onWindowEvent } from '../../base/window-events.ts'
import { DESIGN_SYSTEM_TOKENS_EVENT, readRegistryTokens } from '../design-tokens.ts'
import { REGISTRY_THEME_TOKENS } from '../registry-data.ts'

/** The tokens of a design-system Task as they are now, also while somebody changes them; without the Task the theme's. */
export function useDesignSystemTokens(tabId: string, workspaceTabs: readonly WorkspaceTab[]): TokenValues {
  const [tokens, setTokens] = useState(REGISTRY_THEME_TOKENS)
  const task = workspaceTabs.find(({ id, kind }) => id === tabId && kind === 'design-system')
  const projectId = task?.projectId
  const isThere = task !== undefined

  useEffect(() => {
    if (!isThere || projectId === undefined) {
      setTokens(REGISTRY_THEME_TOKENS)
      return
    }
    let isCurrent = true
    const stopListening = onWindowEvent(DESIGN_SYSTEM_TOKENS_EVENT, detail => {
      if (detail.projectId === projectId && detail.tabId === tabId) {
        // What is being read is older than this.
        isCurrent = false
        setTokens(detail.tokenValues)
      }
    })
    ipc.client.canvasStorage
      .readTabData({ projectId, tabId })
      .then(stored => isCurrent && setTokens(readRegistryTokens(stored?.data)))
      // The colours that are there are better than none.
      .catch(error => console.warn('A design system could not be read.', error))
    return () => {
      isCurrent = false
      stopListening()
    }
  }, [isThere, projectId, tabId])
  return tokens
}
