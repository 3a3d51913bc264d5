#!/usr/bin/env node
/**
 * Builds the application into `dist/` (or the folder that CORVANA_DIST names): the main process, the bridge
 * script, the pages and the desktop host, each for its own environment. Targets whose sources are unchanged
 * since their last build are left alone.
 *
 *   node scripts/build.mjs [--force] [main] [bridge] [closed-page] [renderer] [host]
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { builtinModules } from 'node:module'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { PAGE_SETTINGS } from './page-settings.mjs'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

/**
 * Packages stay outside the main process's bundle: some are native, and all are there at run time. But what every
 * start loads goes in, because reading its hundred files one by one would double the time to the first window.
 */
const BUNDLED = /^(?:zod|radash|@orpc\/[^/]+)(?:\/|$)/
const external = id =>
  builtinModules.includes(id) || id.startsWith('node:') || (/^[a-z@][^:]*$/i.test(id) && !BUNDLED.test(id))

/** Settings that a release is built with. A build without them leaves them to the run's environment. */
const settings = Object.fromEntries(
  [
    'CORVANA_CLOUD_API_URL',
    'CORVANA_CLOUD_SITE_URL',
    'CORVANA_CLOUD_LOGOUT_URL',
    'CORVANA_ANALYTICS_URL',
    'CORVANA_ANALYTICS_TOKEN',
  ]
    .filter(name => process.env[name])
    .map(name => [`process.env.${name}`, JSON.stringify(process.env[name])]),
)

const nodeTarget = (entries, outDir, format, options = {}) => ({
  configFile: false,
  root,
  logLevel: 'warn',
  publicDir: false,
  define: settings,
  ssr: { noExternal: [BUNDLED] },
  build: {
    ssr: true,
    target: 'node20',
    outDir,
    emptyOutDir: true,
    minify: false,
    sourcemap: true,
    rollupOptions: {
      input: entries,
      external,
      // Lazy imports of one place may be plain ones of another, and a busy machine is no fault of the build.
      checks: { ineffectiveDynamicImport: false, pluginTimings: false },
      output: {
        format,
        entryFileNames: format === 'cjs' ? '[name].cjs' : '[name].js',
        chunkFileNames: 'chunks/[name]-[hash].js',
        ...options,
      },
    },
  },
})

/** A sandboxed preload may require nothing but `electron`, so everything else is bundled in. */
function preload(entry, out) {
  const config = nodeTarget(entry, out, 'cjs', { codeSplitting: false })
  config.build.rollupOptions.external = ['electron']
  config.ssr = { noExternal: true }
  return config
}

const targets = {
  main: {
    sources: ['src/main', 'src/shared', 'prompts', 'package.json'],
    config: out =>
      nodeTarget(
        { main: 'src/main/start/main.ts', 'export-writer': 'src/main/exports/writer.ts' },
        out,
        'es',
      ),
  },
  bridge: {
    sources: ['src/bridge', 'src/shared'],
    config: out => preload({ bridge: 'src/bridge/bridge.ts' }, out),
  },
  'closed-page': {
    sources: ['src/bridge'],
    config: out => preload({ 'closed-page': 'src/bridge/closed-page.ts' }, out),
  },
  renderer: {
    // The style sheet holds the classes that agents are told about.
    sources: ['src/renderer', 'src/shared', 'src/assets', 'prompts/flow-node-component', 'package.json'],
    config: async out => {
      const { rendererConfig } = await import(pathToFileURL(path.join(root, 'vite.renderer.mjs')).href)
      return rendererConfig({ root, outDir: out })
    },
  },
  host: {
    sources: ['src/desktop-host', 'src/shared'],
    config: out =>
      nodeTarget(
        {
          register: 'src/desktop-host/register.ts',
          electron: 'src/desktop-host/electron.ts',
          viewer: 'src/desktop-host/viewer/viewer.ts',
          'viewer-worker': 'src/desktop-host/viewer/worker.ts',
        },
        out,
        'es',
      ),
  },
}

/** One digest over the names, sizes and times of everything that a target is built from. */
function fingerprint(sources) {
  const hash = createHash('sha256').update(
    JSON.stringify([settings, PAGE_SETTINGS.map(name => process.env[name])]),
  )
  const visit = file => {
    if (!existsSync(file)) return
    const info = statSync(file)
    if (info.isDirectory()) {
      for (const name of readdirSync(file).sort()) visit(path.join(file, name))
    } else if (!/\.test\.tsx?$/.test(file)) {
      hash.update(`${file}\0${info.size}\0${info.mtimeMs}\n`)
    }
  }
  for (const source of [...sources, 'scripts/build.mjs', 'vite.renderer.mjs', 'package-lock.json']) {
    visit(path.join(root, source))
  }
  return hash.digest('hex')
}

/** Plain Node finds the desktop host like any package: a hook for the name would cost each start a thread. */
function nameHost(dist) {
  const folder = path.join(dist, 'node_modules/electron')
  mkdirSync(folder, { recursive: true })
  writeFileSync(path.join(folder, 'package.json'), '{ "type": "module", "exports": "./index.js" }\n')
  writeFileSync(path.join(folder, 'index.js'), "export * from '../../host/electron.js'\n")
}

/** A build that was cut off has left its half behind. */
function removeAbandoned(dist) {
  for (const name of existsSync(dist) ? readdirSync(dist) : []) {
    const [, pid] = /^\.[a-z-]+-(\d+)$/.exec(name) ?? []
    if (!pid) continue
    try {
      process.kill(Number(pid), 0)
    } catch {
      rmSync(path.join(dist, name), { recursive: true, force: true })
    }
  }
}

/** On Windows a folder can't be renamed while a virus scanner reads the fresh files in it, which takes it a moment. */
async function renameWhenFree(source, target) {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(source, target)
    } catch (error) {
      const isBeingRead = process.platform === 'win32' && ['EACCES', 'EBUSY', 'EPERM'].includes(error.code)
      if (!isBeingRead || attempt === 10) throw error
      await delay(attempt * 20)
    }
  }
}

export async function buildApplication({ force = false, only = Object.keys(targets) } = {}) {
  const dist = path.resolve(root, process.env.CORVANA_DIST || 'dist')
  const stale = only.flatMap(name => {
    const stamp = path.join(dist, name, '.stamp')
    const digest = fingerprint(targets[name].sources)
    const fresh = !force && existsSync(stamp) && readFileSync(stamp, 'utf8') === digest
    return fresh ? [] : [{ name, digest }]
  })
  if (stale.length === 0) return dist
  removeAbandoned(dist)
  const { build } = await import('vite')
  const outcomes = await Promise.allSettled(
    stale.map(async ({ name, digest }) => {
      // Beside the last build, which stays whole until this one is.
      const next = path.join(dist, `.${name}-${process.pid}`)
      try {
        await build(await targets[name].config(next))
        writeFileSync(path.join(next, '.stamp'), digest)
        rmSync(path.join(dist, name), { recursive: true, force: true })
        await renameWhenFree(next, path.join(dist, name))
        if (name === 'host') nameHost(dist)
      } finally {
        rmSync(next, { recursive: true, force: true })
      }
    }),
  )
  const failures = outcomes.flatMap(({ reason }) => (reason ? [reason.message] : []))
  if (failures.length > 0) {
    console.error(failures.join('\n'))
    process.exit(1)
  }
  return dist
}

if (process.argv[1] && path.resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const words = process.argv.slice(2)
  const only = words.filter(word => word in targets)
  await buildApplication({ force: words.includes('--force'), only: only.length > 0 ? only : undefined })
}
