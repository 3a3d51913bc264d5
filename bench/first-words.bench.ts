import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { afterEach, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'

const MESSAGES = 9
/** What an answer may take longer than in the agent's own program. */
const LIMIT_MS = 100

let application: Application | undefined
afterEach(() => application?.dispose())

const standIn = (name: string) => fileURLToPath(new URL(`../e2e/agents/${name}.mjs`, import.meta.url))
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!

/** Presses Enter and answers how long it took until the answer began to show. */
async function timeToFirstWords(page: Page, text: string): Promise<number> {
  const box = page.locator('main section:not([inert])').getByRole('textbox')
  await box.focus()
  await page.keyboard.type(text, { delay: 60 })
  await page.evaluate(answer => {
    const look = (start: number) => {
      const log = document.querySelector('main section:not([inert]) [role=log]')
      if (log?.textContent?.includes(answer)) Object.assign(window, { waited: performance.now() - start })
      else requestAnimationFrame(() => look(start))
    }
    window.addEventListener('keydown', () => look(performance.now()), { capture: true, once: true })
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
  const env = { CLAUDE_CONFIG_DIR: home, CODEX_HOME: home, PATH: process.env.PATH }
  const program = spawn(standIn(name), isCodex ? ['app-server'] : [], { env })
  const lines = createInterface({ input: program.stdout })[Symbol.asyncIterator]()
  const send = (message: object) => program.stdin.write(`${JSON.stringify(message)}\n`)
  const hear = async (part: string) => {
    for (;;) {
      const { done, value } = await lines.next()
      if (done) throw new Error(`It ended before it said ${part}.`)
      if (value.includes(part)) return JSON.parse(value)
    }
  }
  try {
    send({ id: 1, method: 'thread/start', params: {} })
    const threadId = isCodex ? (await hear('"thread"')).result.thread.id : ''
    const times: number[] = []
    for (let count = 0; count < MESSAGES; count++) {
      const start = performance.now()
      const content = [{ type: 'text', text: 'Hello' }]
      if (isCodex) send({ id: 2, method: 'turn/start', params: { input: content, threadId } })
      else send({ message: { content, role: 'user' }, type: 'user', uuid: String(count) })
      await hear(isCodex ? 'item/agentMessage/delta' : 'content_block_delta')
      times.push(performance.now() - start)
      await hear(isCodex ? 'turn/completed' : '"result"')
    }
    return times
  } finally {
    program.kill('SIGKILL')
  }
}

it.each([
  ['codex', 'auth.json'],
  ['claude', '.credentials.json'],
])('%s begins to answer as soon as in its own program', async (name, signInFile) => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-bench-'))
  const agentHome = path.join(home, name)
  mkdirSync(agentHome)
  writeFileSync(path.join(agentHome, signInFile), '{}')
  writeFileSync(path.join(agentHome, 'stand-in.json'), '{"startMs": 500}')
  const own = median(await ownTimes(name, agentHome))

  const missing = path.join(home, 'missing')
  const env = { CLAUDE_BIN: missing, CLAUDE_CONFIG_DIR: agentHome, CODEX_BIN: missing, CODEX_HOME: agentHome }
  application = startApplication({
    env: { ...env, [name === 'codex' ? 'CODEX_BIN' : 'CLAUDE_BIN']: standIn(name) },
    home,
    project: path.join(home, 'atlas'),
  })
  const page = await application.window()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await page.locator('[data-agent-runtime-state=ready]').waitFor()
  const times: number[] = []
  for (let count = 0; count <= MESSAGES; count++) {
    times.push(await timeToFirstWords(page, `This is message ${count}`))
    await page.getByRole('button', { name: 'Send' }).waitFor()
  }
  const [first, ...next] = times
  console.log(`${name}, the first message: ${first!.toFixed(0)} ms`)
  console.log(
    `${name}, the next ones: ${median(next).toFixed(0)} ms, its own program ${own.toFixed(0)} ms (limit ${LIMIT_MS} ms more)`,
  )
  expect(median(next) - own).toBeLessThanOrEqual(LIMIT_MS)
})
