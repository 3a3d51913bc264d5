export const DEEP_LINK_SCHEME = 'corvana'

const isDeepLink = (argument: string) => argument.startsWith(`${DEEP_LINK_SCHEME}://`)

/** The link among a command line's words; a second instance hands its whole command line over. */
export function deepLinkIn(commandLine: readonly string[]): string | undefined {
  return commandLine.find(isDeepLink)
}

/**
 * Links that bring the user back from the browser. What one means is the acceptors' business; each keeps what it
 * accepts for the page to collect, and the page is only told that something is there.
 */
export class DeepLinks {
  /** The link itself stays with its acceptor, so two links before the first page are one announcement. */
  private pending = false

  constructor(
    private readonly acceptors: readonly ((url: string) => boolean)[],
    /** Tells the main window's page; false when there is no main window yet. */
    private readonly announce: () => boolean,
  ) {}

  open(url: string): void {
    // Every acceptor sees the link: each drops what it no longer waits for.
    const accepted = this.acceptors.map(accept => accept(url)).includes(true)
    if (accepted && !this.announce()) this.pending = true
  }

  /** The main window's page can hear now. */
  pageLoaded(): void {
    if (!this.pending) return
    this.pending = false
    this.announce()
  }
}
