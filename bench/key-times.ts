/*
 * Times a page from inside it: a capturing listener on the window takes the event's own timestamp,
 * and a message posted from a frame callback arrives after that frame is drawn, which ends the
 * count. Both timers install their listener first, then let the keys or the act run, and fetch the
 * result from window in a second call.
 */
import type { Page } from 'playwright-core'

/** From each press of a key to the picture that shows what it did, the middle of them all. */
export async function timeKeys(page: Page, keys: readonly string[]): Promise<number> {
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(window, { keyTimes: times })
    window.addEventListener(
      'keydown',
      ({ timeStamp }) => {
        const painted = new MessageChannel()
        painted.port1.onmessage = () => times.push(performance.now() - timeStamp)
        requestAnimationFrame(() => painted.port2.postMessage(undefined))
      },
      { capture: true, signal: AbortSignal.timeout(60_000) },
    )
  })
  for (const key of keys) {
    await page.keyboard.press(key)
    // Leaves time for the frame and its message to come before the next key, or before the times
    // are read.
    await page.waitForTimeout(60)
  }
  const times = await page.evaluate(() => (window as unknown as { keyTimes: number[] }).keyTimes)
  return times.sort((one, other) => one - other)[Math.floor(times.length / 2)]!
}

/** From an event of the user's to the picture that first shows what it opened. */
export async function timeUntilShown(
  page: Page,
  event: 'dblclick' | 'keydown' | 'pointerup',
  selector: string,
  act: () => Promise<void>,
): Promise<number> {
  await page.evaluate(
    ({ event, selector }) => {
      const shown = new Promise<number>(resolve => {
        const listen = ({ timeStamp }: Event) => {
          const painted = new MessageChannel()
          painted.port1.onmessage = () => resolve(performance.now() - timeStamp)
          const look = () => {
            if (document.querySelector(selector)?.checkVisibility()) painted.port2.postMessage(undefined)
            else requestAnimationFrame(look)
          }
          requestAnimationFrame(look)
        }
        window.addEventListener(event, listen, { capture: true, once: true })
      })
      // Kept on window, not returned: evaluate would wait for a returned promise, and act has not
      // run yet.
      Object.assign(window, { shown })
    },
    { event, selector },
  )
  await act()
  return page.evaluate(() => (window as unknown as { shown: Promise<number> }).shown)
}

/**
 * Sorts a copy, as the given array is read-only. An even count gives the upper middle: of 4 times,
 * index 2, the third smallest.
 */
export const median = (times: readonly number[]) =>
  [...times].sort((one, other) => one - other)[Math.floor(times.length / 2)]!
