import { useCallback, useEffect, useRef, useState } from 'react'
import { taskAgeMs } from '../../shared/tasks/task-model.ts'
import { giveKeyboard } from '../base/keyboard.ts'
import { logFailure } from '../base/log-failure.ts'
import { useStoreValue } from '../base/value-store.ts'
import { onWindowEvent } from '../base/window-events.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { UnbegunTask } from '../surface/UnbegunTask.tsx'
import { useOffersFocus } from '../surface/use-offers-focus.ts'
import { markBegunOnThisComputer, useBegunOnThisComputer } from '../tasks/begun-tasks.ts'
import { DEFAULT_BROWSER_HOME_URL } from '../tasks/web-search-sources.ts'
import { workspaceCovered } from '../workspace/workspace-route.ts'
import { BrowserToolbar } from './BrowserToolbar.tsx'
import { LoadErrorPage } from './LoadErrorPage.tsx'
import { PagePlace } from './PagePlace.tsx'
import { addressForText } from './typed-text.ts'
import { usePageSelection } from './use-page-selection.ts'
import { browserStartUrl, webPages } from './web-pages.ts'

/** A web page with its toolbar. The page itself lies over the place that is left free for it here. */
export function BrowserSurface({ active, tab }: SurfaceProps) {
  const { id: tabId, projectId } = tab
  const isBegun = useBegunOnThisComputer(tabId)
  const isCovered = useStoreValue(workspaceCovered)
  const page = useStoreValue(webPages, pages => pages.get(tabId))
  const field = useRef<HTMLInputElement>(null)
  const startUrl = browserStartUrl(tab.url)
  const url = page?.url || startUrl
  const loadError = page?.loadError
  usePageSelection(tabId, active && !isCovered, page?.pageReadIdentity)

  const focusField = useCallback(() => {
    field.current?.focus()
    field.current?.select()
  }, [])
  // Who has just asked for an empty page types where to go.
  const [isEmpty, setEmpty] = useState(
    active && tab.url === DEFAULT_BROWSER_HOME_URL && taskAgeMs(tab) < performance.now(),
  )
  if (isEmpty && !active) setEmpty(false)
  useOffersFocus(tabId, active && isEmpty, { element: () => field.current, focus: focusField })
  useEffect(() => {
    if (!active) return
    return onWindowEvent('corvana:browser-address-focus', focusField)
  }, [active, focusField])

  /** Unless he has turned to something else by now. */
  const goOnInPage = () => {
    if (document.activeElement === document.body) giveKeyboard(tabId)
  }
  const open = (address: string) => {
    setEmpty(false)
    // First, so that the Task's stored address isn't loaded on the way.
    const created = window.browser.create(tabId, address, { projectId })
    const opened = Promise.all([created, window.browser.navigate(tabId, address)])
    logFailure('Failed to open the address.', opened.then(goOnInPage))
    markBegunOnThisComputer(tabId)
  }

  return (
    <>
      <BrowserToolbar
        field={field}
        isLoading={page?.isLoading ?? false}
        page={page}
        url={url}
        onSubmit={text => open(addressForText(text))}
      />
      <PagePlace
        faviconUrl={tab.faviconUrl}
        isShown={active && isBegun && !isCovered && !loadError}
        projectId={projectId}
        tabId={tabId}
        takesKeyboard={active && isBegun && !isEmpty}
        url={startUrl}
      >
        {!isBegun && (
          <UnbegunTask
            action="Open page"
            active={active}
            tab={tab}
            text="This page hasn't been opened on this computer yet."
          />
        )}
        {isBegun && loadError && (
          <LoadErrorPage
            error={loadError}
            onEditAddress={focusField}
            onRetry={() => open(loadError.url || url)}
          />
        )}
      </PagePlace>
    </>
  )
}
