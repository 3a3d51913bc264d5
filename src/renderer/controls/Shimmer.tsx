import type { ReactNode } from 'react'
import './shimmer.css'

/** A text with a light that runs over it: something is under way. */
export function Shimmer({ children }: { children: ReactNode }) {
  return <span className="shimmer-text">{children}</span>
}
