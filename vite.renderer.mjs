import path from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { PAGE_SETTINGS } from './scripts/page-settings.mjs'

/**
 * The document kit finds empty, coloured and folded blocks with `:has()`, so that each new block restyles all others.
 * `src/renderer/document/kit-styles.css` does the same without. It lets no table be as wide as it was pulled. And it takes
 * the margins of every heading and paragraph in a document, those of the tables that stand in it, too: as a base style it
 * gives way to theirs.
 */
export const documentKitStyles = {
  name: 'document-kit-styles',
  enforce: 'pre',
  transform: {
    filter: { id: /@blocknote\/shadcn\/.*\.css/ },
    handler: code => ({ code: KIT_RULES.reduce(replaceRules, code), map: null }),
  },
}

const KIT_RULES = [
  [/[^{}]*:has\([^{}]*\{[^{}]*\}/g, ''],
  [/width: *auto *!important/g, 'width:auto'],
  [/\.bn-default-styles p,[^{}]*\{[^{}]*\}/g, '@layer base{$&}'],
]

function replaceRules(styles, [rule, by]) {
  const replaced = styles.replace(rule, by)
  if (replaced === styles) throw new Error(`The document kit has other styles by now. None is like ${rule}`)
  return replaced
}

/** The page bundle that every window loads. Relative addresses, because Electron opens it as a file. */
export function rendererConfig({ root, outDir }) {
  return {
    configFile: false,
    root: path.join(root, 'src/renderer'),
    base: './',
    logLevel: 'warn',
    publicDir: false,
    envPrefix: PAGE_SETTINGS,
    plugins: [documentKitStyles, react(), tailwindcss()],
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
        // Some packages carry notes for a compiler that isn't used here.
        onLog: (level, log, tell) => log.code !== 'MODULE_LEVEL_DIRECTIVE' && tell(level, log),
      },
    },
  }
}
