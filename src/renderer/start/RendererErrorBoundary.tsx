import { Component, type ErrorInfo, type ReactNode } from 'react'
import { RouteErrorScreen } from './RouteErrorScreen.tsx'

interface State {
  failed: boolean
  error?: unknown
}

/** Catches what no view caught. It never resets: only reloading the page gives a state that can be trusted. */
export class RendererErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { failed: false }

  static getDerivedStateFromError(error: unknown): State {
    return { failed: true, error }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    console.error('[renderer-error]', error, info.componentStack)
  }

  override render(): ReactNode {
    return this.state.failed ? <RouteErrorScreen error={this.state.error} /> : this.props.children
  }
}
