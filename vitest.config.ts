import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

/**
 * Main-process and shared code run under plain Node; page code gets a document without a browser. Files of a project
 * share processes; `vitest.setup.ts` keeps them apart.
 */
export default defineConfig({
  test: {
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
