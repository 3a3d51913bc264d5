import { readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import path from 'node:path'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** They start applications of their own, which takes longer than their length tells. First the longest. */
const LONGEST = [
  'account',
  'windows',
  'viewer',
  'start-up',
  'controls',
  'own-agent',
  'platform',
  'agents',
  'chat-context',
]

/**
 * Files that share the same application follow each other, and those that start their own come last: the longest of
 * them first, so that no process is left alone with one while the others have nothing to do.
 */
class Sequencer extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId }: TestSpecification) => {
      const [shared = ''] = /shareApplication\(.*/.exec(readFileSync(moduleId, 'utf8')) ?? []
      const kind = ['scriptedAgent', 'shareApplication', ''].findIndex(word => shared.includes(word))
      const length = LONGEST.indexOf(path.basename(moduleId, '.test.ts'))
      return kind * 100 + (length < 0 ? LONGEST.length : length)
    }
    const places = new Map(files.map(file => [file, place(file)]))
    return (await super.sort(files)).sort((one, other) => places.get(one)! - places.get(other)!)
  }
}

/** Each process runs the built application; a few at a time leave the machine room to answer. */
export default defineConfig({
  cacheDir: '../node_modules/.vite/e2e',
  test: {
    name: 'e2e',
    root: import.meta.dirname,
    include: ['**/*.test.ts'],
    setupFiles: ['support/every-test.ts'],
    sequence: { sequencer: Sequencer },
    // The next file finds everything loaded, and the application of the one before (shared-application.ts).
    isolate: false,
    testTimeout: 120_000,
    hookTimeout: 30_000,
    // One slow moment of a machine that nobody watches isn't worth all checks anew. Vitest marks what it had to try
    // twice ("retry x1"): such a test, or what it tests, still needs mending, and fails at once everywhere else.
    retry: process.env.CI ? 1 : 0,
    // Windows take their time on a busy machine; a poll ends as soon as it is answered.
    expect: { poll: { timeout: 10_000 } },
    // An application and its test keep between one and one and a half processors busy.
    maxWorkers: Math.max(2, Math.floor(availableParallelism() * 0.65)),
  },
})
