import { type CSSProperties, createContext, type ReactNode, useContext } from 'react'

const PortalContainerContext = createContext<HTMLElement | null>(null)

export interface PortalContainerProviderProps {
  children?: ReactNode
  /** The box that overlays open in. It must be the positioning reference of what it holds. */
  container: HTMLElement | null
}

/** Overlay controls below open inside the given box instead of over the whole window. */
export function PortalContainerProvider({ children, container }: PortalContainerProviderProps) {
  return <PortalContainerContext value={container}>{children}</PortalContainerContext>
}

export function usePortalContainer(): HTMLElement | null {
  return useContext(PortalContainerContext)
}

export type PortalTarget = Element | DocumentFragment | null

/** Where an overlay attaches: its own `container`, else the box around it, else (undefined) the page. */
export function usePortalTarget(container?: PortalTarget): PortalTarget | undefined {
  const surrounding = usePortalContainer()
  return container ?? surrounding ?? undefined
}

export interface OverlayPlacement {
  className: 'absolute' | 'fixed'
  style: CSSProperties | undefined
}

/**
 * Places an overlay against the box around it, or against the window when there is none. A box that is
 * scrolled shows the overlay where the user is looking, not at its beginning.
 */
export function useOverlayPlacement(): OverlayPlacement {
  const container = usePortalContainer()
  if (!container) return { className: 'fixed', style: undefined }
  const { scrollLeft, scrollTop } = container
  if (scrollLeft === 0 && scrollTop === 0) return { className: 'absolute', style: undefined }
  return {
    className: 'absolute',
    style: { top: scrollTop, bottom: -scrollTop, left: scrollLeft, right: -scrollLeft },
  }
}
