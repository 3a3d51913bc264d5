import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { afterEach, expect, it, onTestFinished } from 'vitest'
import { StandInCloud } from '../e2e/cloud.ts'
import { MODELS } from '../e2e/model-service.ts'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { signInFromChat } from '../e2e/support/sign-in.ts'

const MESSAGES = 9

let application: Application | undefined
afterEach(() => application?.dispose())

const standIn = (name: string) => fileURLToPath(new URL(`../e2e/agents/${name}.mjs`, import.meta.url))
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!

/** Presses Enter and answers how long it took until the answer began to show. */
async function timeToFirstWords(page: Page, text: string): Promise<number> {
  const box = page.locator('main section:not([inert])').getByRole('textbox')
  await box.focus()
  // Typed at a pace of 60 ms a key and before the clock is set up, so the typing is not part of
  // the time.
  await page.keyboard.type(text, { delay: 60 })
  await page.evaluate(answer => {
    // Looks at the log on each frame until the answer is there. It waits for the text with "You
    // wrote: " in front, so the user's own message in the same log does not count as an answer.
    const look = (start: number) => {
      const log = document.querySelector('main section:not([inert]) [role=log]')
      if (log?.textContent?.includes(answer)) Object.assign(window, { waited: performance.now() - start })
      else requestAnimationFrame(() => look(start))
    }
    // Added only after the typing, because `once` makes it serve the first key alone, which is
    // then Enter. Capturing on the window lets the clock start before the page's own handlers run.
    window.addEventListener('keydown', () => look(performance.now()), { capture: true, once: true })
    // Has to be reset for each message: the poll below takes anything above 0 for a finished
    // answer, and the time of the message before would end it at once.
    Object.assign(window, { waited: 0 })
  }, `You wrote: ${text}`)
  await page.keyboard.press('Enter')
  const waited = () => page.evaluate(() => (window as unknown as { waited: number }).waited)
  await expect.poll(waited, { timeout: 20_000 }).toBeGreaterThan(0)
  return waited()
}

/** The same with the program alone, which its user has open. */
async function ownTimes(name: string, home: string): Promise<number[]> {
  const isCodex = name === 'codex'
  // Takes the place of the test's whole environment, so the program receives these variables and
  // no others from it.
  const env = { CLAUDE_CONFIG_DIR: home, CODEX_HOME: home, PATH: process.env.PATH }
  const program = spawn(standIn(name), isCodex ? ['app-server'] : [], { env })
  const lines = createInterface({ input: program.stdout })[Symbol.asyncIterator]()
  const send = (message: object) => program.stdin.write(`${JSON.stringify(message)}\n`)
  // Reads on until a line contains `part` and drops the lines before it, so the calls have to
  // follow the order in which the program speaks. The search is in the raw text, which is why some
  // parts carry quotation marks; only the line found is parsed.
  const hear = async (part: string) => {
    for (;;) {
      const { done, value } = await lines.next()
      if (done) throw new Error(`It ended before it said ${part}.`)
      if (value.includes(part)) return JSON.parse(value)
    }
  }
  try {
    send({ id: 1, method: 'thread/start', params: {} })
    // Codex answers with the id of its thread, which each turn has to name. For the other program
    // the id stays empty and is not used.
    const threadId = isCodex ? (await hear('"thread"')).result.thread.id : ''
    const times: number[] = []
    for (let count = 0; count < MESSAGES; count++) {
      const start = performance.now()
      const content = [{ type: 'text', text: 'Hello' }]
      if (isCodex) send({ id: 2, method: 'turn/start', params: { input: content, threadId } })
      else send({ message: { content, role: 'user' }, type: 'user', uuid: String(count) })
      await hear(isCodex ? 'item/agentMessage/delta' : 'content_block_delta')
      times.push(performance.now() - start)
      // Reads to the end of the answer before the next message goes out. Otherwise the next round
      // would find a leftover piece of this answer and measure almost nothing.
      await hear(isCodex ? 'turn/completed' : '"result"')
    }
    return times
  } finally {
    // Runs after a failure as well, so a program that said something unexpected does not stay
    // behind.
    program.kill('SIGKILL')
  }
}

/** The same with a bare request to the model. */
async function requestTime(cloud: StandInCloud): Promise<number> {
  const start = performance.now()
  const response = await fetch(`${cloud.address}/v1/chat/completions`, {
    body: JSON.stringify({ messages: [{ content: 'Hello', role: 'user' }], model: MODELS[0].model }),
    headers: { Authorization: `Bearer ${cloud.issueToken()}` },
    method: 'POST',
  })
  let text = ''
  for await (const part of response.body!.pipeThrough(new TextDecoderStream())) {
    // Collects the whole text, since the border between two chunks can fall inside the words that
    // are looked for.
    text += part
    if (text.includes('You wrote')) return performance.now() - start
  }
  throw new Error(`It answered: ${text}`)
}

it('Corvana’s own agent begins to answer as soon as its service', async () => {
  const cloud = await StandInCloud.start()
  onTestFinished(() => cloud.close())
  const own: number[] = []
  // One request after the other and before the application starts, so that neither slows the other
  // down.
  for (let count = 0; count < MESSAGES; count++) own.push(await requestTime(cloud))

  const home = mkdtempSync(path.join(tmpdir(), 'corvana-bench-'))
  // Nothing exists at this path in the new folder, so no program can be started from it for either
  // of the two agents.
  const missing = path.join(home, 'missing')
  const env = { ...cloud.env, CLAUDE_BIN: missing, CODEX_BIN: missing }
  application = startApplication({ env, home, project: path.join(home, 'atlas') })
  const page = await application.window()
  await openChat(page)
  await signInFromChat(application, page, cloud)
  await reportTimes(page, { limitMs: 50, name: 'Corvana', own: median(own), ownName: 'a bare request' })
})

it.each([
  ['codex', 'auth.json'],
  ['claude', '.credentials.json'],
])('%s begins to answer as soon as in its own program', async (name, signInFile) => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-bench-'))
  const agentHome = path.join(home, name)
  mkdirSync(agentHome)
  writeFileSync(path.join(agentHome, signInFile), '{}')
  // Lies in the folder that both the direct run and the application are given as the agent's home,
  // so the same settings apply to both sides of the comparison.
  writeFileSync(path.join(agentHome, 'stand-in.json'), '{"startMs": 500}')
  const own = median(await ownTimes(name, agentHome))

  const missing = path.join(home, 'missing')
  // Both programs begin as missing. The computed key below then replaces the entry of the agent
  // under test, and the other one stays out of reach.
  const env = { CLAUDE_BIN: missing, CLAUDE_CONFIG_DIR: agentHome, CODEX_BIN: missing, CODEX_HOME: agentHome }
  application = startApplication({
    env: { ...env, [name === 'codex' ? 'CODEX_BIN' : 'CLAUDE_BIN']: standIn(name) },
    home,
    project: path.join(home, 'atlas'),
  })
  const page = await application.window()
  await openChat(page)
  await reportTimes(page, { limitMs: 100, name, own, ownName: 'its own program' })
})

async function openChat(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  // Waits until the agent is reported ready, which keeps its start out of the time of the first
  // message.
  await page.locator('[data-agent-runtime-state=ready]').waitFor()
}

interface Comparison {
  /** What an answer may take longer than the least that it could take. */
  limitMs: number
  name: string
  /**
   * The median of the direct times, in milliseconds, to which `limitMs` is added.
   */
  own: number
  ownName: string
}

async function reportTimes(page: Page, { limitMs, name, own, ownName }: Comparison): Promise<void> {
  const times: number[] = []
  // With `<=` this sends ten messages. The first is set apart below, which leaves nine, as many as
  // were measured directly, and an odd number has a true middle.
  for (let count = 0; count <= MESSAGES; count++) {
    times.push(await timeToFirstWords(page, `This is message ${count}`))
    await page.getByRole('button', { name: 'Send' }).waitFor()
  }
  const [first, ...next] = times
  console.log(`${name}, the first message: ${first!.toFixed(0)} ms`)
  console.log(
    `${name}, the next ones: ${median(next).toFixed(0)} ms, ${ownName} ${own.toFixed(0)} ms (limit ${limitMs} ms more)`,
  )
  // The first message is printed but has no limit. With a limit of 50 ms, a median of 180 beside a
  // direct one of 140 passes, and 195 would fail.
  expect(median(next) - own).toBeLessThanOrEqual(limitMs)
}
