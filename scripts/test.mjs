#!/usr/bin/env node
/**
 * `npm test`: what is missing, then everything that has to hold before a change lands, the quick checks side by side.
 * Each check counts as one test; the last line sums them all.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { prepare } from './prepare.mjs'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))
const results = path.join(root, '.cache/test-results')
const totals = { passed: 0, failed: 0 }

/** What a program says stays together, and is shown when it ended. */
async function run(name, script, args) {
  const started = Date.now()
  const child = spawn(process.execPath, [path.join(root, script), ...args], {
    cwd: root,
    env: process.stdout.isTTY ? { ...process.env, FORCE_COLOR: '1' } : { ...process.env, NO_COLOR: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', text => {
      output += text
    })
  }
  const code = await new Promise(resolve => child.once('close', resolve))
  const seconds = ((Date.now() - started) / 1000).toFixed(1)
  console.log(`\n── ${name}: ${code === 0 ? 'fine' : 'failed'}, ${seconds} s`)
  if (output.trim()) console.log(output.trim())
  return code
}

async function check(name, script, ...args) {
  const fine = (await run(name, script, args)) === 0
  totals[fine ? 'passed' : 'failed']++
  return fine
}

async function suite(name, ...args) {
  const file = path.join(results, `${name}.json`)
  const code = await run(`${name} tests`, 'node_modules/vitest/vitest.mjs', [
    'run',
    ...args,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${file}`,
  ])
  let counted = { numPassedTests: 0, numFailedTests: 0 }
  try {
    counted = JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    // It ended before it could write; its exit code tells.
  }
  totals.passed += counted.numPassedTests
  // A file that can't be loaded, or an error outside any test, fails no test but the run.
  totals.failed += counted.numFailedTests || (code === 0 ? 0 : 1)
}

await prepare()
rmSync(results, { recursive: true, force: true })
mkdirSync(results, { recursive: true })
const [built] = await Promise.all([
  check('Build', 'scripts/build.mjs'),
  check('Types', 'node_modules/typescript/bin/tsc', '-b', 'tsconfig.json'),
  check('Format and lint', 'node_modules/@biomejs/biome/bin/biome', 'check'),
  check('Imports', 'scripts/check-imports.mjs'),
  suite('unit'),
])
// Alone: the others use the whole machine, and people at a window don't wait for a busy one either.
if (built) await suite('end-to-end', '--config', 'e2e/vitest.config.ts')
console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
process.exitCode = totals.failed > 0 ? 1 : 0
