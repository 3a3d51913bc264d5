/*
 * Drives a ProgramFolder against a real shell on Linux and collects each folder that it reports.
 */
import { spawn } from 'node:child_process'
import { expect, it, onTestFinished } from 'vitest'
import { ProgramFolder } from './program-folder.ts'

it.skipIf(process.platform !== 'linux')('tells where a program runs, once for each place', async () => {
  const shell = spawn('/bin/sh', { cwd: '/' })
  onTestFinished(() => void shell.kill())
  const told: string[] = []
  const folder = new ProgramFolder(shell.pid!, place => told.push(place))
  const look = () => {
    folder.look()
    return told
  }
  expect(look()).toEqual(['/'])
  shell.stdin.write('cd /usr\n')
  // The shell changes folder in its own time, so look is repeated; an unchanged folder isn't told
  // twice.
  await expect.poll(look).toEqual(['/', '/usr'])
  folder.forget()
  expect(look()).toEqual(['/', '/usr', '/usr'])
})
