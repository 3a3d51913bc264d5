import { ORPCError } from '@orpc/client'
import { useStoreValue } from '../base/value-store.ts'
import { Button } from '../controls/button.tsx'
import { leaveMissingFile } from '../files/shown-files.ts'
import { FailurePlace } from './FailurePlace.tsx'
import { isMissingFileError, type ResourceSession } from './resource-session.ts'

/** Stands above the content as long as its last save has failed. */
export function SaveFailure({ session }: { session: ResourceSession }) {
  const error = useStoreValue(session.state, state => state.saveError)
  if (error === undefined) return null
  const isMissing = isMissingFileError(error)
  const discard = async () => {
    await session.load()
    // In Files nothing is left to be shown then.
    if (isMissing) await leaveMissingFile()
  }
  return (
    <div
      role="alert"
      className="flex items-center gap-3 border-b bg-muted px-4 py-2"
      // The keyboard stays in the text.
      onMouseDown={event => event.preventDefault()}
    >
      <p className="min-w-0 flex-1">
        <span className="font-medium">
          {isMissing ? 'This file was moved or deleted.' : 'Your latest changes are not saved.'}
        </span>{' '}
        {isMissing
          ? 'Your latest changes are kept here.'
          : `${error instanceof ORPCError ? `${error.message} ` : ''}They are kept here and saved with your next edit.`}
      </p>
      <Button size="sm" variant="ghost" onClick={() => void discard()}>
        Discard my changes
      </Button>
      {isMissing ? (
        <Button size="sm" variant="outline" onClick={() => session.makeAnew()}>
          Save
        </Button>
      ) : (
        <Button size="sm" variant="outline" onClick={() => session.retrySave()}>
          Retry
        </Button>
      )}
    </div>
  )
}

/** Stands in place of a content that could not be read. */
export function LoadFailure({ session }: { session: ResourceSession }) {
  const reason = useStoreValue(session.state, state => state.loadError)
  return (
    <FailurePlace>
      <p className="font-medium">Unable to load this {session.content.noun}.</p>
      {reason !== undefined && <p className="-mt-2 text-muted-foreground">{reason}</p>}
      <Button variant="outline" onClick={() => void session.load()}>
        Retry
      </Button>
    </FailurePlace>
  )
}
