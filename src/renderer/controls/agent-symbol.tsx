import type { IconType } from 'react-icons'
import { RiClaudeFill, RiOpenaiFill } from 'react-icons/ri'
import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import { BrandLogo } from './brand-logo.tsx'
import { cn } from './cn.ts'

const SYMBOLS: Record<AgentDriverId, IconType | typeof BrandLogo> = {
  codex: RiOpenaiFill,
  'claude-code': RiClaudeFill,
  pi: BrandLogo,
}

/** The mark of an agent, beside its name. Nothing for an agent that has none. */
export function AgentSymbol({ className, driverId }: { className?: string; driverId: AgentDriverId }) {
  const Mark = SYMBOLS[driverId]
  return Mark ? <Mark aria-hidden className={cn('size-4 shrink-0', className)} /> : null
}
