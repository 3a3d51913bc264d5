import path from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'

/** The page bundle that every window loads. Relative addresses, because Electron opens it as a file. */
export function rendererConfig({ root, outDir }) {
  return {
    configFile: false,
    root: path.join(root, 'src/renderer'),
    base: './',
    logLevel: 'warn',
    publicDir: false,
    // Set for a build, it adds what only those who make Corvana need.
    envPrefix: 'CORVANA_INTERNAL_TOOLS',
    plugins: [react(), tailwindcss()],
    // Workers load their parts on demand, too.
    worker: { format: 'es' },
    build: {
      outDir,
      emptyOutDir: true,
      target: 'es2023',
      chunkSizeWarningLimit: 5000,
      rollupOptions: {
        input: path.join(root, 'src/renderer/index.html'),
        checks: { pluginTimings: false },
      },
    },
  }
}
