import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createCanvasSchema } from '../src/shared/canvas/schema.ts'
import { defaultShapeProps, GEO_DEFAULTS } from '../src/shared/canvas/shape-defaults.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()
const sketch = { id: 'canvas-1', kind: 'canvas', title: 'Sketch' } as const

const shape = (type: string, index: string, place: object, props: object) => ({
  id: `shape:${type}`,
  index,
  isLocked: false,
  meta: {},
  opacity: 1,
  parentId: 'page:page',
  props,
  rotation: 0,
  type,
  typeName: 'shape',
  ...place,
})
const box = {
  ...GEO_DEFAULTS,
  align: 'middle',
  font: 'sans',
  geo: 'rectangle',
  growY: 0,
  h: 120,
  labelColor: 'black',
  richText: { content: [{ type: 'paragraph' }], type: 'doc' },
  scale: 1,
  size: 'm',
  url: '',
  verticalAlign: 'middle',
  w: 160,
}
const records = [
  { id: 'page:page', index: 'a1', meta: {}, name: 'Page 1', typeName: 'page' },
  shape('geo', 'a1', { x: 80, y: 120 }, box),
  shape('frame', 'a2', { x: 360, y: 120 }, { color: 'black', h: 200, name: 'Hero', w: 320 }),
  // Its text field lies under the corner of the first one.
  shape('flow-node', 'a3', { x: 200, y: 180 }, { ...defaultShapeProps('flow-node'), h: 180, w: 150 }),
]
const stored = {
  data: {
    document: {
      schema: createCanvasSchema().serialize(),
      store: Object.fromEntries(records.map(record => [record.id, record])),
    },
  },
  revision: 1,
  savedAt: '2026-01-01T00:00:00.000Z',
  schemaVersion: 1,
  tabId: sketch.id,
}

async function openSketch() {
  const { folder, page } = await shared.open({
    activeTabId: sketch.id,
    files: { '.corvana/tabs/canvas-1.json': JSON.stringify(stored) },
    tabs: [sketch],
  })
  await shapeOf(page, 'geo').waitFor()
  const read = (type: string) =>
    JSON.parse(readFileSync(path.join(folder, '.corvana/tabs/canvas-1.json'), 'utf8')).data.document.store[
      `shape:${type}`
    ]
  return { page, read }
}

const shapeOf = (page: Page, type: string) =>
  page.locator(`section:not([inert]) [data-shape-id="shape:${type}"]`).first()
const bar = (page: Page) => page.getByRole('toolbar', { name: 'Shape style toolbar' })

/** From one share of a control's width and height to another, in many small steps. */
async function drag(page: Page, control: Locator, from: [number, number], to: [number, number]) {
  const { height, width, x, y } = (await control.boundingBox())!
  await page.mouse.move(x + width * from[0], y + height * from[1])
  await page.mouse.down()
  await page.mouse.move(x + width * to[0], y + height * to[1], { steps: 10 })
  await page.mouse.up()
}

test('a colour is mixed, taken back and brought again in one step each, and a gradient is there after a restart', async () => {
  const { page, read } = await openSketch()
  await shapeOf(page, 'geo').click({ force: true })
  await bar(page).getByRole('button', { name: 'Fill style' }).click()
  const plane = page.getByRole('slider', { name: 'Saturation and brightness' })
  await drag(page, plane, [0.5, 0.5], [0.99, 0.01])
  await page.keyboard.press('Escape')
  await plane.waitFor({ state: 'detached' })
  // A colour on the way may have been saved, too.
  const shown = () => shapeOf(page, 'geo').locator('path').first().getAttribute('fill')
  await expect.poll(async () => read('geo').props.fillColor === (await shown())).toBe(true)
  const mixed = await shown()
  await page.keyboard.press('Control+z')
  await expect.poll(() => read('geo').props.fillColor).toBeUndefined()
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(() => read('geo').props.fillColor).toBe(mixed)

  await page.getByTestId('canvas').getByText('Hero').click()
  await bar(page).getByRole('button', { name: 'Fill' }).click()
  await page.getByRole('tab', { name: 'Image' }).click()
  const chooser = page.locator('input[aria-label="Shape fill image"]')
  await chooser.setInputFiles({ buffer: Buffer.from('words'), mimeType: 'text/plain', name: 'a.txt' })
  await page.getByText('Please select a valid image file.').waitFor()
  await page.getByRole('tab', { name: 'Gradient' }).click()
  await page.getByRole('button', { name: 'Add gradient stop' }).click()
  await page.getByRole('textbox', { name: 'Gradient stop 2 position' }).fill('30')
  await page.keyboard.press('Enter')
  const offsets = (shown: Page) =>
    shapeOf(shown, 'frame')
      .locator('stop')
      .evaluateAll(stops => stops.map(stop => stop.getAttribute('offset')))
  await expect.poll(() => offsets(page)).toEqual(['0%', '30%', '100%'])
  const again = await shared.startAgain()
  await expect.poll(() => offsets(again.page)).toEqual(['0%', '30%', '100%'])
})

test('the keyboard reaches the bar and its panel, and nothing typed there reaches the canvas', async () => {
  const { page, read } = await openSketch()
  await shapeOf(page, 'geo').click({ force: true })
  await bar(page).waitFor()
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))
  const tabTo = async (name: string) => {
    for (let count = 0; count < 40 && (await focused()) !== name; count++) await page.keyboard.press('Tab')
    await expect.poll(focused).toBe(name)
  }
  await page.keyboard.press('Control+Enter')
  await expect.poll(focused).toBe('Fill style')
  await page.keyboard.press('Enter')
  await page.getByRole('slider', { name: 'Hue' }).waitFor()
  // The panel takes the focus when it has opened.
  await expect.poll(focused).not.toBe('Fill style')
  await tabTo('black')
  await page.keyboard.press('Enter')
  await expect.poll(() => read('geo').props.fillColor).toBe('black')
  await page.keyboard.press('Escape')
  await page.getByRole('slider', { name: 'Hue' }).waitFor({ state: 'detached' })
  await expect.poll(focused).toBe('Fill style')
  await page.keyboard.press('Delete')
  await tabTo('Element settings')
  await page.keyboard.press('Enter')
  await page.getByRole('complementary', { name: 'Element settings panel' }).waitFor()
  const width = page.getByRole('textbox', { name: 'Shape width' })
  await width.fill('300')
  await width.press('Enter')
  await expect.poll(() => read('geo').props.w).toBe(300)

  await drag(page, page.getByRole('button', { name: 'Adjust Shape X position' }), [0.5, 0.5], [4, 0.5])
  await expect.poll(() => read('geo').x).toBeGreaterThan(80)
  await width.press('Escape')
  await page.keyboard.press('Control+z')
  await expect.poll(() => [read('geo').x, read('geo').props.w]).toEqual([80, 300])

  await page.getByRole('button', { name: 'Close element settings panel' }).click()
  await page.getByRole('button', { name: 'Toggle layers' }).click()
  const row = (name: string) => page.getByRole('treeitem', { name })
  await row('Hero').focus()
  await page.keyboard.press('ArrowDown')
  await expect.poll(focused).toBe('Rectangle')
  await page.keyboard.press('F2')
  await page.keyboard.type('Roof')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Roof')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await expect.poll(() => row('Hero').getAttribute('aria-selected')).toBe('true')
  await expect.poll(() => read('geo')).toMatchObject({ meta: { name: 'Roof' }, x: 80 })
})

test('behind a choice or an answer in a bar the next key is meant for the canvas', async () => {
  const { page } = await openSketch()
  const { keyboard } = page
  await page.getByTestId('canvas').getByText('Hero').click()
  await bar(page).getByRole('combobox', { name: 'Frame aspect ratio' }).click()
  await page.getByRole('option', { name: /1:1/ }).click()
  // The list is still on its way out.
  await keyboard.press('l')
  await page.getByRole('button', { name: 'Line', exact: true, pressed: true }).waitFor()
  await keyboard.press('v')
  await keyboard.press('Delete')
  await shapeOf(page, 'frame').waitFor({ state: 'detached' })

  await shapeOf(page, 'geo').click({ force: true })
  await bar(page).getByRole('button', { name: 'AI chat' }).click()
  await keyboard.type('Greener')
  await keyboard.press('Enter')
  await keyboard.press('Delete')
  await shapeOf(page, 'geo').waitFor({ state: 'detached' })
})

test('what is pulled or pressed at a selected shape lies over a card’s text and above the tools', async () => {
  const { page, read } = await openSketch()
  const box = shapeOf(page, 'geo')
  await box.click({ force: true, position: { x: 20, y: 20 } })
  await bar(page).waitFor()
  await drag(page, box, [1, 1], [1.25, 1.25])
  await expect.poll(() => read('geo').props.w).toBeGreaterThan(180)

  const tools = (await page.getByRole('toolbar', { name: 'Tools' }).boundingBox())!
  const { y } = (await box.boundingBox())!
  await page.mouse.wheel(0, y - tools.y)
  await expect.poll(async () => (await box.boundingBox())!.y).toBeGreaterThan(tools.y - 5)
  const { height, y: top } = (await bar(page).boundingBox())!
  expect(top + height).toBeLessThan(tools.y)
})
