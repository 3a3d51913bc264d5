/*
 * Renders one agent as a menu row that either leads to setup or folds out the agent's models. The
 * row first works out from the chat controls and the driver whether the agent is selected, locked,
 * in need of a key or disabled, and its look and behaviour follow from those flags. Choosing the
 * row leads to onConfigure, to onChoose without a model, or to onToggle; choosing a model leads to
 * onChoose with its id. Whether the row is expanded is the parent's state, so nothing is
 * remembered here.
 */
import { CheckIcon, ChevronDownIcon } from 'lucide-react'
import { takesKey } from '../../../shared/agent-drivers.ts'
import type { AgentDriverOption } from '../../agents/agent-choice.ts'
import { driverAvailabilityBadge, findSelectedModel } from '../../agents/agent-choice.ts'
import { claudeCredentialSummary } from '../../agents/claude-credential-summary.ts'
import { AgentSymbol } from '../../controls/agent-symbol.tsx'
import { cn } from '../../controls/cn.ts'
import { Collapsible, CollapsibleContent } from '../../controls/collapsible.tsx'
import { DropdownMenuGroup, DropdownMenuItem, DropdownMenuLabel } from '../../controls/dropdown-menu.tsx'
import type { ChatControls } from './use-chat-controls.ts'

export interface AgentRowProps {
  chat: ChatControls
  driver: AgentDriverOption
  isExpanded: boolean
  /** Without a model, the agent itself: it has to be set up first. */
  onChoose: (model?: string) => void
  /** Claude runs on a key, too. */
  onConfigure: () => void
  onToggle: () => void
}

/** One agent of the menu, with its models below it while it is expanded. */
export function AgentRow({ chat, driver, isExpanded, onChoose, onConfigure, onToggle }: AgentRowProps) {
  const { driverSelectionDisabled, modelCatalogs, selectedDriverId, selectedModel } = chat
  const isSelected = driver.id === selectedDriverId
  // While selection is disabled, the other agents are locked, their models included. The selected
  // agent's row stays usable, so its model can still be changed.
  const isLocked = driverSelectionDisabled && !isSelected
  const catalog = modelCatalogs.find(({ driverId }) => driverId === driver.id)
  const badge = driverAvailabilityBadge(catalog, driver)
  // Only an explicit false counts: without a status needsKey is false, and the row falls back on
  // driver.installed.
  const needsKey = takesKey(driver.id) && driver.status?.installed === false
  // A missing key doesn't disable the row, since choosing it is the way to enter one. A lock does
  // so even then.
  const isDisabled = (!driver.installed && !needsKey) || isLocked
  // Goes onto the symbol, the name and the chevron separately; the blocked badge is left out and
  // keeps its full strength.
  const pale = isDisabled || (badge.kind === 'blocked' && !needsKey) ? 'opacity-50' : undefined
  // False or undefined when this isn't the selected agent or its model isn't found. No model id
  // equals either, so no model is checked.
  const selectedId = isSelected && findSelectedModel(modelCatalogs, driver.id, selectedModel)?.id
  return (
    <Collapsible open={isExpanded}>
      <DropdownMenuItem
        aria-expanded={isExpanded}
        // Why it can't be chosen has to be read.
        className="data-[disabled]:opacity-100"
        disabled={isDisabled}
        onSelect={event => {
          // The order matters: a missing key is dealt with before a login or an update, and the
          // models unfold only when none of the three is due.
          if (needsKey) return onConfigure()
          if (driver.loginRequired || driver.updateRequired) return onChoose()
          // Cancelling the event keeps the menu open; otherwise the unfolded models would vanish
          // with it.
          event.preventDefault()
          onToggle()
        }}
      >
        <AgentSymbol className={pale} driverId={driver.id} />
        <span className={cn('min-w-0 flex-1 truncate', pale)}>
          {driver.name}
          {needsKey && (
            <span className="block truncate text-muted-foreground text-xs">
              {claudeCredentialSummary(driver.status, driver.description)}
            </span>
          )}
        </span>
        {badge.kind === 'blocked' && !needsKey && (
          <span className="text-muted-foreground text-xs">{badge.label}</span>
        )}
        {!needsKey && (
          <ChevronDownIcon
            className={cn('size-3.5 transition-transform', isExpanded && 'rotate-180', pale)}
          />
        )}
      </DropdownMenuItem>
      <CollapsibleContent>
        <DropdownMenuGroup aria-label={`${driver.name} models`}>
          {badge.kind === 'unverified' && (
            <DropdownMenuLabel className="pl-8">{badge.label}</DropdownMenuLabel>
          )}
          {catalog?.models.map(({ displayName, id }) => (
            <DropdownMenuItem
              key={id}
              aria-checked={id === selectedId}
              className="pl-8"
              disabled={isLocked}
              role="menuitemradio"
              onSelect={() => onChoose(id)}
            >
              <span className="min-w-0 flex-1 truncate">{displayName}</span>
              {id === selectedId && <CheckIcon />}
            </DropdownMenuItem>
          ))}
          {!catalog?.models.length && (
            <DropdownMenuItem disabled className="pl-8">
              No models available
            </DropdownMenuItem>
          )}
          {(driver.status?.hasStoredCredential || driver.status?.configurationError) && (
            <DropdownMenuItem className="pl-8" onSelect={onConfigure}>
              API key…
            </DropdownMenuItem>
          )}
        </DropdownMenuGroup>
      </CollapsibleContent>
    </Collapsible>
  )
}
