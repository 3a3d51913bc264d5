import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import { BrandLogo } from './brand-logo.tsx'
import { cn } from './cn.ts'
import { type Company, CompanyMark } from './company-mark.tsx'

const COMPANIES: Partial<Record<AgentDriverId, Company>> = { codex: 'openai', 'claude-code': 'claude' }

/** The mark of an agent, beside its name. */
export function AgentSymbol({ className, driverId }: { className?: string; driverId: AgentDriverId }) {
  const company = COMPANIES[driverId]
  const look = cn('size-4 shrink-0', className)
  return company ? (
    <CompanyMark className={look} company={company} />
  ) : (
    <BrandLogo aria-hidden className={look} />
  )
}
