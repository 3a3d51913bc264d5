import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { expect, test } from 'vitest'
import { buildProcessScript } from '../../testing/process-script.ts'
import { testFolder } from '../../testing/test-folder.ts'

const folder = testFolder()

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0)
  } catch {
    return false
  }
}

test.skipIf(process.platform === 'win32')('an agent ends with an application that was killed', async () => {
  const script = await buildProcessScript('agent-owner.ts', path.join(folder(), 'script'))
  const owner = spawn(process.execPath, [script, folder()], { stdio: ['ignore', 'pipe', 'inherit'] })
  const [output] = await once(owner.stdout, 'data')
  const agent = Number(output)
  expect(isRunning(agent)).toBe(true)
  owner.kill('SIGKILL')
  await expect.poll(() => isRunning(agent), { timeout: 10_000 }).toBe(false)
})
