import path from 'node:path'
import { rendererConfig } from '../../../vite.renderer.mjs'

/** `npx vite src/renderer/gallery` shows the controls in a browser and follows every change. */
const root = path.resolve(import.meta.dirname, '../../..')
const config = rendererConfig({ root, outDir: path.join(root, '.cache/gallery') })

export default {
  ...config,
  root: import.meta.dirname,
  cacheDir: path.join(root, '.cache/vite-gallery'),
  build: { ...config.build, rollupOptions: { input: path.join(import.meta.dirname, 'index.html') } },
}
