/**
 * How long a page that is about to go waits for its last saves: a drive that has gone may never answer. The main process
 * waits for the page a little longer.
 */
export const LAST_SAVES_PATIENCE_MS = 3_000
