/*
 * Shows a one-line status for an agent that isn't ready and keeps a separate set-up window in step
 * with it. The parent owns `open` and `result`. From these the hook builds a request, opens the
 * window with it, sends an update when its content changes and closes it when it is no longer to
 * be shown. Actions chosen in that window come back as events and end in the parent's callbacks.
 * An id made for each mounted component ties requests, closing and actions together.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import {
  AGENT_DRIVERS,
  needsProgram,
  type ProgramAgentId,
  type RuntimeReadiness,
} from '../../shared/agent-drivers.ts'
import { agentReadinessLine } from '../../shared/agent-readiness-texts.ts'
import type { AgentReadinessDialogAction, AgentReadinessDialogRequest } from '../../shared/window-records.ts'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'

export interface AgentReadinessDialogProps {
  result: RuntimeReadiness
  open: boolean
  onOpenChange(open: boolean): void
  onRefresh(): unknown
  onLogin(): unknown
  onCancel(): unknown
  /** Offers an API key in place of an installation. */
  onConfigure?(): unknown
  /** Shows no line while nothing is known yet. */
  hideCheckingStatus?: boolean
}

/** One line that tells what the agent still needs, and the set-up window that stands over the main window. */
export function AgentReadinessDialog(props: AgentReadinessDialogProps) {
  const { hideCheckingStatus = false, onConfigure, onOpenChange, open, result } = props
  const isSought = useRef(false)
  // Called before the early return below, so the hook runs in every render and the window can be
  // open while no line is shown.
  useSetupWindow(props, onConfigure !== undefined, isSought)
  const { driverId, state } = result
  if (!needsProgram(driverId) || state === 'ready' || (hideCheckingStatus && state === 'checking'))
    return null
  const isUnderWay = state === 'checking' || state === 'loggingIn'
  return (
    <div
      role="status"
      className="flex min-w-0 items-center justify-between gap-2 px-1 text-muted-foreground text-xs"
    >
      <span className="truncate">{agentReadinessLine(driverId, state)}</span>
      <Button
        variant="outline"
        size="sm"
        aria-expanded={open}
        onClick={() => {
          // Set before the parent is told, because the effect that opens the window reads it to
          // know that the user asked.
          isSought.current = true
          onOpenChange(true)
        }}
      >
        {isUnderWay ? 'View status' : 'Set up'}
      </Button>
    </div>
  )
}

function useSetupWindow(
  props: AgentReadinessDialogProps,
  canConfigure: boolean,
  isSought: RefObject<boolean>,
): void {
  const { open, result } = props
  // The initializer runs once, so the id stays the same for as long as the component is mounted.
  const [ownerId] = useState(() => crypto.randomUUID())
  const { driverId } = result
  const request = needsProgram(driverId)
    ? dialogRequest(ownerId, { ...result, driverId }, canConfigure)
    : undefined
  /** Actions arrive later and are for the callbacks and the agent of that moment. */
  const latest = useRef({ props, request })
  // Runs after every render and stands before the other effects, which therefore find the current
  // request in `latest`.
  useEffect(() => {
    latest.current = { props, request }
  })
  const isShown = open && request !== undefined
  // The request is a new object in each render; as text it can be compared by value, and only a
  // real change triggers an update.
  const content = JSON.stringify(request)
  const sentContent = useRef('')

  // Depends on whether the window is shown, not on the content. A state that goes from 'checking'
  // to 'loggingIn' thus updates the open window and doesn't close and reopen it.
  useEffect(() => {
    if (!isShown) return
    const { request } = latest.current
    if (!request) return
    // Remembered so that the update effect, which runs next in the same commit, doesn't send the
    // same content again.
    sentContent.current = JSON.stringify(request)
    window.browser
      .openAgentReadinessDialog({ ...request, isUnasked: !isSought.current })
      .catch(() => latest.current.props.onOpenChange(false))
    // Used up by this opening: if the parent sets `open` by itself later, that one counts as
    // unasked.
    isSought.current = false
    return () => unanswered(window.browser.closeAgentReadinessDialog(ownerId))
  }, [isSought, isShown, ownerId])

  useEffect(() => {
    const { request } = latest.current
    if (!isShown || !request || sentContent.current === content) return
    sentContent.current = content
    unanswered(window.browser.updateAgentReadinessDialog(request))
  }, [isShown, content])

  useEffect(
    () =>
      window.browser.onAgentReadinessDialogAction(({ action, ownerId: addressee }) => {
        // Each mounted component hears every action, so those meant for another owner are passed
        // over.
        if (addressee === ownerId) carryOut(action, latest.current.props)
      }),
    [ownerId],
  )
}

function dialogRequest(
  ownerId: string,
  { detail, driverId, link, state, version }: RuntimeReadiness & { driverId: ProgramAgentId },
  canConfigure: boolean,
): AgentReadinessDialogRequest {
  // A missing or empty detail, link or version is left out as a key, and long texts are cut to 512
  // and 128 characters.
  return {
    ownerId,
    driverId,
    state,
    canConfigure,
    ...(detail && { detail: detail.slice(0, 512) }),
    ...(link && { link }),
    ...(version && { version: version.slice(0, 128) }),
  }
}

function carryOut(action: AgentReadinessDialogAction['action'], props: AgentReadinessDialogProps): void {
  switch (action) {
    case 'dismiss':
      props.onOpenChange(false)
      break
    case 'refresh':
      props.onRefresh()
      break
    case 'login':
      props.onLogin()
      break
    case 'cancel':
      props.onCancel()
      break
    case 'configure':
      // Does nothing when the parent offers no configuration.
      props.onConfigure?.()
      break
    case 'openSetupGuide': {
      const url = AGENT_DRIVERS[props.result.driverId].program?.setupGuide
      // An agent without a program or a setup guide has nothing to open.
      if (!url) break
      ipc.client.shell.openExternalLink({ url }).catch(() => toast.error('Could not open the setup guide.'))
      break
    }
  }
}

/** The window is only a view of what this page knows; the next change reaches it again. */
function unanswered(call: Promise<unknown>): void {
  call.catch(() => {})
}
