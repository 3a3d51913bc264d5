import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mindMapTopics } from '../src/shared/canvas/mind-map-data.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()
const sketch = { id: 'canvas-1', kind: 'canvas', title: 'Sketch' } as const

interface MapShape {
  props: { data: unknown; h: number; w: number }
  type: string
}

const mapsIn = (folder: string) => {
  const { data } = JSON.parse(readFileSync(path.join(folder, '.corvana/tabs/canvas-1.json'), 'utf8'))
  return Object.values<MapShape>(data.document.store).filter(({ type }) => type === 'mind-elixir')
}
const topic = (page: Page, text: string) =>
  page.locator('me-tpc').filter({ has: page.getByText(text, { exact: true }) })
const topics = (page: Page) => page.locator('me-tpc .text').allTextContents()

test('a map grows by the keyboard, its topics are cut and pasted, and what was undone stays undone', async () => {
  const { application, folder, page } = await shared.open({ activeTabId: sketch.id, tabs: [sketch] })
  await page.getByRole('button', { exact: true, name: 'Add' }).click()
  await page.getByRole('menuitem', { name: 'Mind map' }).click()
  await topic(page, 'Central topic').click()
  await page.getByRole('toolbar', { name: 'Node toolbar' }).waitFor()

  await page.keyboard.press('Tab')
  await page.keyboard.type('Costs')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Time')
  await page.keyboard.press('Enter')
  await expect.poll(() => topics(page)).toEqual(['Central topic', 'Costs', 'Time'])
  await page.getByRole('button', { name: /^Select/, pressed: true }).waitFor()

  await page.keyboard.press('Control+x')
  await expect.poll(() => topics(page)).toEqual(['Central topic', 'Costs'])
  await topic(page, 'Costs').click()
  await page.keyboard.press('Control+v')
  await expect.poll(() => topics(page)).toEqual(['Central topic', 'Costs', 'Time'])
  await page.getByRole('button', { name: 'Collapse 1 child nodes' }).click()
  await expect.poll(() => topics(page)).toEqual(['Central topic', 'Costs'])

  await topic(page, 'Costs').click()
  await page.keyboard.press('Enter')
  await page.keyboard.type('Undone')
  await page.keyboard.press('Enter')
  await expect.poll(() => topics(page)).toContain('Undone')
  await page.keyboard.press('Control+z')
  await expect.poll(() => topics(page)).toEqual(['Central topic', 'Costs'])
  await topic(page, 'Costs').dblclick()
  // It isn't entered, and is stored all the same, also with the window that closes.
  await page.keyboard.type(' a')
  await expect.poll(() => JSON.stringify(mapsIn(folder))).toContain('Costs a')
  await page.keyboard.type('nd')
  await application.quit()
  const maps = mapsIn(folder)
  expect(maps.map(({ props }) => mindMapTopics(props.data))).toEqual(['Central topic\nCosts and\nTime'])
  expect(maps[0]!.props).toMatchObject({ h: 420, w: 640 })

  const again = await shared.startAgain()
  await topic(again.page, 'Costs and').waitFor()
  expect(await again.page.getByRole('button', { name: 'Expand 1 child nodes' }).last().textContent()).toBe(
    '1',
  )
  await topic(again.page, 'Central topic').click()
  await again.page.keyboard.press('Delete')
  await expect.poll(() => topics(again.page)).toEqual([])
  await again.page.keyboard.press('Control+z')
  await expect.poll(() => topics(again.page)).toEqual(['Central topic', 'Costs and'])
  // Beside the topics one selects the whole map.
  await again.page.locator('.canvas-mind-map__frame').click({ position: { x: 12, y: 12 } })
  await again.page.keyboard.press('Control+c')
  const copied = () =>
    again.page.evaluate(async () => (await navigator.clipboard.read()).flatMap(({ types }) => types))
  await expect.poll(copied).toContain('text/html')
  await again.page.keyboard.press('Control+v')
  await expect.poll(() => topics(again.page)).toHaveLength(4)
  await again.page.keyboard.press('Control+z')
  await expect.poll(() => topics(again.page)).toHaveLength(2)
  await again.page.locator('.canvas-mind-map__frame').click({ position: { x: 12, y: 12 } })
  await again.page.keyboard.press('Delete')
  await expect.poll(() => topics(again.page)).toEqual([])
  await again.page.keyboard.press('Control+z')
  await expect.poll(() => topics(again.page)).toEqual(['Central topic', 'Costs and'])
  await topic(again.page, 'Costs and').click()
  await again.page.keyboard.press('d')
  await again.page.getByRole('button', { exact: true, name: 'Draw', pressed: true }).waitFor()
  expect(await topics(again.page)).toEqual(['Central topic', 'Costs and'])
  await expect.poll(() => again.page.evaluate(() => document.activeElement?.role)).toBe('application')
})

test('who writes on behind a topic chooses no tool, until he pauses or presses something else', async () => {
  const { page } = await shared.open({ activeTabId: sketch.id, tabs: [sketch] })
  await page.getByRole('button', { exact: true, name: 'Add' }).click()
  await page.getByRole('menuitem', { name: 'Mind map' }).click()
  await topic(page, 'Central topic').dblclick()
  const select = page.getByRole('button', { name: /^Select/, pressed: true })
  for (const key of ['Tab', 'Enter']) {
    await page.keyboard.type(' and')
    await page.keyboard.press(key)
    await page.keyboard.type('More here')
    await select.waitFor()
    await topic(page, `Central topic and${key === 'Tab' ? '' : ' and'}`).dblclick()
  }
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await page.keyboard.press('d')
  await page.getByRole('button', { exact: true, name: 'Draw', pressed: true }).waitFor()
  await page.keyboard.press('v')
  await topic(page, 'Central topic and and').dblclick()
  await page.keyboard.press('Enter')
  await page.waitForTimeout(1200)
  await page.keyboard.press('d')
  await page.getByRole('button', { exact: true, name: 'Draw', pressed: true }).waitFor()
})

test('a file that is no picture changes no topic, and says so', async () => {
  const { application, folder, page } = await shared.open({ activeTabId: sketch.id, tabs: [sketch] })
  await page.getByRole('button', { exact: true, name: 'Add' }).click()
  await page.getByRole('menuitem', { name: 'Mind map' }).click()
  await topic(page, 'Central topic').click()
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Insert image' }).click(),
  ])
  await chooser.setFiles({ buffer: Buffer.from('no picture'), mimeType: 'image/png', name: 'a.png' })
  await page.getByText('Unable to load image.').waitFor()
  await application.quit()
  expect(mapsIn(folder)).toHaveLength(1)
  expect(JSON.stringify(mapsIn(folder))).not.toContain('image')
})

test('a map joins other selected shapes with Shift, and as a whole it is the canvas’s to duplicate and undo', async () => {
  const { folder, page } = await shared.open({ activeTabId: sketch.id, tabs: [sketch] })
  await page.getByRole('button', { exact: true, name: 'Add' }).click()
  await page.getByRole('menuitem', { name: 'Mind map' }).click()
  await topic(page, 'Central topic').waitFor()
  const map = page.locator('.canvas-mind-map').first()
  const { x, y } = (await map.boundingBox())!
  await page.keyboard.press('Escape')
  await page.keyboard.press('r')
  await page.mouse.move(x, y - 120)
  await page.mouse.down()
  await page.mouse.move(x + 80, y - 60, { steps: 4 })
  await page.mouse.up()
  const both = page.getByRole('button', { exact: true, name: 'Group' })
  const press = () => map.click({ modifiers: ['Shift'], position: { x: 20, y: 20 } })
  await press()
  await both.waitFor()
  await press()
  await both.waitFor({ state: 'detached' })
  await page.getByRole('toolbar', { name: 'Shape style toolbar' }).waitFor()

  await map.click({ position: { x: 20, y: 20 } })
  await page.keyboard.press('Control+d')
  await expect.poll(() => mapsIn(folder)).toHaveLength(2)
  await page.keyboard.press('Control+z')
  await expect.poll(() => mapsIn(folder)).toHaveLength(1)
})
