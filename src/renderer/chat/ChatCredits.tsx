import { AGENT_DRIVERS } from '../../shared/agent-drivers.ts'
import { CreditsButton } from '../account/CreditsAndPlansPanel.tsx'
import { useStoreValue } from '../base/value-store.ts'
import type { ChatController, ChatSnapshot } from './messages/types.ts'

const usesCredits = (chat: ChatSnapshot) => AGENT_DRIVERS[chat.effectiveDriverId].costsCredits === true
/** Each answer is a run of its own. Until its first word nothing has been spent, and asking would only delay it. */
const currentRun = ({ messages, status }: ChatSnapshot) => {
  const answer = messages.at(-1)
  return status === 'idle' || !answer?.parts.length ? undefined : `${status} ${answer.id}`
}

/** What is left for the agent that a chat writes to, if that one costs credits. */
export function ChatCredits({ active, controller }: { active: boolean; controller: ChatController }) {
  const isShown = useStoreValue(controller.snapshot, usesCredits)
  const run = useStoreValue(controller.snapshot, currentRun)
  return isShown ? <CreditsButton isSeen={active} refreshKey={run} /> : null
}
