import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

/** Each file starts the built application; a few at a time leave the machine room to answer. */
export default defineConfig({
  cacheDir: '../node_modules/.vite/e2e',
  test: {
    name: 'e2e',
    root: import.meta.dirname,
    include: ['**/*.test.ts'],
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
