import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/**
 * What the agents' stand-ins have in common. Each keeps everything in its home folder:
 *
 * - The sign-in file exists while somebody is signed in. Signing in waits for a file `login-answer` that says `accept` or
 *   `decline`, as the user would in the browser.
 * - `stand-in.json` may hold `{"version": "0.1.0"}` for another version, `{"broken": true}` for a program that fails, and
 *   `{"startMs": 500}` for one that takes as long to start as the real ones.
 */
export class StandIn {
  constructor(home, { signInFile, version }) {
    this.home = home
    this.signInFile = this.file(signInFile)
    const settings = this.read('stand-in.json') ?? {}
    this.version = settings.version ?? version
    if (settings.startMs) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, settings.startMs)
    if (settings.broken) {
      console.error('a library is missing')
      process.exit(127)
    }
  }

  get isSignedIn() {
    return existsSync(this.signInFile)
  }

  file(...names) {
    return path.join(this.home, ...names)
  }

  read(...names) {
    const file = this.file(...names)
    return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined
  }

  write(value, ...names) {
    const file = this.file(...names)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(value))
  }

  async login() {
    console.log(
      'Listening on http://localhost:1455.\nOpen \x1b[94mhttps://example.com/authorize?state=1\x1b[0m',
    )
    const answerFile = this.file('login-answer')
    const answer = () => (existsSync(answerFile) ? readFileSync(answerFile, 'utf8').trim() : '')
    // The file is there a moment before its text.
    while (answer() === '') await wait(20)
    const accepted = answer() === 'accept'
    rmSync(answerFile)
    if (accepted) writeFileSync(this.signInFile, JSON.stringify({ signedInAt: Date.now() }))
    process.exitCode = accepted ? 0 : 1
  }
}

/** The scenario that a message names as "scenario:<name>"; what an earlier message named doesn't count. */
export function scenarioOf(text) {
  return /scenario:(\w+)/.exec(text.split('Current user request:').at(-1))?.[1]
}

/** In pieces, as a model streams it. */
export const piecesOf = text => text.match(/[\s\S]{1,3}/g) ?? []
