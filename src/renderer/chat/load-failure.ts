import { errorMessage } from '../../shared/error-message.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'

/**
 * Says that a conversation could not be read, until the user tries again or the project's folder, which may have been
 * away, is back.
 */
export function offerToLoadAgain(
  id: string,
  error: unknown,
  connection: AbortSignal,
  load: () => void,
): void {
  console.warn('Failed to load a conversation.', error)
  const end = () => {
    stopFollowing()
    toast.dismiss(id)
  }
  const loadAgain = () => {
    end()
    load()
  }
  const stopFollowing = onWindowEvent('corvana:workspace-sync', ({ requiresFullRefresh }) => {
    if (requiresFullRefresh) loadAgain()
  })
  connection.addEventListener('abort', end, { once: true })
  toast.error('Unable to load this conversation. It will not be overwritten.', {
    action: { label: 'Try again', onClick: loadAgain },
    closeButton: true,
    description: errorMessage(error, ''),
    duration: Number.POSITIVE_INFINITY,
    id,
  })
}
