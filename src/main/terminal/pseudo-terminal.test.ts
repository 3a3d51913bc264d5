/*
 * Runs real shells through the loaded starter and checks two things: the last output arrives
 * before the exit is told, and a large write neither blocks this process nor loses bytes. The
 * helper gathers the output in a string and kills the terminal once the test finishes.
 */
import { createHash } from 'node:crypto'
import { describe, expect, it, onTestFinished } from 'vitest'
import { loadPseudoTerminals, type PseudoTerminal } from './pseudo-terminal.ts'

const start = await loadPseudoTerminals()

function run(shell = '/bin/sh'): { terminal: PseudoTerminal; output: () => string; exit: Promise<number> } {
  let output = ''
  let terminal!: PseudoTerminal
  const exit = new Promise<number>(resolve => {
    terminal = start({
      columns: 80,
      folder: '/',
      onData: data => {
        output += data
      },
      onExit: ({ exitCode }) => resolve(exitCode),
      rows: 24,
      shell,
      variables: { PATH: process.env.PATH ?? '', PS1: '$ ' },
    })
  })
  onTestFinished(() => terminal.kill())
  return { exit, output: () => output, terminal }
}

describe.skipIf(process.platform === 'win32')('a pseudo-terminal', () => {
  it('keeps what is printed right before the end, also while nobody reads', async () => {
    const runs = Array.from({ length: 10 }, async (_, index) => {
      const { exit, output, terminal } = run()
      // printf puts "last" together from two parts, so an echo of the command line can't satisfy
      // the match.
      terminal.write('stty -echo; sleep 0.3; seq 1 300; printf "las%s" t; exit 3\n')
      if (index % 2 === 0) await expect.poll(output).toContain('stty')
      if (index % 2 === 0) terminal.pause()
      expect(await exit).toBe(3)
      expect(output()).toMatch(/300\r\nlast$/)
    })
    await Promise.all(runs)
  })

  it('takes a long text that the program reads late, whole and without waiting for it', async () => {
    const { output, terminal } = run()
    // A line is 90 digits, 9 letters and a newline: 100 bytes, 200,000 in all.
    const text = `${'0123456789'.repeat(9)}abcdefghi\n`.repeat(2000)
    terminal.write(`stty -echo; sleep 0.5; head -c ${text.length} | md5sum; echo do"ne"\n`)
    await expect.poll(output).toContain('stty')
    let turns = 0
    const timer = setInterval(() => turns++, 10)
    terminal.write(text)
    await expect.poll(output, { timeout: 5000 }).toContain('done')
    clearInterval(timer)
    // The shell sleeps half a second before it reads. A write that blocked would hold up the 10 ms
    // timer for that long.
    expect(turns).toBeGreaterThan(20)
    expect(output()).toContain(createHash('md5').update(text).digest('hex'))
  })
})
