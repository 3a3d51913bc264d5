/** How the installed application stands against the release feed. */
export interface UpdaterStatus {
  /** Null for a build that belongs to no channel. */
  channel: 'dev' | 'prod' | null
  currentVersion: string
  state:
    | 'available'
    | 'checking'
    | 'disabled'
    | 'downloaded'
    | 'downloading'
    | 'error'
    | 'idle'
    | 'installing'
    | 'up-to-date'
  /** False means disabled for the whole run. */
  supported: boolean
  update?: { version: string; releaseDate: string | null; notes: string | null }
  error?: {
    message: string
    reason?: 'network' | 'read-only-location' | 'server' | 'timeout'
    stage: 'check' | 'download' | 'install'
  }
}
