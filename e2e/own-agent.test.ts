import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { StandInCloud } from './cloud.ts'
import type { ModelAnswer } from './model-service.ts'
import { type Application, startApplication } from './support/application.ts'
import { notePassingTexts } from './support/passing-texts.ts'
import { makeHome } from './support/project.ts'
import { signInFromChat } from './support/sign-in.ts'

let application: Application
let cloud: StandInCloud
afterEach(async () => {
  await application.dispose()
  await cloud.close()
})

/** On a machine that has no agent's program. */
async function start(home = makeHome()): Promise<Page> {
  const missing = path.join(home, 'missing')
  application = startApplication({
    env: { ...cloud.env, CLAUDE_BIN: missing, CODEX_BIN: missing },
    home,
    project: path.join(home, 'atlas'),
  })
  return application.window()
}

async function startChat(): Promise<Page> {
  cloud = await StandInCloud.start()
  const page = await start()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  return page
}

const view = (page: Page) => page.locator('main section:not([inert])')
const log = (page: Page) => view(page).getByRole('log')

async function send(page: Page, text: string): Promise<void> {
  const box = view(page).getByRole('textbox')
  await box.fill(text)
  await box.press('Enter')
  await expect.poll(() => box.inputValue()).toBe('')
}

/** One answer after the other. */
function answerWith(...answers: ModelAnswer[]): void {
  cloud.answerOf = () => answers.shift() ?? ['There is nothing more to say.']
}

test('whoever signs in gets two tables at once, and is known after a restart', async () => {
  const page = await startChat()
  const chooser = page.getByRole('button', { name: /^Corvana Agent, model:/ })
  await chooser.click()
  await page.getByRole('menuitem', { name: /Corvana Agent.*Sign in required/ }).waitFor()
  await page.keyboard.press('Escape')
  await send(page, 'Make a table of the planets')
  await log(page).getByText('Sign in to use Corvana Cloud.').waitFor()
  await signInFromChat(application, page, cloud)
  await chooser.click()
  await page.getByRole('menuitemradio', { name: 'corvana-deep' }).click()

  const table = (title: string) => ({ call: 'task_create', input: { kind: 'multi-table', title } })
  answerWith([table('Planets'), table('Moons')], ['Both are there.'])
  await page.getByRole('button', { name: 'Retry' }).click()
  await log(page).getByText('Both are there.').waitFor()
  for (const name of ['Planets', 'Moons']) await page.getByRole('treeitem', { exact: true, name }).waitFor()

  await application.quit()
  const again = await start(application.home)
  await again
    .getByRole('treeitem', { name: /^Make a table/ })
    .last()
    .click()
  await log(again).getByText('Both are there.').waitFor()
  await send(again, 'Which is the largest?')
  await log(again).getByText('There is nothing more to say.').waitFor()
  expect(cloud.asked.at(-1)).toMatchObject({
    messages: [
      { role: 'user', text: 'Make a table of the planets' },
      { role: 'assistant', text: 'Both are there.' },
      { role: 'user', text: expect.stringContaining('Which is the largest?') },
    ],
    model: 'corvana-deep',
  })
})

test('what the service can’t do now is told, and goes on as soon as it can', async () => {
  const page = await startChat()
  await signInFromChat(application, page, cloud)
  cloud.balance = 0
  await send(page, 'Hello')
  await log(page).getByText('Not enough credits. Buy a plan in Credits to continue.').waitFor()
  cloud.balance = 100
  await page.getByRole('button', { name: 'Retry' }).click()
  await log(page).getByText('You wrote: Hello').waitFor()

  answerWith({ status: 503 }, { headers: { 'retry-after': '4' }, status: 429 }, ['Here I am.'])
  const asked = Date.now()
  const passed = await notePassingTexts(page)
  await send(page, 'Are you there?')
  await log(page).getByText('Here I am.').waitFor()
  for (const text of [
    'overloaded. Trying again… (attempt 1/3)',
    'Too many requests. Waiting to go on… (attempt 2/3)',
  ])
    expect(await passed()).toContain(text)
  expect(Date.now() - asked).toBeGreaterThan(5000)

  // It can't be steered: what is written meanwhile waits.
  answerWith(['Half an ans', { until: new Promise(() => {}) }], ['Of course.'])
  await send(page, 'Tell me a story')
  await log(page).getByText('Half an ans').waitFor()
  await send(page, 'A short one')
  cloud.endTokens()
  // As after half a minute in which nothing came.
  await application.main(() => {
    process.getBuiltinModule('node:v8').setFlagsFromString('--expose-gc')
    process.getBuiltinModule('node:vm').runInNewContext('gc')()
  })
  await page.getByRole('button', { name: 'Stop generating' }).click()
  await log(page).getByText('Of course.').waitFor()
  await log(page).getByText('You stopped this answer.').waitFor()
  await log(page).getByText('Half an ans').waitFor()
  expect(cloud.unfinished).toBe(1)
})

test('work is scheduled for it where there is no other agent, and waits for the sign-in', async () => {
  const page = await startChat()
  const schedule = async (instructions: string) => {
    await page.getByRole('button', { name: 'Scheduled' }).click()
    await page.getByRole('button', { name: 'New schedule' }).last().click()
    await page.getByRole('textbox', { name: 'Instructions' }).fill(instructions)
    await page.getByRole('button', { name: 'Create' }).click()
  }
  await schedule('Water the plants')
  await page.getByText('The task could not start. It will retry in five minutes.').waitFor()
  expect(cloud.asked).toEqual([])

  await page.getByRole('treeitem', { name: 'New Chat' }).click()
  await signInFromChat(application, page, cloud)
  await schedule('Feed the cat')
  await expect.poll(() => cloud.asked.at(-1)?.messages.at(-1)?.text).toContain('Feed the cat')
})
