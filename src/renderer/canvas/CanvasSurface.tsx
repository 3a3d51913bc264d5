import { type KeyboardEvent, useState } from 'react'
import { Spinner } from '../controls/spinner.tsx'
import { LoadFailure, SaveFailure } from '../surface/ResourceFailure.tsx'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { useResource } from '../surface/use-resource.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { CanvasStage } from './CanvasStage.tsx'
import { CanvasSession } from './canvas-session.ts'

/** Plain keys pressed in a menu or popover belong to it; the kit would take them for tools, or delete what is selected. */
function keepOverlayKeys(event: KeyboardEvent): void {
  const isInOverlay = event.target instanceof Element && event.target.closest('[data-slot$="-content"]')
  if (isInOverlay && !event.ctrlKey && !event.metaKey) event.stopPropagation()
}

/** A Task of kind `canvas`, or a `.canvas` file that is looked at. */
export function CanvasSurface({ active, tab }: Pick<SurfaceProps, 'active' | 'tab'>) {
  const [session] = useState(() => new CanvasSession(tab))
  const { status } = useResource(session.resource, { active, tab })
  const [wasReady, setWasReady] = useState(false)
  if (status === 'ready' && !wasReady) setWasReady(true)

  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <SaveFailure session={session.resource} />
      {status === 'error' ? (
        <LoadFailure session={session.resource} />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps keys from going further
        <div
          aria-busy={status === 'loading'}
          className="canvas-stage relative min-h-0 flex-1"
          inert={status === 'loading'}
          onKeyDown={keepOverlayKeys}
        >
          {wasReady ? (
            <CanvasStage active={active} session={session} tab={tab} />
          ) : (
            <div className="absolute inset-0 flex animate-fade-in items-center justify-center text-muted-foreground [animation-delay:300ms] [animation-fill-mode:both]">
              <Spinner aria-label="Loading canvas" />
            </div>
          )}
        </div>
      )}
    </>
  )
}
