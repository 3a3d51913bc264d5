/*
 * Shows the selected agent and model on a button and opens a menu with a row for each agent. A
 * choice in a row goes to the controller, and the new selection comes back through `chat`; only
 * the expanded row, the open key dialog and whether something was chosen are kept here. When the
 * menu closes after a choice, the parent takes over the focus.
 */
import { ChevronDownIcon } from 'lucide-react'
import { useState } from 'react'
import { modelDisplayLabel } from '../../agents/agent-choice.ts'
import { trackAgentSelected, trackModelSelected } from '../../base/analytics.ts'
import { AgentSymbol } from '../../controls/agent-symbol.tsx'
import { Button } from '../../controls/button.tsx'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '../../controls/dropdown-menu.tsx'
import type { ChatController } from '../messages/types.ts'
import { AgentRow } from './AgentRow.tsx'
import { ClaudeKeyDialog } from './ClaudeKeyDialog.tsx'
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
  // A single id, so expanding one row folds the other.
  const [expandedId, setExpandedId] = useState<string>()
  // Tells a menu closed by a choice from one that was merely dismissed.
  const [hasChosen, setHasChosen] = useState(false)
  // The dialog stands outside the menu, so it can stay open after the menu's content is gone.
  const [configuresClaude, setConfiguresClaude] = useState(false)
  const label = modelDisplayLabel(modelCatalogs, selectedDriverId, selectedModel)
  const agentName = drivers.find(({ id }) => id === selectedDriverId)?.name ?? 'Agent'
  const changeOpen = (open: boolean) => {
    // Everything below prepares a fresh opening. `hasChosen` must survive the closing, because
    // `onCloseAutoFocus` still reads it.
    if (!open) return
    setExpandedId(selectedDriverId)
    setHasChosen(false)
    // Not awaited: the menu opens with the agents known so far.
    void controller.refreshAgents()
  }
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
          className="w-72"
          side="top"
          onCloseAutoFocus={event => {
            // Without a choice the focus goes back to the button, as the menu does by default.
            // After one, that is prevented and `onChosen` decides.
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
                // No model means that the agent itself was chosen. With Codex selected, choosing
                // Codex calls `onSetUp`, choosing another agent selects that one, and choosing a
                // model goes on to `selectModel`.
                if (model === undefined && driver.id === selectedDriverId) return onSetUp()
                // Reported only for a real change of agent, so another model of the same agent
                // counts as a model choice alone.
                if (driver.id !== selectedDriverId) trackAgentSelected(driver.id)
                if (model === undefined) return controller.selectDriver(driver.id)
                trackModelSelected(driver.id, model)
                controller.selectModel(driver.id, model)
              }}
              onToggle={() => setExpandedId(expandedId === driver.id ? undefined : driver.id)}
            />
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <ClaudeKeyDialog
        chat={chat}
        controller={controller}
        open={configuresClaude}
        onOpenChange={setConfiguresClaude}
      />
    </>
  )
}
