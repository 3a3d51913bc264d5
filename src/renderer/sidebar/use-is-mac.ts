import { useEffect, useState } from 'react'
import { ipc } from '../base/ipc.ts'

/** False until the main process has said so. */
export function useIsMac(): boolean {
  const [isMac, setMac] = useState(false)
  useEffect(() => {
    ipc.client.app.currentPlatform().then(
      platform => setMac(platform === 'darwin'),
      () => undefined,
    )
  }, [])
  return isMac
}
