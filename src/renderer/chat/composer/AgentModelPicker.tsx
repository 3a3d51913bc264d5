import { CheckIcon, ChevronDownIcon } from 'lucide-react'
import { useState } from 'react'
import { AgentSymbol } from '../../controls/agent-symbol.tsx'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Collapsible, CollapsibleContent } from '../../controls/collapsible.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { ClaudeCredentialDialog, claudeCredentialSummary } from '../../settings/index.ts'
import { driverAvailabilityBadge, findSelectedModel, modelDisplayLabel } from '../agent-choice.ts'
import type { AgentDriverOption, ChatController } from '../types.ts'
import type { ChatControls } from './use-chat-controls.ts'

/** What every choice in the message box is given. */
export interface AgentChoiceProps {
  chat: ChatControls
  controller: ChatController
  /** Something was chosen: the user goes on writing. */
  onChosen: () => void
}

interface AgentModelPickerProps extends AgentChoiceProps {
  /** The selected agent was chosen again, because something is missing. */
  onSetUp: () => void
}

/** Who answers, and with which model. */
export function AgentModelPicker({ chat, controller, onChosen, onSetUp }: AgentModelPickerProps) {
  const { drivers, modelCatalogs, selectedDriverId, selectedModel } = chat
  const [expandedId, setExpandedId] = useState<string>()
  const [hasChosen, setHasChosen] = useState(false)
  const [configuresClaude, setConfiguresClaude] = useState(false)
  const label = modelDisplayLabel(modelCatalogs, selectedDriverId, selectedModel)
  const agentName = drivers.find(({ id }) => id === selectedDriverId)?.name ?? 'Agent'
  const changeOpen = (open: boolean) => {
    if (!open) return
    setExpandedId(selectedDriverId)
    setHasChosen(false)
    void controller.refreshAgents()
  }
  const refresh = () => void controller.refreshAgents()
  return (
    <>
      <DropdownMenu onOpenChange={changeOpen}>
        <DropdownMenuTrigger asChild>
          <Button
            aria-label={`${agentName}, model: ${label}`}
            className="min-w-0 shrink font-normal text-muted-foreground"
            title={`${agentName} · ${label}`}
            variant="ghost"
          >
            <AgentSymbol driverId={selectedDriverId} />
            <span className="truncate">{label}</span>
            <ChevronDownIcon className="size-3.5" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent
          align="end"
          className="w-64"
          side="top"
          onCloseAutoFocus={event => {
            if (!hasChosen) return
            event.preventDefault()
            onChosen()
          }}
        >
          {drivers.map(driver => (
            <AgentRow
              key={driver.id}
              chat={chat}
              driver={driver}
              isExpanded={expandedId === driver.id}
              onConfigure={() => setConfiguresClaude(true)}
              onChoose={model => {
                setHasChosen(true)
                if (model !== undefined) controller.selectModel(driver.id, model)
                else if (driver.id === selectedDriverId) onSetUp()
                else controller.selectDriver(driver.id)
              }}
              onToggle={() => setExpandedId(expandedId === driver.id ? undefined : driver.id)}
            />
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <ClaudeCredentialDialog
        open={configuresClaude}
        status={drivers.find(({ id }) => id === 'claude-code')?.status}
        onConfigured={() => {
          controller.selectDriver('claude-code')
          refresh()
        }}
        onOpenChange={setConfiguresClaude}
        onRemoved={refresh}
      />
    </>
  )
}

interface AgentRowProps {
  chat: ChatControls
  driver: AgentDriverOption
  isExpanded: boolean
  /** Without a model, the agent itself: it has to be set up first. */
  onChoose: (model?: string) => void
  /** Claude runs on a key, too. */
  onConfigure: () => void
  onToggle: () => void
}

function AgentRow({ chat, driver, isExpanded, onChoose, onConfigure, onToggle }: AgentRowProps) {
  const { driverSelectionDisabled, modelCatalogs, selectedDriverId, selectedModel } = chat
  const isSelected = driver.id === selectedDriverId
  const isLocked = driverSelectionDisabled && !isSelected
  const catalog = modelCatalogs.find(({ driverId }) => driverId === driver.id)
  const badge = driverAvailabilityBadge(catalog, driver)
  const needsKey = driver.id === 'claude-code' && driver.status?.installed === false
  const selectedId = isSelected && findSelectedModel(modelCatalogs, driver.id, selectedModel)?.id
  return (
    <Collapsible open={isExpanded}>
      <DropdownMenuItem
        aria-expanded={isExpanded}
        className={cn(badge.kind === 'blocked' && !needsKey && 'opacity-60')}
        disabled={(!driver.installed && !needsKey) || isLocked}
        onSelect={event => {
          if (needsKey) return onConfigure()
          if (driver.loginRequired || driver.updateRequired) return onChoose()
          event.preventDefault()
          onToggle()
        }}
      >
        <AgentSymbol driverId={driver.id} />
        <span className="min-w-0 flex-1 truncate">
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
          <ChevronDownIcon className={cn('size-3.5 transition-transform', isExpanded && 'rotate-180')} />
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
