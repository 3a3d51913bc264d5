let waiting: (() => void)[] = []

/** The client tells of each message that it has posted. */
export function noteRequest(): void {
  const all = waiting
  waiting = []
  for (const goOn of all) goOn()
}

/**
 * Resolves when what was just asked of the main process has left the page, in the same turn of its events. A call is
 * written down in small steps, and whatever is drawn or stored before the last of them keeps it waiting.
 */
export const requestLeft = (): Promise<void> =>
  new Promise(resolve => {
    waiting.push(resolve)
    // Nothing may have been asked after all.
    setTimeout(resolve)
  })
