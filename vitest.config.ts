import { availableParallelism } from 'node:os'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

/**
 * Main-process and shared code run under plain Node; page code gets a document without a browser. Files of a project
 * share processes; `vitest.setup.ts` keeps them apart.
 */
export default defineConfig({
  test: {
    // Each process loads the packages for itself, and many tests start processes of their own.
    maxWorkers: Math.max(2, Math.floor(availableParallelism() * 0.75)),
    projects: [
      {
        test: {
          name: 'node',
          environment: 'node',
          isolate: false,
          include: ['src/{shared,main,bridge,desktop-host}/**/*.test.ts', 'prompts/**/*.test.ts'],
          setupFiles: ['./vitest.setup.ts'],
          testTimeout: 20_000,
        },
      },
      {
        plugins: [react()],
        test: {
          name: 'page',
          environment: 'happy-dom',
          isolate: false,
          include: ['src/renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['./vitest.setup.ts'],
          testTimeout: 20_000,
        },
      },
    ],
  },
})
