/*
 * Lets six processes compete for the same path while they are killed and replaced one after
 * another, and collects what all of them print in one string. That string must never report an
 * overlap, and must still report a turn after the last kill.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { buildProcessScript } from '../testing/process-script.ts'
import { testFolder } from '../testing/test-folder.ts'

const folder = testFolder()

it('lets one process at a time have its turn, though others are killed in the middle of theirs', async () => {
  const script = await buildProcessScript('turn-taker.ts', folder())
  let said = ''
  const start = () => {
    const child = spawn(process.execPath, [script, path.join(folder(), 'taken')], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    child.stdout.on('data', text => {
      said += text
    })
    return child
  }
  const children = Array.from({ length: 6 }, start)
  await Promise.all(children.map(child => once(child.stdout, 'data')))
  // Each round kills the oldest child and starts another, so six remain. SIGKILL leaves no time to
  // tidy up: only the system closes the sockets.
  for (let round = 0; round < 30; round++) {
    await sleep(50)
    children.shift()!.kill('SIGKILL')
    children.push(start())
  }
  // Turns reported before the last kill would prove nothing about the survivors.
  const before = said.length
  // Whoever is left still gets it.
  await expect.poll(() => said.slice(before)).toContain('alone')
  for (const child of children) child.kill('SIGKILL')
  expect(said).not.toContain('overlap')
})
