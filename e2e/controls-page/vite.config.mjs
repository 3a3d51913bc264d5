import path from 'node:path'
import { rendererConfig } from '../../vite.renderer.mjs'

/** `npx vite e2e/controls-page` shows the controls in a browser and follows every change. */
const root = path.resolve(import.meta.dirname, '../..')
const config = rendererConfig({ root, outDir: path.join(root, '.cache/controls') })

export default {
  ...config,
  root: import.meta.dirname,
  cacheDir: path.join(root, '.cache/vite-controls'),
  build: { ...config.build, rollupOptions: { input: path.join(import.meta.dirname, 'index.html') } },
}
