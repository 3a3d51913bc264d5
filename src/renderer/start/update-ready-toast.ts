import { ipc } from '../base/ipc.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'

/** Offers the restart once an update has been loaded: one toast a version, however often the state comes. */
export function subscribeUpdaterReadyToast(): () => void {
  return onWindowEvent('corvana:updater-state-change', ({ state, update }) => {
    if (state !== 'downloaded' || !update) return
    toast(`Version ${update.version} is ready`, {
      action: {
        label: 'Restart now',
        onClick: () => void ipc.client.updater.quitAndInstall().catch(() => undefined),
      },
      cancel: { label: 'Later', onClick: () => undefined },
      className: 'corvana-updater-ready-toast',
      description: 'Restart Corvana to finish updating.',
      duration: 12_000,
      id: `updater-ready-${update.version}`,
    })
  })
}
