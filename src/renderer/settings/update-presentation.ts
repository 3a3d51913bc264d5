/*
 * Translates the updater's status into the words and offers of the update card. `presentUpdate`
 * picks a presentation by the updater's state and hands failures to `describeUpdateError`, which
 * combines the stage that failed with the reason, if one is known. Nothing here starts an update:
 * the result only tells which action or button may be offered.
 */
import type { UpdaterStatus } from '../../shared/updater-status.ts'

export type UpdateAction = 'check' | 'download' | 'retry'

/** What the card says of the updater, and what it offers. */
export interface UpdatePresentation {
  title: string
  description: string
  /**
   * Left out when there is nothing to start, as during a check or a download.
   */
  action?: UpdateAction
  /** What is under way and has to be waited for. */
  pendingLabel?: string
  canInstall?: boolean
  canPostpone?: boolean
  canMove?: boolean
  isLoading?: boolean
}

export const UPDATE_ACTION_LABELS: Record<UpdateAction, string> = {
  check: 'Check for updates',
  download: 'Download & update',
  retry: 'Try again',
}

const DATE = new Intl.DateTimeFormat('en-US', { day: 'numeric', month: 'short', year: 'numeric' })

export function formatReleaseDate(date: string | null | undefined): string {
  // A missing, empty or unreadable date ends up as `NaN` and reads "recently", because
  // `DATE.format` throws on `NaN`.
  const time = date ? Date.parse(date) : Number.NaN
  return Number.isNaN(time) ? 'recently' : DATE.format(time)
}

export function presentUpdate(status: UpdaterStatus | undefined, isPostponed: boolean): UpdatePresentation {
  const version = status?.currentVersion ?? ''
  const next = status?.update?.version
  const title = `Corvana ${version}`
  // Before the first status arrives the card looks as it does when idle, and a check can already
  // be started.
  if (!status) return { action: 'check', description: 'Updates install when you restart.', title }
  // Comes before the state, so an unsupported build offers nothing whatever its state says.
  if (!status.supported) return { description: 'This build doesn’t receive updates.', title }
  // There is no default case, so under strict type checks a new state has to be given its
  // presentation here.
  switch (status.state) {
    case 'disabled':
      return { description: 'This build doesn’t receive updates.', title }
    case 'checking':
      return { description: 'Checking for updates…', pendingLabel: 'Checking…', title }
    case 'available':
      return {
        action: 'download',
        description: `Released ${formatReleaseDate(status.update?.releaseDate)} · Corvana ${version}`,
        title: `Version ${next ?? ''} is available`,
      }
    case 'downloading':
      return {
        description: 'You can keep working. The update installs after restart.',
        isLoading: true,
        pendingLabel: 'Downloading…',
        title: `Downloading ${next ?? 'the update'}…`,
      }
    // Postponing takes away neither the update nor the offer to install it. It drops `canPostpone`
    // and puts the current version back in the title.
    case 'downloaded':
      return isPostponed
        ? {
            canInstall: true,
            description: `Version ${next ?? ''} is ready and will install when you restart.`,
            title,
          }
        : {
            canInstall: true,
            canPostpone: true,
            description: 'Restart Corvana to finish updating.',
            title: `Version ${next ?? ''} is ready`,
          }
    case 'installing':
      return { description: 'Restarting to finish the update…', pendingLabel: 'Restarting…', title }
    case 'error':
      return describeUpdateError(status.error)
    case 'up-to-date':
      return { action: 'check', description: 'You’re on the latest version.', title }
    case 'idle':
      return { action: 'check', description: 'Updates install when you restart.', title }
  }
}

const FAILED = {
  check: { description: 'The update check failed. Try again later.', title: 'Couldn’t check for updates' },
  download: {
    description: 'The update couldn’t be downloaded. Try again.',
    title: 'Couldn’t download the update',
  },
  install: {
    description: 'The update couldn’t be installed. Try again.',
    title: 'Couldn’t install the update',
  },
}

const REASONS = {
  network: 'Couldn’t reach the update service. Check your connection or proxy, then try again.',
  server: 'The update service is unavailable. Try again later.',
  timeout: 'The update request timed out. Check your connection, then try again.',
}

function describeUpdateError(error: UpdaterStatus['error']): UpdatePresentation {
  // An error without a stage, or no error at all, is told as a failed check.
  const { reason, stage = 'check' } = error ?? {}
  // Has to return before `REASONS` is read, which has no text for this reason. It offers a move in
  // place of a retry.
  if (reason === 'read-only-location')
    return {
      canMove: true,
      description: 'Move Corvana to Applications and reopen it to enable updates.',
      title: 'Can’t update from this location',
    }
  const failed = FAILED[stage]
  // The reason's text comes last and replaces the general description, while the title still names
  // the stage. A download that fails with `network` reads "Couldn’t download the update" above the
  // advice to check the connection.
  return { ...failed, action: 'retry', ...(reason && { description: REASONS[reason] }) }
}
