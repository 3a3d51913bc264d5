/*
 * Shows a card for each agent on offer, with a badge that says whether it can be used. The
 * statuses are read once for the whole step and handed to the cards, where each looks up its own
 * entry by id. A card links to an installation guide only when its agent is known to be missing
 * and a guide exists.
 */
import { AGENT_DRIVERS, type AgentDriverId, needsProgram } from '../../shared/agent-drivers.ts'
import { ipc } from '../base/ipc.ts'
import { AgentSymbol } from '../controls/agent-symbol.tsx'
import { Badge } from '../controls/badge.tsx'
import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'
import { type AgentStatuses, useAgentStatuses } from './agent-statuses.ts'
import { type AgentChoice, ONBOARDING_AGENT_CHOICES } from './onboarding-steps.ts'
import { StepFrame } from './StepFrame.tsx'

/** Shows which agents can run here. There is nothing to choose: every chat asks for its agent. */
export function ConnectAgentsStep() {
  const statuses = useAgentStatuses()
  return (
    <StepFrame
      description="Start with your Corvana account, or connect your own coding agents. You can change agents at any time."
      step="agent"
      title="Connect your agents"
    >
      <fieldset className="grid max-h-full grid-cols-1 gap-3 overflow-y-auto p-0.5 sm:grid-cols-3">
        <legend className="sr-only">Supported agents</legend>
        {ONBOARDING_AGENT_CHOICES.map(agent => (
          <AgentCard key={agent.id} agent={agent} statuses={statuses} />
        ))}
      </fieldset>
    </StepFrame>
  )
}

/**
 * The order of the checks matters: each takes for granted that the ones above it passed, so a
 * missing installation is reported before a missing sign-in.
 */
function badgeText(statuses: AgentStatuses, id: AgentDriverId): string {
  const status = statuses?.[id]
  // Undefined statuses mean that the answer is still awaited. A null, or a result without an entry
  // for this id, means that the check gave nothing for the agent.
  if (!status) return statuses === undefined ? 'Checking…' : 'Unable to check'
  if (!status.installed) return 'Not installed'
  // For an agent that needs a program, being installed is enough here; its sign-in state isn't
  // looked at.
  if (needsProgram(id)) return 'Ready'
  // It is no program that could be missing, and yet can't run without its service.
  if (!status.isConfigured) return 'Setup required'
  // Only an explicit false asks for a sign-in; an unknown state counts as ready.
  return status.loggedIn === false ? 'Sign in required' : 'Ready'
}

function AgentCard({ agent, statuses }: { agent: AgentChoice; statuses: AgentStatuses }) {
  const { description, id, installUrl, name } = agent
  // Has three states: undefined while nothing is known, then true or false. The card is marked as
  // disabled for undefined and false alike, but the installation button needs false, so it doesn't
  // flash up during the check.
  const isInstalled = statuses?.[id]?.installed
  // The text is also compared with 'Ready' below to pick the badge's look, so a change of wording
  // has to be made in both places.
  const badge = badgeText(statuses, id)
  // The catch turns a failed call into a message, so the click leaves no rejected promise behind.
  const openGuide = (url: string) =>
    ipc.client.shell
      .openExternalLink({ url })
      .catch(() => toast.error('Could not open the installation guide.'))
  return (
    <div
      className="grid grid-cols-[auto_1fr_auto] content-start gap-x-3 rounded-xl border bg-card p-3 [grid-template-areas:'icon_text_badge'] sm:p-4 sm:[grid-template-areas:'icon_._badge'_'text_text_text']"
      data-agent-id={id}
      data-disabled={!isInstalled}
    >
      <span className="[grid-area:icon]" data-product-icon={AGENT_DRIVERS[id].product.icon}>
        <AgentSymbol className="size-8" driverId={id} />
      </span>
      <Badge className="[grid-area:badge]" variant={badge === 'Ready' ? 'secondary' : 'outline'}>
        {badge}
      </Badge>
      <div className="[grid-area:text] sm:mt-3">
        <h2 className="font-semibold text-base">{name}</h2>
        <p className="text-muted-foreground sm:mt-1">{description}</p>
        {isInstalled === false && installUrl && (
          <Button
            aria-label={`Install ${name}`}
            className="mt-1 border-0 px-0 underline"
            size="sm"
            variant="link"
            onClick={() => openGuide(installUrl)}
          >
            Go to installation
          </Button>
        )}
      </div>
    </div>
  )
}
