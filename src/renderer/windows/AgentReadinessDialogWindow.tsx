/*
 * Draws the dialog for one readiness request and turns each button into an action sent back with
 * the request's ownerId. The page decides nothing itself: the state in the request picks the
 * title, text and buttons, and a later request may replace them. Every way out of the dialog goes
 * through the one send function, so closing the page and reporting the choice stay together.
 */
import { XIcon } from 'lucide-react'
import { takesKey } from '../../shared/agent-drivers.ts'
import { AGENT_READINESS_STATE_DESCRIPTIONS, agentReadinessLine } from '../../shared/agent-readiness-texts.ts'
import type { AgentReadinessDialogAction } from '../../shared/window-records.ts'
import { useCopy } from '../base/use-copy.ts'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '../controls/alert-dialog.tsx'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { closing, unanswered, useWindowRequest, useWritingBelow, windowDialogClass } from './window-page.ts'

const { getAgentReadinessDialogRequest, onAgentReadinessDialogRequest, sendAgentReadinessDialogAction } =
  window.browser

/**
 * Shows how far an agent on this machine is set up. What the user chooses is done by the chat that asked. It may come while
 * he writes a message, so none of its buttons has the keyboard until he turns to one.
 */
export function AgentReadinessDialogWindow() {
  // Nothing is drawn until a request has been taken. The hooks stand above the early return
  // because React needs them called in the same order on each render.
  const taken = useWindowRequest(onAgentReadinessDialogRequest, getAgentReadinessDialogRequest)
  useWritingBelow()
  if (!taken) return null
  // detail wins over the standard text for the state. version is shown only for upgradeRequired,
  // and link is used only while loggingIn, so either may be absent elsewhere.
  const { canConfigure, detail, driverId, link, ownerId, state, version } = taken.request
  // Escape reaches this through onOpenChange and the corner button calls it directly, both with
  // 'dismiss'. The Cancel button shown during loggingIn sends 'cancel' instead, so the receiver
  // can tell giving up the sign-in from merely putting the dialog away.
  const send = (action: AgentReadinessDialogAction['action']) =>
    unanswered(closing(sendAgentReadinessDialogAction({ action, ownerId })))
  // Both states offer the setup guide, but only notInstalled can also offer an API key. With
  // upgradeRequired the footer therefore holds "Open setup guide" and "Check again", whatever
  // canConfigure says.
  const needsInstalling = state === 'notInstalled' || state === 'upgradeRequired'

  // Updates of one owner change the texts in place, so that the focus stays where it is.
  return (
    <AlertDialog key={ownerId} open onOpenChange={open => !open && send('dismiss')}>
      <AlertDialogContent showOverlay={false} className={cn(windowDialogClass, 'h-full max-h-none')}>
        <BrandLogo aria-hidden className="h-6 shrink-0 self-start" />
        <AlertDialogHeader className="min-h-0 overflow-y-auto">
          <AlertDialogTitle>{agentReadinessLine(driverId, state)}</AlertDialogTitle>
          <AlertDialogDescription>
            {detail || AGENT_READINESS_STATE_DESCRIPTIONS[state]}
          </AlertDialogDescription>
          {state === 'upgradeRequired' && version && (
            <p className="text-muted-foreground text-xs">Installed version: {version}</p>
          )}
        </AlertDialogHeader>
        <AlertDialogFooter className="mt-auto">
          {needsInstalling && <Button onClick={() => send('openSetupGuide')}>Open setup guide</Button>}
          {takesKey(driverId) && state === 'notInstalled' && canConfigure && (
            <Button variant="ghost" onClick={() => send('configure')}>
              Use API key
            </Button>
          )}
          {state === 'loggingIn' && link && <CopyLink link={link} />}
          {state === 'loggingIn' ? (
            <Button variant="outline" onClick={() => send('cancel')}>
              Cancel
            </Button>
          ) : (
            <Button variant="outline" disabled={state === 'checking'} onClick={() => send('refresh')}>
              Check again
            </Button>
          )}
          {state === 'loginRequired' && <Button onClick={() => send('login')}>Sign in</Button>}
        </AlertDialogFooter>
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label="Cancel"
          title="Cancel"
          className="absolute top-3 right-3"
          onClick={() => send('dismiss')}
        >
          <XIcon />
        </Button>
      </AlertDialogContent>
    </AlertDialog>
  )
}

/** For a machine on which no browser opens by itself. */
function CopyLink({ link }: { link: string }) {
  // The label changes while isCopied holds. The full link is also the button's title, so it can be
  // read without copying.
  const { copy, isCopied } = useCopy()
  return (
    <Button title={link} variant="ghost" onClick={() => copy(link)}>
      {isCopied ? 'Copied' : 'Copy sign-in link'}
    </Button>
  )
}
