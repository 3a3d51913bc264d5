/** One thing that start-up does once the platform is ready. */
export interface ReadyStep {
  name: string
  /** A step that returns nothing lets the next one run in the same turn of the event loop. */
  run(): void | Promise<void>
  /** What the log says when the step fails and start-up goes on. Without it a failure ends start-up. */
  onFailure?: string
}

/**
 * Runs the steps one after another, until one fails for good or the application is asked to quit. Steps that return
 * nothing follow each other at once: the handlers after the main window's step exist before its page can send.
 */
export async function runReadySequence(
  steps: readonly ReadyStep[],
  isQuitting: () => boolean,
): Promise<void> {
  for (const step of steps) {
    if (isQuitting()) return
    try {
      const running = step.run()
      if (running) await running
    } catch (error) {
      if (step.onFailure === undefined) {
        console.error('Error during app initialization:', error)
        return
      }
      console.error(step.onFailure, error)
    }
  }
}
