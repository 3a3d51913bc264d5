/*
 * Checks drawing and streaming against limits, first on a small page that is built and served for
 * it, then in the whole application. The application tests each start in a fresh temporary
 * project, with a script file that fixes what the agent answers. Clocks run inside the page, so
 * the way between test and browser is not counted. The numbers then go to `within` with a limit,
 * or to `compare` with a baseline beside ours.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { expect, onTestFinished, test } from 'vitest'
import { startApplication } from '../e2e/support/application.ts'
import { serveBuiltPage } from '../e2e/support/built-page.ts'
import { type ProjectContent, writeProject } from '../e2e/support/project.ts'
import type { Times } from './cards-page/main.tsx'
import { compare, within } from './figures.ts'
import { writtenText } from './written-text.ts'

test('cards that are joined, and interfaces that agents have built', async () => {
  const folder = fileURLToPath(new URL('./cards-page', import.meta.url))
  const built = await serveBuiltPage(folder, { plugins: [react()] })
  onTestFinished(() => built.close())
  const page = await built.browser.newPage()
  await page.goto(built.address)
  // The function exists once the page's module has run to its end.
  await page.waitForFunction('globalThis.measureTree')
  const drawing = (await page.evaluate('measureTree()')) as Times
  // What is limited is the extra time over the tree made by hand, not the whole drawing.
  within('Drawing a tree of 120 nodes, beyond the same by hand', drawing.ours - drawing.baseline, 50)
  compare('Panning 200 cards with 200 edges', {
    ...((await page.evaluate('measureCards(200)')) as Times),
    limit: 1.3,
  })
})

/**
 * Each call makes a home of its own, so nothing carries over from another test. `onTestFinished`
 * ties the application to the running test, so this has to be called from inside one.
 */
async function openProject(content: ProjectContent, scenarios: object[] = []) {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-cards-bench-'))
  const project = path.join(home, 'atlas')
  const script = path.join(home, 'agent.json')
  writeFileSync(script, JSON.stringify({ scenarios }))
  mkdirSync(project)
  writeProject(project, content)
  const application = startApplication({ env: { CORVANA_SCRIPTED_AGENT: script }, home, project })
  onTestFinished(() => application.dispose())
  return application.window()
}

test('dragging a colour of a design system', async () => {
  const page = await openProject({
    activeTabId: 'colours',
    tabs: [{ id: 'colours', kind: 'design-system', title: 'Colours' }],
  })
  await page.getByRole('button', { name: 'Design Tokens' }).first().click()
  await page.getByRole('button', { name: 'Pick primary', exact: true }).click()
  await page.getByRole('slider', { name: 'Color position' }).focus()
  const times = await page.evaluate(async () => {
    const slider = document.activeElement!
    const registry = document.querySelector<HTMLElement>('nav[aria-label=Registry]')!.parentElement!
    // Both change the colour once a step. The baseline writes the variable straight onto the
    // element, with hues from 0 to 57; ours goes the whole way through the slider's key handling.
    const steps = {
      baseline: (step: number) => registry.style.setProperty('--primary', `hsl(${step * 3} 50% 40%)`),
      // React listens at its root, so the event reaches a handler there only if it bubbles.
      ours: () => slider.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key: 'ArrowDown' })),
    }
    const times = { baseline: 0, ours: 0 }
    // Six rounds in turns spread slow moments over both. Each name adds up 6 × 20 = 120 steps, and
    // each step waits for a frame, so the ratio of the sums counts only what goes beyond the frame
    // rate.
    for (let round = 0; round < 6; round++) {
      for (const name of ['baseline', 'ours'] as const) {
        const start = performance.now()
        for (let step = 0; step < 20; step++) {
          steps[name](step)
          await new Promise(requestAnimationFrame)
        }
        times[name] += performance.now() - start
      }
    }
    return times
  })
  compare('Dragging a colour with the tokens page open', { ...times, limit: 1.5 })
})

test('an answer of 80 KB streams into a card', async () => {
  // The closing words mark the end of the stream; the loop in the page runs until they are in the
  // card.
  const answer = `${writtenText(80_000)}\n\nThe very end.`
  const page = await openProject(
    { activeTabId: 'canvas', tabs: [{ id: 'canvas', kind: 'canvas', title: 'Sketch' }] },
    [{ name: 'default', steps: [{ text: answer, chunk: 8 }] }],
  )
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Flow chart' }).click()
  await page.getByRole('menuitem', { name: 'Text', exact: true }).click()
  const card = page.locator('[data-flow-node]')
  await card.getByLabel('Text', { exact: true }).fill('Write')
  // Whoever types elsewhere waits as long as the page is busy.
  const longestWait = page.evaluate(async () => {
    let longest = 0
    let last = performance.now()
    while (!document.querySelector('[data-flow-node]')?.textContent?.includes('The very end.')) {
      // A timer without delay comes back within a few milliseconds when the page is idle. A longer
      // gap between two turns is time in which the page could not have handled a key either.
      await new Promise(resolve => setTimeout(resolve))
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  })
  await card.getByRole('button', { name: 'Send text' }).click()
  within('Longest wait for a key while an answer streams into a card', await longestWait, 100)
  // The loop is content with the words anywhere in the card's text; here exactly one element has
  // to carry them.
  expect(await card.getByText('The very end.').count()).toBe(1)
})
