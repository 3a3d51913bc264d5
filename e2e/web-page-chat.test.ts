import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from './support/application.ts'
import { shareApplication } from './support/shared-application.ts'
import { Site } from './support/site.ts'

const shared = shareApplication({ scriptedAgent: true })
let application: Application
let page: Page

const site = new Site((request, response) => {
  const { pathname } = new URL(request.url ?? '', site.origin)
  if (pathname === '/never') return
  response.setHeader('content-type', 'text/html')
  if (pathname === '/sign-in') response.setHeader('set-cookie', 'user=ada; Max-Age=86400')
  response.end(`<title>About ${pathname}</title><main><h1>Ships of ${pathname}</h1>
    <p id="quote">The harbour closes at noon.</p><p style="display: none">hidden</p>
    <div style="visibility: hidden"><b>unseen</b></div><div contenteditable>drafted</div>
    <textarea>typed</textarea><label>Name <input value="ada"></label>
    <a href="/next?token=secret">next</a><b>${request.headers.cookie ?? 'nobody'}</b></main>
    ${pathname === '/huge' ? `<div hidden>${'<i>x</i> '.repeat(100_000)}</div>` : ''}
    ${pathname === '/broken' ? '<script>Array.prototype.push = String.prototype.trim = document.createTreeWalker = () => { throw 1 }</script>' : ''}`)
})
beforeAll(() => site.start())
afterAll(() => site.stop())

const field = () => page.getByLabel('Browser address').filter({ visible: true })
const webPage = (pathname: string) =>
  application.page(address => address.origin === site.origin && address.pathname === pathname)
const dock = () => page.getByRole('complementary', { name: 'Chat' })

async function open(pathname: string): Promise<Page> {
  ;({ application, page } = await shared.open())
  await page.getByRole('combobox', { name: 'Search or enter address' }).fill(site.origin + pathname)
  await page.keyboard.press('Enter')
  await page.getByRole('treeitem', { name: `About ${pathname}` }).waitFor()
  return webPage(pathname)
}

async function visit(pathname: string): Promise<Page> {
  await field().fill(site.origin + pathname)
  await field().press('Enter')
  await page.getByRole('treeitem', { name: `About ${pathname}` }).waitFor()
  return webPage(pathname)
}

let asked = 0
/** Has the agent beside the page call a tool, and answers what it heard. */
async function ask(callTool: string, args: object = {}): Promise<string> {
  asked += 1
  const mark = `heard ${asked}: `
  const end = ` end of ${asked}`
  shared.play([
    { name: 'default', steps: [{ arguments: args, callTool }, { text: `${mark}{{result}}${end}` }] },
  ])
  const box = dock().getByRole('textbox', { name: /^(Ask about|Queue)/ })
  await box.fill(`Question ${asked}`)
  await box.press('Enter')
  const answer = dock().getByRole('log').getByText(mark).last()
  // A long one is shown bit by bit.
  await expect.poll(() => answer.innerText()).toContain(end)
  return (await answer.innerText()).split(mark)[1]!.split(end)[0]!
}

/** A page has a second to be read. That may be too short on a busy machine, and the agent, who hears so, asks again. */
async function readPage(scope: 'article' | 'controls'): Promise<string> {
  let text = ''
  const read = async () => {
    text = await ask('browser_read_page_context', { scope })
    return text
  }
  await expect.poll(read).not.toContain('no longer exposes readable context')
  return text
}

test('the agent reads what is selected and what the user sees, and nothing else', async () => {
  const web = await open('/docs')
  await web.click('#quote', { clickCount: 3 })
  await dock()
    .getByRole('textbox', { name: /^Ask about/ })
    .click()
  await dock().getByText('The harbour closes at noon.').waitFor()
  expect(await ask('browser_read_selection')).toContain('The harbour closes at noon.')
  await dock().getByRole('log').getByText('The harbour closes at noon.').first().waitFor()

  const article = await readPage('article')
  expect(article).toContain('Ships of /docs')
  expect(article).toContain('The harbour closes at noon.')
  for (const secret of ['hidden', 'unseen', 'drafted', 'typed', 'ada', 'token'])
    expect(article).not.toContain(secret)
  const controls = await readPage('controls')
  expect(controls).toContain('Name')
  expect(controls).toContain('/next')
  expect(controls).not.toMatch(/token|typed|ada/)
})

test('what the user has left, or deselected, is not offered any more', async () => {
  const web = await open('/docs')
  await web.click('#quote', { clickCount: 3 })
  await web.click('h1')
  await dock()
    .getByRole('textbox', { name: /^Ask about/ })
    .click()
  const selection = () => page.evaluate(id => window.browser.getSelectionForChat(id), tabId)
  const tabId = (await page
    .getByRole('treeitem', { name: 'About /docs' })
    .getAttribute('data-task-node-id'))!.replace('tab:', '')
  await expect.poll(selection).toBeNull()
  // The text around it comes along, as far as the user sees it and hasn't written it.
  await web.click('#quote', { clickCount: 3 })
  let selected = ''
  // It is told once.
  const readSelected = async () => {
    selected = JSON.stringify(await selection())
    return selected
  }
  await expect.poll(readSelected).toContain('Ships of /docs')
  expect(selected).toContain('next')
  expect(selected).not.toMatch(/hidden|unseen|drafted|typed/)
  await web.click('#quote', { clickCount: 3 })
  await web.reload()
  await expect.poll(selection).toBeNull()

  // It may take too long to read, but the agent hears that, too.
  await visit('/huge')
  expect(await ask('browser_read_page_context', { scope: 'article' })).toMatch(
    /Ships of \/huge|no longer exposes readable context/,
  )
  await (await visit('/broken')).waitForLoadState()
  expect(await readPage('article')).toContain('Ships of /broken')
  const hanging = await visit('/hanging')
  hanging
    .evaluate(() => {
      const request = new XMLHttpRequest()
      request.open('GET', '/never', false)
      request.send()
    })
    // It ends with its Task.
    .catch(() => undefined)
  expect(await ask('browser_read_page_context', { scope: 'article' })).toContain(
    'no longer exposes readable context',
  )
})

test('Settings lists the visited pages, forgets them, and signs out of every site', async () => {
  await open('/sign-in')
  await visit('/docs')
  await visit('/next')
  await visit('/docs')
  const openBrowserSettings = async () => {
    await page.getByTitle('Settings').last().click()
    await page.getByRole('navigation', { name: 'Settings' }).getByText('Browser').click()
  }
  await openBrowserSettings()
  await page.getByRole('button', { name: 'Manage' }).click()
  const titles = () =>
    page
      .getByRole('region', { name: 'Browsing history' })
      .getByRole('button')
      .evaluateAll(buttons => buttons.map(button => button.getAttribute('aria-label')))
  await expect.poll(titles).toEqual(['Remove About /docs', 'Remove About /next', 'Remove About /sign-in'])
  await page.getByLabel('Search history').fill(' SIGN-in ')
  await page.getByText('Showing 1 of 3.').waitFor()
  await page.getByLabel('Search history').fill('')

  await page.getByRole('button', { name: 'Remove About /next' }).click()
  await expect.poll(titles).toEqual(['Remove About /docs', 'Remove About /sign-in'])
  await page.getByRole('button', { name: 'Back to browser settings' }).click()
  await page.getByRole('button', { name: 'Clear browsing data' }).click()
  await page.getByText('Browsing data cleared. Sites will ask you to sign in again.').waitFor()
  await page.getByRole('button', { name: 'Manage' }).click()
  await expect.poll(() => page.getByRole('button', { name: 'Clear history' }).isDisabled()).toBe(true)
  expect(await titles()).toEqual([])
  await page.getByText('Back to app').click()
  const web = await visit('/again')
  expect(await web.locator('b').last().innerText()).toBe('nobody')
})
