/*
 * Switches between the browser settings and the history view, and keeps the state of both here, so
 * entries and search text survive the change. The history is loaded once when the page mounts, not
 * when the view opens. Clearing waits for its call before the list is emptied, whereas removing
 * one page changes the list first and puts it back on failure. `status` is drawn only among the
 * settings, so a failure in the history view is read on the way back.
 */
import { useEffect, useState } from 'react'
import type { BrowserHistoryEntry } from '../../shared/browser-records.ts'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { Switch } from '../controls/switch.tsx'
import { BrowsingHistoryView } from './BrowsingHistoryView.tsx'
import { SettingsHeader, SettingsRow, SettingsSection } from './SettingsRow.tsx'

/** How web links open, and what the built-in browser has kept. */
export function BrowserSettingsPage() {
  // Three states: undefined until the history is first opened, true while it is open, false after
  // coming back. Only false gives "Manage" the focus, so opening the settings page doesn't pull
  // the keyboard there.
  const [isHistoryOpen, setHistoryOpen] = useState<boolean>()
  const [entries, setEntries] = useState<readonly BrowserHistoryEntry[]>([])
  const [query, setQuery] = useState('')
  const [isLoading, setLoading] = useState(true)
  const [isClearingData, setClearingData] = useState(false)
  const [isClearingHistory, setClearingHistory] = useState(false)
  const [status, setStatus] = useState<string>()

  // A failed load is only logged and leaves the list empty. `finally` ends the loading state
  // either way, or the view would be told forever that it is still loading.
  useEffect(() => {
    ipc.client.browser
      .listHistory({})
      .then(setEntries, error => console.warn('The browser history could not be loaded.', error))
      .finally(() => setLoading(false))
  }, [])

  async function clearData() {
    setClearingData(true)
    setStatus(undefined)
    try {
      await ipc.client.browser.clearBrowsingData()
      // The history is part of what was cleared, so the list here is emptied too, without loading
      // it again.
      setEntries([])
      setStatus('Browsing data cleared. Sites will ask you to sign in again.')
    } catch (error) {
      console.warn('The browsing data could not be cleared.', error)
      setStatus('Could not clear browsing data. Please try again.')
    } finally {
      setClearingData(false)
    }
  }

  // Success sets no message, as the emptied list shows it. On failure the entries stay as they
  // were.
  async function clearHistory() {
    setClearingHistory(true)
    try {
      await ipc.client.browser.clearHistory()
      setEntries([])
    } catch (error) {
      console.warn('The browser history could not be cleared.', error)
      setStatus('Could not clear history. Please try again.')
    } finally {
      setClearingHistory(false)
    }
  }

  async function removeEntry(url: string) {
    // The page disappears before the call is made, together with any other entry of the same
    // address. `entries` still names the list from before the click, as setting state doesn't
    // change the constant of this render.
    setEntries(entries.filter(entry => entry.url !== url))
    try {
      await ipc.client.browser.removeHistoryEntry({ url })
    } catch (error) {
      console.warn('A page could not be removed from the browser history.', error)
      // Puts back that earlier list, so the page returns to its old position.
      setEntries(entries)
      setStatus('Could not remove that page. Please try again.')
    }
  }

  // This early return has to stay below the hooks, because React needs them to be called in the
  // same order on each render.
  if (isHistoryOpen) {
    return (
      <BrowsingHistoryView
        clearingHistory={isClearingHistory}
        entries={entries}
        loading={isLoading}
        query={query}
        onBack={() => setHistoryOpen(false)}
        onClearHistory={() => void clearHistory()}
        onQueryChange={setQuery}
        onRemoveEntry={url => void removeEntry(url)}
      />
    )
  }
  return (
    <>
      <SettingsHeader title="Browser" />
      <SettingsSection heading="Links">
        <SettingsRow
          controlId="open-web-links"
          description="Web links open as browser tabs in this workspace. Mail and phone links go to your system apps, and file or script links are blocked."
          label="Open web links in Corvana"
        >
          <Switch checked disabled aria-label="Open web links in Corvana" id="open-web-links" />
        </SettingsRow>
      </SettingsSection>
      <SettingsSection heading="Browsing data">
        <SettingsRow
          description="Removes saved sign-ins, cookies, cached files, and history from the built-in browser."
          label="Clear browsing data"
        >
          <Button disabled={isClearingData} variant="outline" onClick={() => void clearData()}>
            {isClearingData && <Spinner aria-hidden />}
            Clear browsing data
          </Button>
        </SettingsRow>
        <SettingsRow
          description="View and manage the pages you opened in the built-in browser."
          label="History"
        >
          {/* Whoever comes back from there goes on here. */}
          <Button autoFocus={isHistoryOpen === false} variant="outline" onClick={() => setHistoryOpen(true)}>
            Manage
          </Button>
        </SettingsRow>
      </SettingsSection>
      <p aria-live="polite" className="-mt-5 text-muted-foreground text-xs" role="status">
        {status}
      </p>
    </>
  )
}
