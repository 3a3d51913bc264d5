import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'

let application: Application
afterAll(() => application?.dispose())

const ROWS = 500

/** A project with this many loose Tasks. */
function writeProject(root: string): void {
  mkdirSync(path.join(root, '.corvana'), { recursive: true })
  const time = new Date().toISOString()
  const tabs = Array.from({ length: ROWS }, (_, index) => ({
    id: `canvas-${1_760_000_000_000 + index}-${index}`,
    kind: 'canvas',
    title: `Task ${index}`,
  }))
  const manifest = { createdAt: time, name: 'rows', projectId: `proj_${crypto.randomUUID()}`, revision: 0 }
  const write = (name: string, data: object) =>
    writeFileSync(path.join(root, '.corvana', name), JSON.stringify({ schemaVersion: 1, ...data }))
  write('project.json', { ...manifest, updatedAt: time })
  write('workspace.json', { activeTabId: tabs[0]!.id, groups: [], layout: {}, tabs })
}

/**
 * Moves the pointer down the list and up again, one step a frame, and answers how long the frames took. The events are
 * made in the page: the way to it takes longer than what is measured.
 */
function crossList(page: Page, isDragging: boolean): Promise<number[]> {
  return page.evaluate(async dragging => {
    const list = document.querySelector('[data-sidebar-section-panel=tasks] > div')!
    const { bottom, left, top } = list.getBoundingClientRect()
    const clientX = left + 80
    const send = (type: string, clientY: number) => {
      const place = { bubbles: true, cancelable: true, clientX, clientY, isPrimary: true, pointerId: 1 }
      document.elementFromPoint(clientX, clientY)?.dispatchEvent(new PointerEvent(type, place))
    }
    list.scrollTop = 0
    const start = document.querySelector('[role=treeitem]')!.getBoundingClientRect().top + 16
    // A hand comes to the row before it presses there.
    for (const type of ['pointerover', 'pointermove']) send(type, start)
    if (dragging) send('pointerdown', start)
    const times: number[] = []
    let last = await new Promise(requestAnimationFrame)
    // At the lower edge the list scrolls along by itself.
    const way = [
      start,
      start + 20,
      ...Array.from({ length: 100 }, (_, step) => start + (step / 100) * (bottom - start - 8)),
    ]
    for (const clientY of [...way, ...Array<number>(150).fill(bottom - 8), ...way.toReversed()]) {
      send('pointermove', Math.max(top, clientY))
      if (!dragging && clientY > bottom - 36) list.scrollBy(0, 12)
      const now = await new Promise(requestAnimationFrame)
      times.push(now - last)
      last = now
    }
    if (dragging) {
      const isDragged = document.querySelector('[data-sidebar-tree-drag-preview]') !== null
      if (!isDragged || list.scrollTop < 1000) throw new Error('Nothing was dragged across the list.')
      send('pointerup', start)
    }
    return times
  }, isDragging)
}

const within95 = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)]!

it(`drags a Task across ${ROWS} rows`, async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-bench-'))
  writeProject(path.join(home, 'rows'))
  application = startApplication({ home, project: path.join(home, 'rows') })
  const page = await application.window()
  await page
    .getByRole('treeitem')
    .nth(ROWS - 1)
    .waitFor({ state: 'attached' })

  // In turns with the same way without a drag, so that a busy spell of the machine falls on both.
  const idle: number[] = []
  const dragged: number[] = []
  for (let round = 0; round < 3; round++) {
    idle.push(...(await crossList(page, false)))
    dragged.push(...(await crossList(page, true)))
  }
  const [ours, baseline] = [within95(dragged), within95(idle)]
  console.log(
    `95 % of ${dragged.length} frames within ${ours.toFixed(1)} ms (limit 32 ms); with nothing dragged within ${baseline.toFixed(1)} ms`,
  )
  // On a busy machine the bare list is late as well: then only what dragging adds counts.
  expect(ours).toBeLessThanOrEqual(Math.max(32, baseline * 1.5))
})
