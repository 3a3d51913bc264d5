import { type MouseEvent, type ReactNode, useState } from 'react'
import { PortalContainerProvider } from '../../controls/portal-container.tsx'
import { TooltipProvider } from '../../controls/tooltip.tsx'

/** The frame that an entry is shown in. What opens in it stays in it. */
export function RegistryPreviewBox({ children }: { children: ReactNode }) {
  const [box, setBox] = useState<HTMLElement | null>(null)
  return (
    // `contain` makes it the window of what is positioned `fixed` in it.
    <div
      ref={setBox}
      data-testid="registry-preview"
      className="relative flex min-h-[420px] w-full items-center justify-center overflow-hidden rounded-lg border bg-muted/40 p-6 contain-[layout_paint]"
      onClickCapture={leadNowhere}
    >
      {box && (
        <PortalContainerProvider container={box}>
          <TooltipProvider>{children}</TooltipProvider>
        </PortalContainerProvider>
      )}
    </div>
  )
}

/** The links are samples, and the page has an address of its own. */
function leadNowhere(event: MouseEvent): void {
  if ((event.target as Element).closest('a')) event.preventDefault()
}
