import { useEffect, useId, useState } from 'react'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { Switch } from '../controls/switch.tsx'
import { SettingsRow, SettingsSection } from './SettingsRow.tsx'

export function UsageDataSection() {
  const switchId = useId()
  const [isEnabled, setEnabled] = useState(false)
  const [isBusy, setBusy] = useState(true)
  const [message, setMessage] = useState<string>()

  useEffect(() => {
    let isCurrent = true
    ipc.client.telemetry
      .getState()
      .then(
        state => isCurrent && setEnabled(state.collectionEnabled),
        () => isCurrent && setMessage('Could not load usage data collection settings.'),
      )
      .finally(() => isCurrent && setBusy(false))
    return () => {
      isCurrent = false
    }
  }, [])

  async function save(step: () => Promise<string | undefined>, failure: string) {
    setBusy(true)
    setMessage(undefined)
    setMessage(await step().catch(() => failure))
    setBusy(false)
  }

  const choose = (enabled: boolean) =>
    save(async () => {
      setEnabled(await ipc.client.telemetry.setEnabled({ enabled }))
      return undefined
    }, 'Could not save usage data collection settings.')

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
          <Switch checked={isEnabled} disabled={isBusy} id={switchId} onCheckedChange={choose} />
        </SettingsRow>
        <SettingsRow
          description="Generate a new device ID. Your signed-in account remains associated with usage data."
          label="Reset device ID"
        >
          <Button aria-label="Reset device ID" disabled={isBusy} variant="outline" onClick={reset}>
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
