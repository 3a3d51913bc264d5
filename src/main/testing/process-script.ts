import path from 'node:path'
import { build } from 'vite'

/** Bundles a module of this folder into a script that plain Node runs, for tests that need a process of its own. */
export async function buildProcessScript(module: string, folder: string): Promise<string> {
  await build({
    build: {
      outDir: folder,
      rollupOptions: {
        input: path.join(import.meta.dirname, module),
        output: { entryFileNames: 'script.mjs' },
      },
      ssr: true,
      target: 'node20',
    },
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    ssr: { noExternal: true },
  })
  return path.join(folder, 'script.mjs')
}
