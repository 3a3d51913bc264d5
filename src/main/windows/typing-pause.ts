import { setTimeout as sleep } from 'node:timers/promises'
import { app, type BrowserWindow, dialog, type MessageBoxOptions, type WebContents } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { receiveMessage } from './window-messages.ts'

/** Nobody who writes pauses that long between two letters, and who does has seen what is asked. */
const PAUSE_MS = 1_000
/** The end of a stroke or a word may be heard by nobody: the pointer was elsewhere, or the page has gone. */
const LONGEST_HOLD_MS = 30_000
const LOOK_AGAIN_MS = 100
const BUTTONS = ['leftbuttondown', 'middlebuttondown', 'rightbuttondown'] as const

interface Deed {
  at: number
  page: WebContents
}

/** A letter, or a move of what is drawn or dragged. */
let latest: Deed | undefined
/** What is no pause, however long nothing moves: a button that is held down, and a word that is still being chosen. */
let heldButton: Deed | undefined
let openWord: Deed | undefined

/** Call before the first window is made: it hears what is typed and drawn in any of them, and in web pages. */
export function followTyping(): void {
  app.on('web-contents-created', (_event, page) => {
    const hear = (_event: unknown, { modifiers = [], type }: { modifiers?: string[]; type: string }) => {
      const deed = { at: performance.now(), page }
      if (type === 'keyDown' || type === 'rawKeyDown') latest = deed
      if (!type.startsWith('mouse')) return
      const isHeld =
        type === 'mouseDown' || (type !== 'mouseUp' && BUTTONS.some(button => modifiers.includes(button)))
      heldButton = isHeld ? deed : undefined
      if (isHeld && type === 'mouseMove') latest = deed
    }
    page.on('input-event', hear)
    // Keys in frames of other sites are told of here alone.
    page.on('before-input-event', (event, { type }) => hear(event, { type }))
  })
  receiveMessage(IPC_CHANNELS.WINDOW_COMPOSING, { payload: z.boolean() }, (isComposing, page) => {
    latest = { at: performance.now(), page }
    openWord = isComposing ? latest : undefined
  })
}

/** How long it is yet until the user has paused. What he does in a page that asks something itself doesn't count. */
export function timeToPause(asking?: WebContents): number {
  const now = performance.now()
  const isHeld = [heldButton, openWord].some(
    deed => deed && deed.page !== asking && now - deed.at < LONGEST_HOLD_MS,
  )
  if (isHeld) return LOOK_AGAIN_MS
  return latest && latest.page !== asking ? latest.at + PAUSE_MS - now : 0
}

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
