import { type KeyboardEvent, useState } from 'react'
import { Spinner } from '../controls/spinner.tsx'
import { LoadFailure, SaveFailure } from '../surface/ResourceFailure.tsx'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { useResource } from '../surface/use-resource.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { CanvasStage } from './CanvasStage.tsx'
import { CanvasSession } from './canvas-session.ts'

/** Menus and popovers, and the bars and panels around the drawing. */
const CONTROLS = '[data-slot$="-content"], .canvas-element-toolbar, .canvas-properties'

/**
 * Plain keys pressed in a control belong to it. The kit would take them for tools, move what is selected with the
 * arrows, or delete it.
 */
function isForControl({ ctrlKey, metaKey, target }: KeyboardEvent): boolean {
  const isInControl = target instanceof Element && target.closest(CONTROLS) !== null
  return isInControl && !ctrlKey && !metaKey
}

/** A Task of kind `canvas`, or a `.canvas` file that is looked at. */
export function CanvasSurface({ active, tab }: Pick<SurfaceProps, 'active' | 'tab'>) {
  const [session] = useState(() => new CanvasSession(tab))
  const keep = (event: KeyboardEvent) => {
    if (isForControl(event)) event.stopPropagation()
  }
  const markAsHandled = (event: KeyboardEvent) => {
    if (isForControl(event)) session.editor?.markEventAsHandled(event)
  }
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
          onKeyDown={keep}
          onKeyDownCapture={markAsHandled}
          // The kit acts on some keys, such as Tab and Enter, only when they are let go.
          onKeyUp={keep}
          onKeyUpCapture={markAsHandled}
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
