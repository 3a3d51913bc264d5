import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

/** One benchmark at a time: side by side they would measure each other. */
export default defineConfig({
  plugins: [react()],
  test: {
    include: ['bench/**/*.bench.{ts,tsx}'],
    fileParallelism: false,
    testTimeout: 300_000,
    hookTimeout: 120_000,
  },
})
