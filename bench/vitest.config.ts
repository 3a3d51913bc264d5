import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

/** One benchmark at a time: side by side they would measure each other. */
export default defineConfig({
  plugins: [react()],
  test: {
    include: ['bench/**/*.bench.{ts,tsx}'],
    fileParallelism: false,
    // Pages that are built here are measured as users get them. Otherwise React would check itself all the time.
    // Users find prepared what a test would have to wait for.
    env: { CORVANA_E2E_ON_DEMAND: '', NODE_ENV: 'production' },
    testTimeout: 300_000,
    hookTimeout: 120_000,
  },
})
