/*
 * Draws the logo of an agent: the driver's id leads to the icon name of its product, and that to a
 * component in a table.
 */
import type { ComponentProps, ReactNode } from 'react'
import { AGENT_DRIVERS, type AgentDriverId, type AgentIcon } from '../../shared/agent-drivers.ts'
import { BrandLogo } from './brand-logo.tsx'
import { cn } from './cn.ts'
import { CompanyMark } from './company-mark.tsx'

/**
 * The Record has to name each AgentIcon, so a new one without a mark fails the type check.
 */
const MARKS: Readonly<Record<AgentIcon, (props: ComponentProps<'svg'>) => ReactNode>> = {
  claude: props => <CompanyMark company="claude" {...props} />,
  codex: props => <CompanyMark company="openai" {...props} />,
  corvana: props => <BrandLogo aria-hidden {...props} />,
}

/** The mark of an agent, beside its name. */
export function AgentSymbol({ className, driverId }: { className?: string; driverId: AgentDriverId }) {
  const Mark = MARKS[AGENT_DRIVERS[driverId].product.icon]
  return <Mark className={cn('size-4 shrink-0', className)} />
}
