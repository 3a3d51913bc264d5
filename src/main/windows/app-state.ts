/** Where the process stands in its life; read by everything that may still run while the application ends. */
export const appState = {
  /** False in a second instance, which only hands its command line over. */
  hasInstanceLock: false,
  /** From load until the first main window is made, or until start-up gave up. */
  isStarting: true,
  /** A quit was accepted or the updater installs. Cleared when something keeps the application running after all. */
  isQuitting: false,
  /** The main window was asked for before there was one: the next one is brought to the front. */
  pendingShowMainWindow: false,
}
