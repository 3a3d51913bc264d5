import { type BrowserWindow, ipcMain, type WebContents } from 'electron'
import { z } from 'zod'
import { errorMessage } from '../../shared/error-message.ts'
import type { IpcChannel, RequestOutcome } from '../../shared/ipc-channels.ts'
import { UserError } from '../base/user-error.ts'
import { isFromAppPage } from './app-windows.ts'

/**
 * The one door for window messages. A message gets in only from the top frame of a window that we made, showing our
 * page; from the one window that its channel names, if it names one; and with a payload that fits.
 */

interface Entry<Payload extends z.ZodType> {
  /** The only window whose page may send this; every application window may when it is left out. */
  from?: () => BrowserWindow | undefined
  /** Channels without a payload leave it out; what a page adds then is dropped. */
  payload?: Payload
}

interface RequestEntry<Payload extends z.ZodType, Reply> extends Entry<Payload> {
  /** What a refused request is answered; it may throw instead. Nothing when left out. */
  refuse?: (reason: 'sender' | 'payload') => Reply
}

/** The page that sent the message, for replies that go to it alone. */
type Sender = WebContents

/** Answers a page's request. What the answer throws rejects the page's call with its message. */
export function answerRequest<Reply, Payload extends z.ZodType = z.ZodUndefined>(
  channel: IpcChannel,
  entry: RequestEntry<Payload, NoInfer<Reply>>,
  answer: (payload: z.output<Payload>, sender: Sender) => Reply | Promise<Reply>,
): void {
  ipcMain.handle(channel, async (event, payload): Promise<RequestOutcome> => {
    try {
      if (!isFromAppPage(event) || !comesFrom(entry, event.sender)) {
        return { ok: true, value: entry.refuse?.('sender') }
      }
      const parsed = parse(entry, payload)
      if (!parsed.success) return { ok: true, value: entry.refuse?.('payload') }
      return { ok: true, value: await answer(parsed.data, event.sender) }
    } catch (error) {
      if (!(error instanceof UserError)) console.error(`${channel} failed:`, error)
      return { ok: false, message: errorMessage(error, String(error)) }
    }
  })
}

/** Takes a page's message that wants no answer. */
export function receiveMessage<Payload extends z.ZodType = z.ZodUndefined>(
  channel: IpcChannel,
  entry: Entry<Payload>,
  receive: (payload: z.output<Payload>, sender: Sender) => void,
): void {
  ipcMain.on(channel, (event, payload) => {
    if (!isFromAppPage(event) || !comesFrom(entry, event.sender)) return
    const parsed = parse(entry, payload)
    if (parsed.success) receive(parsed.data, event.sender)
  })
}

/** Tells a window's page something. A window that is gone hears nothing. */
export function pushToWindow(
  window: BrowserWindow | undefined,
  channel: IpcChannel,
  ...payload: [] | [unknown]
) {
  if (window && !window.isDestroyed()) pushToPage(window.webContents, channel, ...payload)
}

export function pushToPage(page: WebContents, channel: IpcChannel, ...payload: [] | [unknown]): void {
  if (!page.isDestroyed()) page.send(channel, ...payload)
}

function comesFrom({ from }: Entry<z.ZodType>, sender: Sender): boolean {
  if (!from) return true
  const window = from()
  return window !== undefined && !window.isDestroyed() && window.webContents === sender
}

function parse<Payload extends z.ZodType>(
  entry: Entry<Payload>,
  payload: unknown,
): { success: true; data: z.output<Payload> } | { success: false } {
  const schema = (entry.payload ?? z.undefined()) as Payload
  return schema.safeParse(entry.payload ? payload : undefined)
}
