import { createElement, lazy } from 'react'
import type { SurfaceProps } from '../shell/index.ts'

/** What other surfaces use of documents. Nothing here loads the editor kit before it is needed. */

const LoadedSurface = lazy(async () => ({
  default: (await import('./DocumentSurface.tsx')).DocumentSurface,
}))

export function DocumentSurface(props: SurfaceProps) {
  return createElement(LoadedSurface, props)
}

/** The schema, the Markdown reader and writer, and the rules on blocks. */
export const loadDocumentKit = () => import('./document-kit.ts')

export { isAllowedLinkAddress } from './link-address.ts'
export * from './link-preview.ts'
export * from './media-url.tsx'
