/*
 * Shows the state of the updater as one settings row whose buttons start the next step. The status
 * comes from an initial query and from window events, and presentUpdate turns it, together with
 * the local postponed flag, into the texts and the buttons on offer. Clicks go through run or
 * move, which share one busy flag, so the card's buttons are disabled while a step is pending.
 */
import { useEffect, useState } from 'react'
import type { UpdaterStatus } from '../../shared/updater-status.ts'
import { ipc } from '../base/ipc.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { Button } from '../controls/button.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { SettingsRow, SettingsSection } from './SettingsRow.tsx'
import { presentUpdate, UPDATE_ACTION_LABELS } from './update-presentation.ts'

const MOVE_FAILED =
  'Couldn’t move Corvana automatically. Quit it, move it to Applications in Finder, then reopen it from there.'

/**
 * Keyed by the outcome of a move. 'moved' has no entry because move returns before the lookup.
 */
const MOVE_MESSAGES = {
  'already-installed':
    'Corvana is already in Applications. Quit it and reopen it from Finder, then try updating again.',
  busy: 'Another move is in progress. Finish that dialog before trying again.',
  cancelled: 'Move cancelled. You can try again, or quit Corvana and move it to Applications in Finder.',
  failed: MOVE_FAILED,
  unavailable: MOVE_FAILED,
}

/** Which version runs, and the one step that leads to a newer one. */
export function UpdatesCard() {
  // Undefined until the first answer or event arrives, and presentUpdate is called with that as
  // well.
  const [status, setStatus] = useState<UpdaterStatus>()
  const [isBusy, setBusy] = useState(false)
  // Kept in this component alone, so a click on Later is forgotten once the card unmounts.
  const [isPostponed, setPostponed] = useState(false)
  const [moveMessage, setMoveMessage] = useState<string>()

  useEffect(() => {
    let isCurrent = true
    // Subscribing comes before the query, so a change that happens while the query is under way
    // isn't missed.
    const stop = onWindowEvent('corvana:updater-state-change', setStatus)
    ipc.client.updater.status().then(
      // What was pushed meanwhile is newer.
      answer => isCurrent && setStatus(known => known ?? answer),
      () => undefined,
    )
    return () => {
      isCurrent = false
      stop()
    }
  }, [])

  // Shows the status that the operation resolves with. A rejection keeps the last known status,
  // and the buttons are released either way.
  async function run(operation: () => Promise<UpdaterStatus>) {
    setBusy(true)
    try {
      setStatus(await operation())
    } catch {
      // The updater tells by itself how it stands.
    }
    setBusy(false)
  }

  async function move() {
    setBusy(true)
    setMoveMessage(undefined)
    // A rejected call is turned into the outcome 'failed', so the lookup below finds a message for
    // it too. After 'moved' the busy flag stays set on purpose of the early return: the button
    // keeps its “Moving and reopening…” label until the application goes away.
    const outcome = await ipc.client.updater.moveToApplications({}).catch(() => 'failed' as const)
    // The application is about to reopen from its new place.
    if (outcome === 'moved') return
    setMoveMessage(MOVE_MESSAGES[outcome])
    setBusy(false)
  }

  const { action, canInstall, canMove, canPostpone, description, isLoading, pendingLabel, title } =
    presentUpdate(status, isPostponed)
  return (
    <SettingsSection description="Version information and application updates." heading="About Corvana">
      <SettingsRow
        description={
          <>
            {description}
            {canMove && moveMessage && (
              <span className="mt-1 block" role="status">
                {moveMessage}
              </span>
            )}
          </>
        }
        label={
          <>
            {isLoading && <Spinner aria-hidden />}
            {title}
          </>
        }
      >
        <div className="flex shrink-0 gap-2">
          {canMove && (
            <Button disabled={isBusy} variant="outline" onClick={move}>
              {isBusy ? 'Moving and reopening…' : 'Move to Applications and Reopen'}
            </Button>
          )}
          {canPostpone && (
            <Button disabled={isBusy} variant="ghost" onClick={() => setPostponed(true)}>
              Later
            </Button>
          )}
          {canInstall && (
            <Button disabled={isBusy} onClick={() => run(() => ipc.client.updater.quitAndInstall())}>
              Restart now
            </Button>
          )}
          {action && (
            <Button
              disabled={isBusy}
              variant={action === 'download' ? 'default' : 'outline'}
              onClick={() =>
                run(() =>
                  action === 'download'
                    ? ipc.client.updater.download()
                    : ipc.client.updater.checkForUpdate({ trigger: 'manual' }),
                )
              }
            >
              {UPDATE_ACTION_LABELS[action]}
            </Button>
          )}
          {pendingLabel && (
            <Button disabled variant="outline">
              {pendingLabel}
            </Button>
          )}
        </div>
      </SettingsRow>
    </SettingsSection>
  )
}
