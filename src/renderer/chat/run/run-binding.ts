import type { AgentStreamRequest } from '../../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import type { BrowserSelectionReference } from '../../../shared/conversation.ts'
import type { ArtifactConsumer, ToolExecutor } from '../../workspace/agent-bridge.ts'

/** What a run's agent works on. It is bound when a message is written, and stays wherever the user looks meanwhile. */
export interface RunBinding {
  readonly session: Required<Pick<AgentStreamRequest, 'promptProfile' | 'toolHost' | 'toolSurface'>>
  /** Adds what the agent may read of the web, once it is known what the message brings along. */
  readonly withMessage?: (
    contextItems: readonly ContextItem[],
    selections: readonly BrowserSelectionReference[],
  ) => RunBinding
  /** Called once a run. */
  readonly createExecutor: () => ToolExecutor
  /** Takes in what the run makes. */
  readonly consumeArtifact?: ArtifactConsumer
  /** The agent reads the file in view through its tools, so it isn't told the path as well. */
  readonly readsCurrentFile?: boolean
  /** New Tasks wait for the end of the answer: they would draw the user away from what he reads. */
  readonly defersTaskCreation?: boolean
}

/** Hears of one run, whichever conversation it is in. */
export interface RunWatcher {
  /** The agent has taken it up. */
  started?: () => void
  /** All that the agent has said up to now. */
  answered?: (text: string) => void
  /** `failure`: what the user is told about one that failed. */
  ended?: (outcome: 'completed' | 'failed' | 'stopped', failure?: string) => void
}
