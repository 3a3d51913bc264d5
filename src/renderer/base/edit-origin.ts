/** Who makes the change that an editor is about to save. */
export type EditOrigin = { origin: 'user' } | { origin: 'agent'; run_id: string }

const USER: EditOrigin = { origin: 'user' }
let current: EditOrigin = USER

/** Read it at the moment of the change: work that goes on after a wait no longer counts as the agent's. */
export function getEditOrigin(): EditOrigin {
  return current
}

/** Runs one step of an agent's tool call, so that editors know the edits for the agent's. */
export function runWithEditOrigin<Result>(runId: string | undefined, step: () => Result): Result {
  const previous = current
  current = runId ? { origin: 'agent', run_id: runId } : USER
  try {
    return step()
  } finally {
    current = previous
  }
}
