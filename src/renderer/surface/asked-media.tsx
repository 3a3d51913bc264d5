import { createContext, type ReactNode, use, useReducer } from 'react'
import { Button } from '../controls/button.tsx'

/**
 * Decides for what may come from a stranger which addresses of the web are asked for: each tells him who looks at it.
 * Without one, as in the user's own notes and tables, pictures of the web show at once.
 */
export interface WebMediaGate {
  allowLoading: (address: string) => void
  mayLoad: (address: string) => boolean
}

const GateContext = createContext<WebMediaGate | undefined>(undefined)

export function WebMediaGateProvider({ children, gate }: { children: ReactNode; gate: WebMediaGate }) {
  return <GateContext value={gate}>{children}</GateContext>
}

export function useMayLoad(address: string): boolean {
  return use(GateContext)?.mayLoad(address) ?? true
}

/** A picture, a video or a sound, or the question in its place. */
export function AskedMedia({ address, children }: { address: string; children: ReactNode }) {
  const gate = use(GateContext)
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  if (!gate || gate.mayLoad(address)) return children
  const load = () => {
    gate.allowLoading(address)
    drawAgain()
  }
  return (
    <Button
      className="max-w-full"
      contentEditable={false}
      size="sm"
      title={address}
      variant="outline"
      onClick={event => {
        event.stopPropagation()
        load()
      }}
    >
      <span className="truncate">Load from {URL.parse(address)?.host || 'the web'}</span>
    </Button>
  )
}
