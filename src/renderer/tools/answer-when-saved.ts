import type { ToolResult } from '../../shared/agent-tools/tool-result.ts'
import { errorMessage } from '../../shared/error-message.ts'
import type { ResourceSession } from '../surface/resource-session.ts'

/** Agents read files with programs of their own, too: what they have changed is stored before they go on. */
export async function answerWhenSaved(resource: ResourceSession, result: ToolResult): Promise<ToolResult> {
  try {
    await resource.save()
    return result
  } catch (error) {
    // It stands in the editor: an agent that heard of a failure would do it again.
    const reason = errorMessage(error, `The ${resource.content.noun} could not be saved.`)
    return { ...result, message: `${result.message} It is not saved yet: ${reason}` }
  }
}
