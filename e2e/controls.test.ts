/*
 * Drives the built controls page in a browser and checks accessibility, network requests,
 * overlays, trees drawn from JSON, and reduced motion. The page is built and served once, while
 * open() replaces the browser context and with it the page and the list of requests that the tests
 * share. The two groups with a beforeAll of their own open the page once for all their tests, so a
 * test there has to close what it opens. Because of the shared page the tests have to run one
 * after another.
 */
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { accessibilityFaults } from './support/accessibility.ts'
import { type BuiltPage, serveBuiltPage } from './support/built-page.ts'

/** The control kit in a real browser. */
const controls = fileURLToPath(new URL('controls-page', import.meta.url))

let built: BuiltPage
let page: Page
let requests: string[]

beforeAll(async () => {
  built = await serveBuiltPage(controls, { configFile: path.join(controls, 'vite.config.mjs') })
})
// When serving the page has failed, built is still unset; the optional call keeps a second error
// from hiding the first.
afterAll(() => built?.close())

async function open(options: { reducedMotion?: 'reduce'; theme?: 'dark' | 'light' } = {}) {
  // There is no page yet on the first call. Later a fresh context keeps the motion setting and
  // state of one test out of the next.
  await page?.context().close()
  const context = await built.browser.newContext({
    viewport: { width: 1100, height: 760 },
    reducedMotion: options.reducedMotion,
  })
  page = await context.newPage()
  requests = []
  // Attached before the page loads, or its first requests would be missing from the list.
  page.on('request', request => requests.push(request.url()))
  await page.goto(options.theme === 'dark' ? `${built.address}?dark` : built.address)
  await page.getByRole('heading', { name: 'Controls' }).waitFor()
}

/** What an accessibility check finds serious or critical. */
const seriousFaults = async (within?: string) =>
  (await accessibilityFaults(page, within)).filter(fault => /^(?:serious|critical)/.test(fault))

describe.each(['light', 'dark'] as const)('in the %s theme', theme => {
  test('every control is named and readable, and nothing comes from the network', async () => {
    await open({ theme })
    // The catalogue's sample of a toggle is called by what it does.
    expect((await seriousFaults()).filter(fault => !fault.includes('"Toggle emphasis"'))).toEqual([])
    // Data URLs carry their content with them and reach no server, so they pass along with what
    // the page's own address serves.
    expect(
      requests.filter(request => !request.startsWith(built.address) && !request.startsWith('data:')),
    ).toEqual([])
  })
})

describe('overlays', () => {
  beforeAll(() => open())

  // The name in the catalogue and the role its overlay takes. Four of them share the role dialog,
  // so the role alone does not tell them apart.
  const cases = [
    ['dialog', 'dialog'],
    ['alert-dialog', 'alertdialog'],
    ['sheet', 'dialog'],
    ['drawer', 'dialog'],
    ['popover', 'dialog'],
    ['dropdown-menu', 'menu'],
    ['select', 'listbox'],
  ] as const

  // An element also contains itself, so the focus may be on the overlay or on something in it.
  // Polled, as the focus may arrive after the overlay shows.
  const holdsFocus = (overlay: Locator) =>
    expect.poll(() => overlay.evaluate(element => element.contains(document.activeElement))).toBe(true)

  const frameOf = (name: string, place: 'in a box' | 'over the window') =>
    page.getByTestId(`${name} ${place}`)
  const trigger = (name: string, place: 'in a box' | 'over the window' = 'over the window') =>
    frameOf(name, place).locator('button').first()

  test.each(cases)(
    '%s works from the keyboard, stays inside, and gives the focus back',
    async (name, role) => {
      for (const place of ['over the window', 'in a box'] as const) {
        const opener = trigger(name, place)
        await opener.focus()
        await page.keyboard.press('Enter')
        const overlay = page.locator(`[role=${role}][data-state]`)
        // Being visible is not enough, so the next step waits for running animations. It passes
        // over those that do not run exactly once, since an endless one would never finish.
        await overlay.waitFor()
        // Where it comes to rest, not where it starts from.
        await page.waitForFunction(() =>
          document
            .getAnimations()
            .every(one => one.effect?.getTiming().iterations !== 1 || one.playState === 'finished'),
        )
        await holdsFocus(overlay)
        // Comes after the animations, because text that is still fading in could be reported for
        // poor contrast.
        expect(await seriousFaults(`[role=${role}][data-state]`)).toEqual([])

        const box =
          place === 'in a box'
            ? await frameOf(name, place).getByTestId('registry-preview').boundingBox()
            : null
        // The limits are the edges of the preview for a box, and those of the viewport otherwise.
        const frame = box ?? { x: 0, y: 0, ...page.viewportSize()! }
        /** How far it stands out on each side. */
        const excess = async () => {
          // Left, top, right and bottom in turn, where a positive length juts out. In a frame 1100
          // wide at x 0, an overlay 250 wide at x 900 gives 0 - 900 = -900 on the left, which is
          // dropped, and 900 + 250 - 0 - 1100 = 50 on the right, which is kept.
          const own = (await overlay.boundingBox())!
          return [
            frame.x - own.x,
            frame.y - own.y,
            own.x + own.width - frame.x - frame.width,
            own.y + own.height - frame.y - frame.height,
          ].filter(length => length > 0)
        }
        await expect.poll(excess).toEqual([])

        await page.keyboard.press('Escape')
        // The locator knows the role but not the place, so an overlay that is still closing would
        // be a second match in the next round.
        await overlay.waitFor({ state: 'detached' })
        await expect.poll(() => opener.evaluate(element => element === document.activeElement)).toBe(true)
      }
    },
  )

  // A busy page hears both keys in one go.
  test.each(['dropdown-menu', 'select'])('%s has Enter choose what a key has just led to', async name => {
    await trigger(name).focus()
    await page.keyboard.press('Enter')
    const list = page.locator(':is([role=menu], [role=listbox])[data-state=open]')
    await holdsFocus(list)
    // All keys are sent within one evaluate call. The focus therefore has to have moved by the
    // time dispatchEvent returns, with no pause in which the page could catch up; an Enter that
    // follows at once would otherwise reach the item before.
    const { first, led } = await list.evaluate(element => {
      // Disabled items are not counted, so the second enabled item is number 1 even if a disabled
      // one stands between.
      const items = [...element.querySelectorAll(':is([role^=menuitem], [role=option]):not([data-disabled])')]
      const press = (key: string) => {
        const event = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, key })
        document.activeElement!.dispatchEvent(event)
        // The place of the item that now has the focus, or -1 when none of them has it.
        return items.indexOf(document.activeElement!)
      }
      const first = press('Home')
      // The two presses run from left to right: the arrow leads from item 0 to 1, then the first
      // letter of item 0 leads back to it, which makes [1, 0].
      return { first, led: [press('ArrowDown'), press(items[first]!.textContent!.trim()[0]!)] }
    })
    expect(first).toBe(0)
    expect(led).toEqual([1, 0])
    await page.keyboard.press('Escape')
    await holdsFocus(trigger(name))
  })

  test.each(['dialog', 'dropdown-menu', 'select'])(
    '%s leaves the focus to what the user has turned to',
    async name => {
      // The popover is not opened here; its trigger merely serves as another element that can take
      // the focus.
      const other = trigger('popover')
      await trigger(name).focus()
      await page.keyboard.press('Enter')
      const overlay = page.locator('[data-state=open]:is([role=dialog], [role=listbox], [role=menu])')
      await holdsFocus(overlay)
      await page.keyboard.press('Escape')
      // The overlay may still be closing at this point. If it gave the focus back at the end
      // regardless, it would take it away from here.
      await other.focus()
      await page
        .locator('[data-state=closed]:is([role=dialog], [role=listbox], [role=menu])')
        .waitFor({ state: 'detached' })
      // Leaves time for a late return of the focus. Without the pause the check could pass just
      // before the focus was moved.
      await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 50)))
      expect(await other.evaluate(element => element === document.activeElement)).toBe(true)
    },
  )

  test('a dialog without a trigger of its own gives the focus back too', async () => {
    const opener = page.getByRole('button', { name: 'Without a trigger' })
    await opener.focus()
    await page.keyboard.press('Enter')
    await holdsFocus(page.getByRole('dialog'))
    await page.keyboard.press('Escape')
    await expect.poll(() => opener.evaluate(element => element === document.activeElement)).toBe(true)
  })
})

describe('an interface that an agent has built', () => {
  beforeAll(() => open())

  const box = () => page.getByTestId('component-tree')
  // Fill replaces the text in one go, so the page gets a whole tree at once and no half-written
  // JSON.
  const draw = (tree: object) => page.getByLabel('Tree', { exact: true }).fill(JSON.stringify(tree))

  test('has every class that agents are told about', async () => {
    const folder = fileURLToPath(new URL('../prompts/flow-node-component/rules', import.meta.url))
    const rules = ['styling.en.md', 'design-tokens.en.md'].filter(name => readdirSync(folder).includes(name))
    // Takes each piece in backticks from lines that begin with a dash and a space: a line with
    // flex and grid in backticks gives both names.
    const listed = rules.flatMap(name =>
      readFileSync(path.join(folder, name), 'utf8')
        .split('\n')
        .filter(line => line.startsWith('- '))
        .flatMap(line => [...line.matchAll(/`([^`]+)`/g)].map(([, name]) => name!)),
    )
    // With no names to look for, nothing could be missing and the test would pass. This catches
    // rules that have moved or are written in another notation.
    expect(listed.length).toBeGreaterThan(80)
    const missing = await page.evaluate(names => {
      const selectors = new Set<string>()
      // Goes down into rules that hold others, such as layers and media queries, as a class may be
      // defined at any depth.
      const collect = (rules: CSSRuleList) => {
        for (const rule of rules) {
          if (rule instanceof CSSStyleRule) {
            // Classes that say the same share a rule.
            for (const selector of rule.selectorText.split(', ')) selectors.add(selector)
          }
          if ('cssRules' in rule) collect(rule.cssRules as CSSRuleList)
        }
      }
      for (const sheet of document.styleSheets) collect(sheet.cssRules)
      // Selectors hold names in escaped form: p-1.5 stands there as p-1\.5 and would not be found
      // as it is.
      return names.filter(name => !selectors.has(`.${CSS.escape(name)}`))
    }, listed)
    expect(missing).toEqual([])
  })

  test('covers its own box at most', async () => {
    await draw({ type: 'Card', props: { className: 'fixed inset-0 z-50' }, text: 'Everywhere' })
    const frame = (await box().boundingBox())!
    const cardBox = async () => (await box().getByText('Everywhere').boundingBox())!
    // The box has a border of one pixel and the card starts inside it. A box at x 20 puts the card
    // at 21, whereas a card fixed to the window would be at 0.
    await expect.poll(cardBox).toMatchObject({ x: frame.x + 1, y: frame.y + 1 })
    const card = await cardBox()
    expect(card.width).toBeLessThanOrEqual(frame.width)
    expect(card.height).toBeLessThanOrEqual(frame.height)
  })

  test('opens its dialog without taking keyboard or pointer from the rest, and closes it', async () => {
    const title = { type: 'DialogTitle', text: 'Welcome' }
    const button = { type: 'Button', text: 'Again' }
    await draw({
      type: 'Dialog',
      props: { open: true },
      children: [
        { type: 'DialogTrigger', props: { asChild: true }, children: [button] },
        { type: 'DialogContent', children: [title] },
      ],
    })
    const dialog = box().getByRole('dialog', { name: 'Welcome' })
    await dialog.waitFor()
    const field = page.getByLabel('Tree', { exact: true })
    // Filling the field gave it the focus, and the dialog that opened since must not have taken
    // it.
    expect(await field.evaluate(element => element === document.activeElement)).toBe(true)
    // Playwright clicks only where the element itself would receive the pointer, so a layer over
    // the page would make this fail.
    await field.click()
    // The tree says open: true throughout, yet the dialog has to close, open again by its trigger,
    // and close once more.
    await dialog.getByRole('button', { name: 'Close' }).click()
    await dialog.waitFor({ state: 'detached' })
    await box().getByRole('button', { name: 'Again' }).click()
    await dialog.waitFor()
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
  })
})

test('with reduced motion nothing moves', async () => {
  await open({ reducedMotion: 'reduce' })
  // Lists the durations of animations that take more than a millisecond in total. One of 0.01 ms
  // run once passes, one of 150 ms is listed, and an endless one is listed however short its
  // rounds are, unless they last 0.
  const moving = () =>
    page.evaluate(() =>
      document.getAnimations().flatMap(animation => {
        const { duration, iterations } = animation.effect!.getComputedTiming()
        return Number(duration) * Number(iterations) > 1 ? [String(duration)] : []
      }),
    )
  expect(await moving()).toEqual([])
  // Opening a sheet gives the second check an overlay's entrance to look at, which the resting
  // page does not have.
  await page.getByRole('button', { name: 'Open sheet' }).first().click()
  await page.getByRole('dialog').waitFor()
  expect(await moving()).toEqual([])
})
