import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { StandInCloud } from './cloud.ts'
import { type Application, type StartOptions, startApplication } from './support/application.ts'
import { makeHome } from './support/project.ts'

const standIn = (name: string) => fileURLToPath(new URL(`./agents/${name}.mjs`, import.meta.url))

let application: Application
let cloud: StandInCloud | undefined
afterEach(async () => {
  await application.dispose()
  await cloud?.close()
  cloud = undefined
})

async function start(options: StartOptions = {}): Promise<Page> {
  application = startApplication({ guest: false, ...options, env: { ...cloud?.env, ...options.env } })
  const page = await application.window()
  // The light behind the first page costs a machine without a graphics card more than all that follows.
  if (cloud) await page.emulateMedia({ reducedMotion: 'reduce' })
  return page
}

const startAgain = async (options?: StartOptions) => {
  await application.quit()
  return start({ home: application.home, ...options })
}

const button = (page: Page, name: string) => page.getByRole('button', { exact: true, name })
const cover = (page: Page) => page.getByRole('heading', { name: 'Welcome to Corvana' })
const workspace = (page: Page) => page.locator('[data-workspace-ready=true]')

/** Answers the next question for a folder. */
async function chooseFolder(folder: string): Promise<void> {
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
}

/** The address that the system's browser was last sent to. */
async function openedPage(): Promise<string> {
  const taken = () => application.main(({ recorded }) => recorded.external.splice(0).at(-1))
  let address: string | undefined
  await expect
    .poll(async () => {
      address ??= await taken()
      return address
    })
    .toBeDefined()
  return address!
}

/** The browser follows a link back into the running application. */
const follow = (link: string) =>
  application.main(({ app }, link) => void app.emit('second-instance', {}, ['corvana', link]), link)

/** By the desktop entry of the link's kind: it starts the application once more, which hands the link over and ends. */
async function openAsTheSystemDoes(link: string): Promise<void> {
  const entry = readFileSync(
    path.join(application.home, '.local/share/applications/corvana-development-login.desktop'),
    'utf8',
  )
  const command = /^Exec=(.*) %u$/m.exec(entry)![1]!.replaceAll('\\\\', '\\').replaceAll('%%', '%')
  await promisify(execFile)('sh', ['-c', `${command} "$0"`, link], {
    env: { HOME: application.home, PATH: process.env.PATH },
  })
}

async function openAccountSettings(page: Page): Promise<void> {
  await button(page, '打开设置').press('Enter')
  await button(page, 'Account').press('Enter')
}

async function signOut(page: Page): Promise<void> {
  await openAccountSettings(page)
  await button(page, 'Sign out').press('Enter')
  // Settings have such a button, too, and stay when it is pressed there.
  await cover(page).waitFor()
}

test('a newcomer is at work without a cloud, and is asked only who it is the next time', async () => {
  const page = await start({ env: { CODEX_BIN: standIn('codex') } })
  await cover(page).waitFor()
  await button(page, 'Sign in').click()
  await page.getByRole('alert').getByText('This build of Corvana has no cloud to sign in to.').waitFor()
  await button(page, 'Continue without signing in').click()

  const agent = (id: string) => page.locator(`[data-agent-id=${id}]`)
  await agent('codex').getByText('Ready').waitFor()
  await agent('claude-code').getByText('Not installed').waitFor()
  await agent('pi').getByText('Setup required').waitFor()
  await button(page, 'Install Claude Code').click()
  expect(await openedPage()).toBe('https://code.claude.com/docs/en/quickstart')
  // Installed meanwhile: whoever comes back to the window sees it.
  symlinkSync(standIn('claude'), path.join(application.home, 'no-claude'))
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await agent('claude-code').getByText('Ready').waitFor()

  // From here on with the keyboard alone.
  await button(page, 'Continue').press('Enter')
  await page.getByRole('progressbar', { name: 'Onboarding progress' }).waitFor()
  await expect.poll(() => button(page, 'Continue').isDisabled()).toBe(true)
  await chooseFolder('/etc/hosts')
  await expect.poll(() => button(page, 'Choose a folder').evaluate(one => one.matches(':focus'))).toBe(true)
  await page.keyboard.press('Enter')
  await button(page, 'Continue').click()
  await page.getByRole('alert').getByText('The selected path is not a folder.').waitFor()
  const folder = path.join(application.home, 'field notes')
  mkdirSync(folder)
  await chooseFolder(folder)
  await button(page, 'Change folder, currently /etc/hosts').press('Enter')
  await button(page, `Change folder, currently ${folder}`).waitFor()
  await page.getByRole('textbox', { name: 'Workspace name' }).press('Enter')
  await workspace(page).waitFor()
  await expect.poll(() => existsSync(path.join(folder, '.corvana/project.json'))).toBe(true)

  const next = await startAgain()
  await cover(next).waitFor()
  await button(next, 'Continue without signing in').click()
  await workspace(next).waitFor()
  await next.getByRole('button', { name: '切换工作区：field notes' }).waitFor()
  // The choice lasts as long as the application.
  await next.reload()
  await workspace(next).waitFor()
})

test('signing in goes through the browser and back, and only the newest sign-in counts', async () => {
  cloud = await StandInCloud.start()
  const page = await start()
  await cover(page).waitFor()
  const signIn = async (page: Page) => {
    // One page opens: a second one would make the first worthless.
    await button(page, 'Sign in').dblclick()
    return cloud!.signIn(await openedPage())
  }
  const beforeRestart = await signIn(page)

  // The system starts the application with a link that comes while it isn't running.
  const next = await startAgain({ args: [beforeRestart] })
  await cover(next).waitFor()
  const replaced = await signIn(next)
  const link = await signIn(next)
  await follow(replaced)
  await expect.poll(() => button(next, 'Sign in').isEnabled()).toBe(true)
  expect(cloud.requests).toEqual([])

  await openAsTheSystemDoes(link)
  await next.getByRole('heading', { name: 'Connect your agents' }).waitFor()
  await follow(link)

  const file = path.join(application.userData, 'auth-session.json')
  await expect
    .poll(() => JSON.parse(readFileSync(file, 'utf8')))
    .toMatchObject({ user: { email: 'ada@example.com' } })
  const folder = path.join(application.home, 'atlas')
  mkdirSync(folder)
  await chooseFolder(folder)
  await button(next, 'Continue').click()
  await button(next, 'Choose a folder').click()
  await button(next, 'Continue').click()
  await workspace(next).waitFor()
  // Neither the link that was replaced nor the one that came twice has asked for anything.
  expect(cloud.requests.filter(request => request.startsWith('POST'))).toEqual([
    'POST /api/auth/desktop/exchange',
  ])

  // Signed in, the next start asks nothing, also when the cloud doesn't answer.
  cloud.answers['GET /api/auth/get-session'] = () => new Promise(() => {})
  const last = await startAgain()
  await workspace(last).waitFor()
  expect(await cover(last).isVisible()).toBe(false)
})

test('a sign-in that ends late leaves the user at the step that was reached without it', async () => {
  cloud = await StandInCloud.start()
  let answer = () => {}
  cloud.signInsWaitFor = new Promise(resolve => {
    answer = resolve
  })
  const page = await start()
  // A busy machine may need longer for the steps that follow than a request may take.
  await application.main(() => {
    const { timeout } = AbortSignal
    AbortSignal.timeout = ms => timeout.call(AbortSignal, ms * 20)
  })
  await button(page, 'Sign in').click()
  await follow(cloud.signIn(await openedPage()))
  await expect.poll(() => cloud?.requests).toHaveLength(1)
  await button(page, 'Continue without signing in').click()
  await button(page, 'Continue').click()
  const step = page.getByRole('heading', { name: 'Choose a folder to work in' })
  await step.waitFor()
  answer()
  await expect.poll(() => existsSync(path.join(application.userData, 'auth-session.json'))).toBe(true)
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 100)))
  expect(await step.isVisible()).toBe(true)
})

test('signing out leaves the workspace as it is, and keeps nobody from signing in again', async () => {
  cloud = await StandInCloud.start()
  const home = makeHome()
  const page = await start({ home, project: path.join(home, 'atlas') })
  await cover(page).waitFor()
  const signIn = async () => {
    await button(page, 'Sign in').click()
    return cloud!.signIn(await openedPage())
  }
  const setBrowser = (works: boolean) =>
    application.main(({ recorded, shell }, works) => {
      shell.openExternal = async address => {
        if (!works) throw new Error('There is no browser.')
        recorded.external.push(address)
      }
    }, works)

  // The browser answers when the user has gone on without it.
  const link = await signIn()
  await button(page, 'Continue without signing in').click()
  await workspace(page).waitFor()
  await follow(link)
  await page.getByText('Signed in as Ada Lovelace').waitFor()
  await workspace(page).evaluate(element => element.setAttribute('data-kept', ''))

  await setBrowser(false)
  await signOut(page)
  await expect.poll(() => existsSync(path.join(application.userData, 'auth-session.json'))).toBe(false)
  const message = page.getByRole('alert')
  await message.getByText('Could not open the browser to finish signing out.').waitFor()
  // Who goes on without an account can make up for it later.
  await button(page, 'Continue without signing in').click()
  await openAccountSettings(page)
  await page.getByText('Couldn’t finish signing out').waitFor()
  await setBrowser(true)
  await button(page, 'Retry').click()
  await page.getByText('Signing out…').waitFor()
  await follow(cloud.signOut(await openedPage()))
  await page.getByText('Sign in to your Corvana account').waitFor()
  await follow(await signIn())
  await page.getByText('ada@example.com').waitFor()
  await page.keyboard.press('Escape')
  await cover(page).waitFor({ state: 'detached' })
  await page.locator('[data-kept]').waitFor()

  await signOut(page)
  await openedPage()
  await button(page, 'Sign in').click()
  await message.getByText('Finish browser sign-out before signing in again.').waitFor()
  await button(page, 'Retry').click()
  await follow(cloud.signOut(await openedPage()))
  await message.waitFor({ state: 'detached' })
  await follow(await signIn())
  await cover(page).waitFor({ state: 'detached' })

  // Nobody finished it in the ten minutes that it had.
  await signOut(page)
  await openedPage()
  const expires = 'corvana-browser-logout-expires'
  // The page notes the time when it hears that the browser was opened.
  await expect.poll(() => page.evaluate(name => sessionStorage.getItem(name), expires)).not.toBeNull()
  await page.evaluate(name => sessionStorage.setItem(name, '0'), expires)
  await follow(await signIn())
  await cover(page).waitFor({ state: 'detached' })
  await page.locator('[data-kept]').waitFor()
})

test('credits are bought in the browser and arrive by themselves', async () => {
  cloud = await StandInCloud.start()
  const home = makeHome()
  const page = await start({ home, project: path.join(home, 'atlas') })
  await button(page, 'Sign in').click()
  await follow(cloud.signIn(await openedPage()))
  await workspace(page).waitFor()
  // Nobody looks at his credits yet. The models are listed for whoever signs in.
  expect(cloud.requests.filter(request => /\/v1\/(?!models$)/.test(request))).toEqual([])
  await openAccountSettings(page)
  await page.getByText('1,200.00 credits').waitFor()
  await button(page, 'Buy credits: 500 credits').press('Enter')
  const payment = await openedPage()
  await page.getByText(/^Complete your payment in the browser/).waitFor()

  // The payment takes its time, and the window doesn't stay open for it.
  await page.reload()
  await workspace(page).waitFor()
  const receipt = cloud.pay(payment)
  await openAccountSettings(page)
  await page.getByText('500.00 credits added.').waitFor()
  await page.getByText(`Receipt · ${receipt}`).waitFor()
  await page.getByText('1,700.00 credits').waitFor()
})

test('without secure storage a sign-in lasts until the application ends, and nothing is written', async () => {
  cloud = await StandInCloud.start()
  const home = makeHome()
  const options = {
    home,
    project: path.join(home, 'atlas'),
    env: { CORVANA_HOST_SAFE_STORAGE: 'unavailable' },
  }
  const page = await start(options)
  await button(page, 'Sign in').click()
  await follow(cloud.signIn(await openedPage()))
  await workspace(page).waitFor()
  await page.reload()
  await workspace(page).waitFor()
  await expect.poll(() => cloud?.requests).toContain('GET /api/auth/get-session')
  expect(readdirSync(application.userData)).not.toContain('auth-session.json')
  await cover(await startAgain(options)).waitFor()
})
