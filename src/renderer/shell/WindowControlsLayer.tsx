import { MinusIcon, SquareIcon, XIcon } from 'lucide-react'
import { useEffect, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { ipc } from '../base/ipc.ts'

const WIDTH = 3 * 40

/** Minimise, maximise and close, on platforms where the window has no buttons of its own. */
export function WindowControlsLayer() {
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    ipc.client.app.currentPlatform().then(
      platform => setShown(platform !== 'darwin'),
      () => undefined,
    )
  }, [])
  useLayoutEffect(() => {
    // What stands in the same row ends before them.
    document.documentElement.style.setProperty('--window-controls-width', `${isShown ? WIDTH : 0}px`)
  }, [isShown])
  if (!isShown) return null
  const buttons = [
    { act: () => ipc.client.window.minimizeWindow(), icon: MinusIcon, label: 'Minimize' },
    { act: () => ipc.client.window.maximizeWindow(), icon: SquareIcon, label: 'Maximize' },
    { act: () => ipc.client.window.closeWindow(), icon: XIcon, label: 'Close' },
  ]
  // At the page's end: a strip that moves the window takes the presses of whatever comes before it.
  return createPortal(
    <div className="fixed top-0 right-0 z-40 flex h-(--workspace-header-height) [app-region:no-drag]">
      {buttons.map(({ act, icon: Icon, label }) => (
        <button
          key={label}
          type="button"
          aria-label={label}
          className="focus-ring-inset flex w-10 items-center justify-center text-muted-foreground transition-colors duration-100 last:hover:bg-destructive last:hover:text-destructive-foreground hover:bg-accent hover:text-foreground"
          onClick={() => act().catch(() => undefined)}
        >
          <Icon aria-hidden className="size-3.5" />
        </button>
      ))}
    </div>,
    document.body,
  )
}
