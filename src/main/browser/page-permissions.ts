import { dialog } from 'electron'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'

/** What any page may do. */
const GRANTED = new Set(['clipboard-sanitized-write', 'fullscreen', 'pointerLock'])

/** What a site may do when the user lets it. Everything else it has to do without: devices, the local network. */
const ASKED: Record<string, string> = {
  'clipboard-read': 'read what you have copied',
  geolocation: 'know where you are',
  notifications: 'show notifications',
  audio: 'use your microphone',
  video: 'use your camera',
}

export interface PermissionWish {
  permission: string
  /** The page, or the frame in it, that asks. */
  url: string
  /** What it wants to record. */
  media?: readonly string[]
}

/** The user's answers, by site. They hold until the application ends, so a site can't ask again and again. */
const answers = new Map<string, Promise<boolean> | boolean>()

const hostOf = (url: string): string => URL.parse(url)?.host ?? ''

function keysOf({ media, permission, url }: PermissionWish): string[] {
  const wanted = permission === 'media' ? (media ?? []) : [permission]
  return wanted.map(one => `${one} ${URL.parse(url)?.origin}`)
}

/** Whether a page may do that now, without a question. */
export function isPermitted(wish: PermissionWish): boolean {
  if (GRANTED.has(wish.permission)) return true
  const keys = keysOf(wish)
  return keys.length > 0 && keys.every(key => answers.get(key) === true)
}

/** Asks the user, once for each site and wish. A page that nobody looks at gets no for an answer. */
export async function permit(wish: PermissionWish, isSeen: boolean): Promise<boolean> {
  if (isPermitted(wish)) return true
  const keys = keysOf(wish)
  const words = keys.map(key => ASKED[key.split(' ')[0]!])
  if (words.length === 0 || words.includes(undefined) || hostOf(wish.url) === '') return false
  const open = keys.filter(key => !answers.has(key))
  if (open.length > 0 && !isSeen) return false
  if (open.length > 0) {
    const answer = ask(`${hostOf(wish.url)} wants to ${words.join(' and ')}.`)
    for (const key of open) answers.set(key, answer)
    const allowed = await answer
    for (const key of open) answers.set(key, allowed)
  }
  return (await Promise.all(keys.map(key => answers.get(key)))).every(Boolean)
}

async function ask(message: string): Promise<boolean> {
  const window = IPC_CONTEXT.mainWindow
  if (!window) return false
  const { response } = await dialog.showMessageBox(window, {
    type: 'question',
    title: 'Corvana',
    message,
    detail: 'Your answer holds until Corvana is closed.',
    buttons: ["Don't allow", 'Allow'],
    defaultId: 0,
    cancelId: 0,
  })
  return response === 1
}
