/*
 * Lets the user turn usage data collection on or off and reset the device ID. The stored setting
 * is loaded once on mount, and both controls stay disabled until that has settled. Each change
 * then goes through save, which runs the steps one after another in a shared queue and puts their
 * result into a single message line below the card.
 */
import { useEffect, useId, useState } from 'react'
import { SerialQueue } from '../../shared/queue.ts'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { Switch } from '../controls/switch.tsx'
import { SettingsRow, SettingsSection } from './SettingsRow.tsx'

export function UsageDataSection() {
  const switchId = useId()
  // The last setting that main storage reported. The switch shows it whenever no choice is
  // pending.
  const [isStored, setStored] = useState(false)
  /** What the user has chosen, until that is stored or has failed. */
  const [chosen, setChosen] = useState<boolean>()
  const [isLoading, setLoading] = useState(true)
  const [message, setMessage] = useState<string>()
  // The initializer function makes one queue for the life of the component; a queue made on each
  // render would not keep the steps in order.
  const [steps] = useState(() => new SerialQueue())

  useEffect(() => {
    let isCurrent = true
    ipc.client.telemetry
      .getState()
      .then(
        state => isCurrent && setStored(state.collectionEnabled),
        () => isCurrent && setMessage('Could not load usage data collection settings.'),
      )
      .finally(() => isCurrent && setLoading(false))
    return () => {
      isCurrent = false
    }
  }, [])

  // A step resolves with the text to show, or undefined for none; a rejected step shows the
  // failure text instead.
  async function save(step: () => Promise<string | undefined>, failure: string) {
    setMessage(undefined)
    setMessage(await steps.run(step).catch(() => failure))
    // With on and then off clicked quickly, the first step to finish finds the second still queued
    // and keeps the choice, so the switch doesn't jump back to on.
    if (steps.isEmpty) setChosen(undefined)
  }

  // The switch moves at once through the choice. If storing fails and nothing else is queued,
  // clearing the choice takes it back to the stored value.
  function choose(enabled: boolean) {
    setChosen(enabled)
    return save(async () => {
      setStored(await ipc.client.telemetry.setEnabled({ enabled }))
      return undefined
    }, 'Could not save usage data collection settings.')
  }

  const reset = () =>
    save(async () => {
      await ipc.client.telemetry.resetInstallId()
      return 'Your device ID has been reset. Your signed-in account remains associated with usage data.'
    }, 'Could not reset the device ID.')

  return (
    <>
      <SettingsSection description="Control usage data collection." heading="Usage data">
        <SettingsRow
          controlId={switchId}
          description="Send feature usage linked to your account when signed in. It does not include workspace content, file paths, or credentials."
          label="Usage data collection"
        >
          <Switch checked={chosen ?? isStored} disabled={isLoading} id={switchId} onCheckedChange={choose} />
        </SettingsRow>
        <SettingsRow
          description="Generate a new device ID. Your signed-in account remains associated with usage data."
          label="Reset device ID"
        >
          <Button aria-label="Reset device ID" disabled={isLoading} variant="outline" onClick={reset}>
            Reset
          </Button>
        </SettingsRow>
      </SettingsSection>
      <p aria-live="polite" className="-mt-5 mb-7 px-1 text-muted-foreground text-xs empty:hidden">
        {message}
      </p>
    </>
  )
}
