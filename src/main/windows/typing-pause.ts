import { setTimeout as sleep } from 'node:timers/promises'
import { app, type BrowserWindow, dialog, type MessageBoxOptions, type WebContents } from 'electron'

/** Nobody who writes pauses that long between two letters, and who does has seen what is asked. */
const PAUSE_MS = 1_000

let lastKey: { at: number; page: WebContents } | undefined

/** Call before the first window is made: it hears what is typed in any of them, and in web pages. */
export function followTyping(): void {
  app.on('web-contents-created', (_event, page) => {
    const hear = (_event: unknown, { type }: { type: string }) => {
      if (type === 'keyDown' || type === 'rawKeyDown') lastKey = { at: performance.now(), page }
    }
    page.on('input-event', hear)
    // Keys in frames of other sites are told of here alone.
    page.on('before-input-event', hear)
  })
}

/** How long it is yet until the user has paused. What is typed in a page that asks something itself doesn't count. */
export const timeToPause = (asking?: WebContents): number =>
  lastKey && lastKey.page !== asking ? lastKey.at + PAUSE_MS - performance.now() : 0

/**
 * Whatever opens without the user having asked for it waits for this. In the middle of a word it would take the rest of the
 * sentence, and the next blank would answer it.
 */
export async function typingPause(): Promise<void> {
  for (let pause = timeToPause(); pause > 0; pause = timeToPause()) await sleep(pause)
}

/** A question or a notice that comes by itself. Answers the number of the button. */
export async function askInPause(
  window: BrowserWindow | undefined,
  options: MessageBoxOptions,
): Promise<number> {
  await typingPause()
  // The window was closed meanwhile.
  if (window?.isDestroyed()) return options.cancelId ?? 0
  const { response } = await (window
    ? dialog.showMessageBox(window, options)
    : dialog.showMessageBox(options))
  return response
}
