import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })

const form = {
  type: 'Card',
  children: [
    { type: 'Button', text: 'Order' },
    { type: 'Input', id: 'email', props: { placeholder: 'you@example.com' } },
  ],
}

const scenarios = [
  { name: 'repeat', words: ['repeat them'], steps: [{ text: '```text\n{{message}}\n```' }] },
  { name: 'failure', words: ['something impossible'], steps: [{ fail: 'No credit left.' }] },
  {
    name: 'colours',
    words: ['three colours'],
    steps: [{ text: '- red\n- **green**', chunk: 3, everyMs: 10 }],
  },
  { name: 'form', words: ['order form'], steps: [{ text: `\`\`\`json\n${JSON.stringify(form)}\n\`\`\`` }] },
]

async function addCard(page: Page, kind: string): Promise<void> {
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Flow chart' }).click()
  await page.getByRole('menuitem', { name: kind, exact: true }).click()
}

const card = (page: Page, title: string) => page.getByRole('group', { name: `Step：${title}` })

async function ask(card: Locator, request: string): Promise<void> {
  await card.getByLabel('Text', { exact: true }).fill(request)
  await card.getByRole('button', { name: 'Send text' }).click()
}

test('cards ask an agent one after the other, and an interface keeps what was done in it', async () => {
  const { page } = await shared.open({
    activeTabId: 'canvas-1',
    scenarios,
    tabs: [{ id: 'canvas-1', kind: 'canvas', title: 'Sketch' }],
  })
  await addCard(page, 'Text')
  await ask(card(page, 'Text'), 'Name three colours')
  const first = card(page, 'Name three colours')
  await first.locator('strong', { hasText: 'green' }).waitFor()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await expect.poll(() => first.getByLabel('Text', { exact: true }).inputValue()).toBe('Name three colours')
  await page.getByRole('button', { name: 'Result', exact: true }).click()
  await first.locator('strong', { hasText: 'green' }).waitFor()

  // Pulled out of the card over empty canvas: what it leads to is asked for.
  const { height, width, x, y } = (await first.boundingBox())!
  await page.mouse.move(x + width, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width + 40, y + height / 2, { steps: 4 })
  await page.mouse.move(x + width / 2, y + height + 180, { steps: 4 })
  await page.mouse.up()
  await page.getByRole('menuitem', { name: 'Text', exact: true }).click()
  await expect.poll(() => page.locator('[data-flow-edge]').count()).toBe(1)
  await page.keyboard.press('Shift+1')
  await ask(card(page, 'Text'), 'Repeat them')
  const second = card(page, 'Repeat them')
  await second.getByText(/"text":"- red.*green/).waitFor()

  // The last answer stays beside the reason why there is no new one.
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await ask(second, 'Do something impossible')
  await second.getByRole('alert').getByText('No credit left.').waitFor()
  await second.getByText(/"text":"- red.*green/).waitFor()

  await addCard(page, 'Component')
  await ask(card(page, 'Component'), 'An order form')
  const built = card(page, 'An order form')
  await built.getByRole('button', { name: 'Order' }).click()
  await built.getByPlaceholder('you@example.com').fill('a@b.c')
  await page.getByRole('button', { name: 'Expand', exact: true }).click()
  await page.getByRole('button', { name: 'Collapse flow node' }).waitFor()
  await expect.poll(() => page.getByPlaceholder('you@example.com').inputValue()).toBe('a@b.c')
  await page.getByRole('button', { name: 'Collapse flow node' }).click()

  const again = await shared.startAgain()
  const kept = card(again.page, 'An order form').getByPlaceholder('you@example.com')
  await expect.poll(() => kept.inputValue()).toBe('a@b.c')
  await expect.poll(() => again.page.locator('[data-flow-edge]').count()).toBe(1)
})
