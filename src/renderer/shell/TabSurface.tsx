import { Component, memo, type ReactNode, Suspense } from 'react'
import { trackTaskOpenFailed } from '../base/analytics.ts'
import { Button } from '../controls/button.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { FailurePlace } from '../surface/FailurePlace.tsx'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { SURFACES } from './surfaces.ts'

/** The surface of one Task, by its kind. It is drawn again only for its own Task: many may be mounted. */
export const TabSurface = memo(function TabSurface(props: SurfaceProps) {
  const Surface = SURFACES[props.tab.kind].component
  return (
    <SurfaceBoundary tab={props.tab}>
      <Suspense fallback={<LoadingSurface tab={props.tab} />}>
        <Surface {...props} />
      </Suspense>
    </SurfaceBoundary>
  )
})

function LoadingSurface({ tab }: Pick<SurfaceProps, 'tab'>) {
  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <div className="flex flex-1 items-center justify-center text-muted-foreground">
        <Spinner />
      </div>
    </>
  )
}

/** A surface that fails takes only its own Task down. */
class SurfaceBoundary extends Component<
  { children: ReactNode; tab: SurfaceProps['tab'] },
  { failed: boolean }
> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown): void {
    console.error('[renderer-error]', error)
    trackTaskOpenFailed(this.props.tab.kind, error)
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children
    return (
      <>
        <WorkspaceTabHeader tab={this.props.tab} />
        <FailurePlace className="gap-1">
          <p className="font-medium">This Task could not be shown</p>
          <p className="text-muted-foreground">Your other Tasks are not affected.</p>
          <Button className="mt-3" variant="outline" onClick={() => this.setState({ failed: false })}>
            Try again
          </Button>
        </FailurePlace>
      </>
    )
  }
}
