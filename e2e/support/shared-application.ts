import { appendFileSync, existsSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterEach, test } from 'vitest'
import { type Application, finishOnboarding, openAtStart, startApplication } from './application.ts'
import { makeHome, type ProjectContent } from './project.ts'
import { giveBackRpcPort } from './rpc-client.ts'

export interface SharedOptions {
  /** Agents play the scenarios of the open project (src/main/agent/drivers/scripted.ts). */
  scriptedAgent?: boolean
  env?: Record<string, string>
}

export interface Opened {
  application: Application
  /** The project's folder, named "atlas". What lies beside it belongs to the same test. */
  folder: string
  /** The main window. */
  page: Page
}

/** A first start finds nothing in the page's storage but who the user is. */
const FORGET = `if (window === top) {
  localStorage.clear()
  const kept = ['corvana-guest-mode', 'corvana-loads-on-demand']
  for (const key of Object.keys(sessionStorage)) if (!kept.includes(key)) sessionStorage.removeItem(key)
}`

export class SharedApplication {
  #application: Application | undefined
  #home = ''
  #projects = 0
  readonly #options: SharedOptions

  constructor(options: SharedOptions) {
    this.#options = options
  }

  /** Opens a project of its own, in an application that remembers nothing of the tests before. */
  async open({
    scenarios = [],
    ...content
  }: ProjectContent & { scenarios?: object[] } = {}): Promise<Opened> {
    const running = this.#application?.isRunning ? this.#application : undefined
    if (!running) {
      await this.dispose()
      this.#home = makeHome()
    }
    this.play(scenarios)
    this.#projects += 1
    const folder = path.join(this.#home, `${this.#projects}`, 'atlas')
    if (running) await beginAnew(running, () => openAtStart(folder, running.userData, content))
    else this.#start(folder, content)
    return this.#opened(folder)
  }

  /** Ends the application, if the test hasn't, and starts it on what it left. */
  async startAgain(): Promise<Opened> {
    await this.#application!.quit()
    this.#start()
    return this.#opened(path.join(this.#home, `${this.#projects}`, 'atlas'))
  }

  /** What the scripted agent does from the next run on. */
  play(scenarios: object[]): void {
    rmSync(`${this.#script}.go`, { force: true })
    writeFileSync(this.#script, JSON.stringify({ scenarios }))
  }

  /**
   * Lets runs go on that wait for it (`waitForGo`), as soon as the test has done what has to come before. A run that
   * waits several times needs it as often.
   */
  letGo(): void {
    appendFileSync(`${this.#script}.go`, '.')
  }

  async dispose(): Promise<void> {
    const application = this.#application
    this.#application = undefined
    await application?.dispose()
  }

  get #script(): string {
    return path.join(this.#home, 'agent.json')
  }

  #start(project?: string, content?: ProjectContent): void {
    const { env, scriptedAgent } = this.#options
    this.#application = startApplication({
      content,
      env: {
        ...env,
        ...(scriptedAgent && { CORVANA_SCRIPTED_AGENT: this.#script }),
      },
      home: this.#home,
      project,
    })
  }

  async #opened(folder: string): Promise<Opened> {
    const application = this.#application!
    const page = await application.window()
    await page.locator('[data-workspace-ready=true]').waitFor()
    return { application, folder, page }
  }
}

/** Brings the application to where a first start would, without the time that a start takes. */
async function beginAnew(application: Application, prepare: () => void): Promise<void> {
  const page = await application.window()
  await application.main(({ restore }) => restore())
  await application.hearRequests(false)
  await giveBackRpcPort(page)
  await page.emulateMedia({ colorScheme: null, reducedMotion: null })
  await page.mouse.move(0, 0)
  const session = await page.context().newCDPSession(page)
  await session.send('Page.enable')
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source: FORGET })
  await removeWhileWritten(path.join(application.userData, 'project-store'))
  rmSync(path.join(application.userData, 'browser-history.json'), { force: true })
  rmSync(path.join(application.home, '.local/share/Trash'), { force: true, recursive: true })
  finishOnboarding(application.userData)
  prepare()
  await page.reload()
  // The script goes with its session; a page that is loaded again keeps its storage.
  await session.detach()
}

/** The last test's page may still be writing there. */
async function removeWhileWritten(folder: string): Promise<void> {
  for (let tries = 0; existsSync(folder); tries += 1) {
    try {
      rmSync(folder, { force: true, recursive: true })
    } catch (error) {
      if (tries === 100) throw error
    }
    await sleep(50)
  }
}

/** What stands in this process, from one file to the next. */
let standing: { kind: string; shared: SharedApplication } | undefined

// biome-ignore lint/correctness/noEmptyPattern: Vitest reads from it which others are needed
const untilProcessEnds = test.extend('standing', { scope: 'worker' }, ({}, { onCleanup }) => {
  onCleanup(() => standing?.shared.dispose())
})

/**
 * One application for all tests of a file, and of the files that the same process runs after it. It starts with the
 * first test, and anew after one that failed, so that nobody meets what that one left.
 */
export function shareApplication(options: SharedOptions = {}): SharedApplication {
  const kind = JSON.stringify(options)
  const earlier = standing
  const shared = earlier?.kind === kind ? earlier.shared : new SharedApplication(options)
  standing = { kind, shared }
  untilProcessEnds.beforeAll(async ({ standing: _ }) => {
    if (earlier?.shared !== shared) await earlier?.shared.dispose()
  })
  afterEach(async ({ task }) => {
    if (task.result?.state === 'fail') await shared.dispose()
  })
  return shared
}
