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
    await page.waitForTimeout(60)
  }
  const times = await page.evaluate(() => (window as unknown as { keyTimes: number[] }).keyTimes)
  return times.sort((one, other) => one - other)[Math.floor(times.length / 2)]!
}
