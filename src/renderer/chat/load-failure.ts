import { useEffect } from 'react'
import { useStoreValue } from '../base/value-store.ts'
import { toast } from '../controls/toast.tsx'
import { workspaceCovered } from '../workspace/workspace-route.ts'

export interface LoadFailure {
  readonly loadAgain: () => void
  readonly reason: string
}

/** Says that a conversation could not be read, while it is in view: elsewhere it would lie over what is of use there. */
export function useLoadFailure(failure: LoadFailure | undefined, isActive: boolean): void {
  const isInView = !useStoreValue(workspaceCovered) && isActive
  useEffect(() => {
    if (!failure || !isInView) return undefined
    const shown = toast.error('Unable to load this conversation. It will not be overwritten.', {
      action: { label: 'Try again', onClick: failure.loadAgain },
      closeButton: true,
      description: failure.reason,
      duration: Number.POSITIVE_INFINITY,
    })
    return () => void toast.dismiss(shown)
  }, [failure, isInView])
}
