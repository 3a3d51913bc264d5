import type { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { WebContents } from 'electron'
import { timeToPause } from '../windows/typing-pause.ts'

type Ask = (question: unknown, answer: (isAccepted: boolean, text: string) => void) => void

const held = new WeakMap<WebContents, Set<() => void>>()

/**
 * What a page says or asks by `alert` and `confirm` lies over the whole window and takes its keys. So it waits until the
 * page is shown, and until a user who writes elsewhere pauses. The platform has no public event for it; without this one
 * it asks at once.
 */
export function holdDialogs(page: WebContents, shown: () => Promise<void> = async () => undefined): void {
  const events: EventEmitter = page
  const [ask] = events.listeners('-run-dialog') as Ask[]
  if (!ask) return
  const waiting = new Set<() => void>()
  held.set(page, waiting)
  events.off('-run-dialog', ask)
  events.on('-run-dialog', async (question, answer) => {
    const refuse = () => answer(false, '')
    waiting.add(refuse)
    await shown()
    for (let pause = timeToPause(page); pause > 0; pause = timeToPause(page)) {
      await sleep(pause)
      await shown()
    }
    // The page has gone meanwhile, or its user leaves it.
    if (waiting.delete(refuse)) ask.call(page, question, answer)
  })
  events.on('-cancel-dialogs', () => waiting.clear())
}

/** The user ends or leaves the page without having seen what it asks, and it stands still until it is answered. */
export function refuseHeldDialogs(page: WebContents): void {
  const waiting = [...(held.get(page) ?? [])]
  held.get(page)?.clear()
  for (const refuse of waiting) refuse()
}
