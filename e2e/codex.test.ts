/*
 * Runs the application against a scripted program in place of Codex, has it answer one message,
 * then quits and checks that the agent's process ends as well. CODEX_BIN points to the program,
 * and its process id is read from a file in the CODEX_HOME folder. The process has to be seen
 * running before the quit, or its absence afterwards would prove nothing.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, expect, test } from 'vitest'
import { type Application, startApplication } from './support/application.ts'
import { takeRpcPort } from './support/rpc-client.ts'

const standIn = fileURLToPath(new URL('./agents/codex.mjs', import.meta.url))

let application: Application
afterEach(() => application.dispose())

function isRunning(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only asks about the process; kill throws when there is none
    // with that id.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('a Codex that hears nothing any more does not outlive the application', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-codex-'))
  const [codexHome, project] = [path.join(home, 'codex'), path.join(home, 'project')]
  for (const folder of [codexHome, project]) mkdirSync(folder)
  writeFileSync(path.join(codexHome, 'auth.json'), '{}')
  application = startApplication({ home, project, env: { CODEX_BIN: standIn, CODEX_HOME: codexHome } })

  const { agent } = await takeRpcPort(await application.window())
  let text = ''
  const run = await agent.stream({
    driverId: 'codex',
    messages: [{ role: 'user', content: 'scenario:deaf' }],
    permissionMode: 'full',
    runId: randomUUID(),
    session: { id: 'chat' },
    toolSurface: 'workspace',
    workspacePath: project,
  })
  for await (const event of run) if (event.type === 'text-delta') text += event.text
  expect(text).toBe('I hear nothing.')

  const pid = Number(readFileSync(path.join(codexHome, 'server.pid'), 'utf8'))
  expect(isRunning(pid)).toBe(true)
  expect(await application.quit()).toBe(0)
  // Polled, as the process may end a moment after the application has.
  await expect.poll(() => isRunning(pid)).toBe(false)
})
