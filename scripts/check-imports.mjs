#!/usr/bin/env node
/**
 * Fails when a file reaches into a room that its own room may not use (ARCHITECTURE.md tells why each line stands), or
 * imports a package that `package.json` doesn't name: one that only a kit brings along is gone with its next release.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { isBuiltin } from 'node:module'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

/** The rooms of the main process from the ground up. Each uses only rooms that stand before it. */
const MAIN = [
  'base',
  'project',
  'account',
  'analytics',
  'updates',
  'conversations',
  'files',
  'agent/programs',
  'agent/drivers',
  'agent',
  'windows',
  'browser',
  'exports',
  'terminal',
  'office',
  'rpc',
  'start',
  'testing',
]

/** The rooms of the page likewise. Surfaces lean one way: who uses another one stands behind it. */
const RENDERER = [
  'controls',
  'base',
  'icons',
  'account',
  'agents',
  'workspace',
  'tasks',
  'files',
  'surface',
  'markdown-view',
  'tools',
  'preview',
  'design-system',
  'multi-table',
  'document',
  'terminal',
  'chat',
  'schedules',
  'canvas',
  'new-task',
  'new-tab',
  'browser',
  'sidebar',
  'settings',
  'onboarding',
  'windows',
  'shell',
  'start',
]

/** Other surfaces are used through their `index.ts`, which says what they offer and loads little. */
const SURFACES = RENDERER.slice(RENDERER.indexOf('preview'), RENDERER.indexOf('sidebar'))

/** Rooms that not every higher one may use, with those that may. */
const ONLY_FOR = {
  'src/main/account': ['agent/programs', 'agent/drivers', 'agent', 'rpc', 'start', 'testing'],
  'src/main/agent': ['rpc', 'start', 'testing'],
  'src/main/agent/drivers': ['agent', 'rpc', 'start', 'testing'],
  'src/main/agent/programs': ['agent/drivers', 'agent', 'rpc', 'start', 'testing'],
}

const PACKAGES = {
  'src/shared': /^(zod|@cfworker\/json-schema)$/,
  'src/bridge': /^electron$/,
  'src/renderer': /^(?!electron$|node:)/,
}

/** What the canvas kit is made of without a page: its records and their checks. */
const CANVAS_RECORDS = /^@tldraw\/(store|tlschema|validate)$/

const withSlashes = file => file.replaceAll(path.sep, '/')
const within = (file, room) => file === room || file.startsWith(`${room}/`)

/** The room that a file stands in: its process, its place there, and the rooms of that process. */
function roomOf(file) {
  for (const [process, rooms] of [
    ['src/main', MAIN],
    ['src/renderer', RENDERER],
  ]) {
    if (!within(file, process)) continue
    const inside = file.slice(process.length + 1)
    const name = rooms.filter(room => within(inside, room)).sort((a, b) => b.length - a.length)[0]
    return { process, name, place: rooms.indexOf(name) }
  }
  return { process: file.split('/').slice(0, 2).join('/') }
}

const packageRecord = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'))
const NAMED_PACKAGES = { ...packageRecord.dependencies, ...packageRecord.devDependencies }

const isTest = file => /(\.test\.tsx?|\.d\.ts)$/.test(file)

const scripts = folder =>
  readdirSync(path.join(root, folder), { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile() && /\.(tsx?|mjs)$/.test(entry.name))
    .map(entry => withSlashes(path.relative(root, path.join(entry.parentPath, entry.name))))

const IMPORT =
  /^\s*(?:import|export)\s+(?<type>type\s)?(?:[^'"();]*?\sfrom\s+)?['"](?<name>[^'"]+)['"]|(?<![.\w])import\(\s*['"](?<lazy>[^'"]+)['"]/gm

/** What is wrong with one import, or nothing. */
function fault(file, name, typeOnly) {
  const from = roomOf(file)
  if (!name.startsWith('.')) {
    if (within(file, 'src/shared/canvas') && CANVAS_RECORDS.test(name)) return undefined
    const packages = PACKAGES[from.process]
    return packages && !packages.test(name) ? `may not use the package ${name}` : undefined
  }
  const target = path.posix.join(path.dirname(file), name).replace(/\?.*$/, '')
  const to = roomOf(target)
  if (to.process !== from.process) {
    if (to.process === 'src/shared' && from.process !== 'src/shared') return undefined
    if (from.process === 'src/renderer' && to.process === 'src/assets') return undefined
    if (from.process === 'src/main' && within(target, 'prompts')) return undefined
    // A type is gone when the page is built, and the client infers itself from this one.
    if (file === 'src/renderer/base/ipc.ts' && typeOnly && target === 'src/main/rpc/rpc-router.ts')
      return undefined
    return `may not import ${target}`
  }
  if (from.place === to.place) return undefined
  if (to.place === undefined || to.place > from.place) return `stands below ${target}`
  const allowed = ONLY_FOR[`${to.process}/${to.name}`]
  if (allowed && !allowed.includes(from.name)) return `may not import ${target}`
  if (from.process === 'src/renderer' && SURFACES.includes(to.name) && !/\/index\.tsx?$/.test(target)) {
    return `reaches ${target} past its index.ts`
  }
  return undefined
}

/** Types of a package without its own come from `@types/`. Names with a colon are Node's, or the build's. */
function unnamedPackage(name) {
  if (/^([./#]|@\/)/.test(name) || name.includes(':') || isBuiltin(name)) return undefined
  const [, used] = /^((?:@[^/]+\/)?[^/]+)/.exec(name)
  return used in NAMED_PACKAGES || `@types/${used}` in NAMED_PACKAGES ? undefined : used
}

const files = ['src', 'e2e', 'bench', 'scripts', 'prompts'].flatMap(scripts)
const faults = files.flatMap(file => {
  const hasRoom = within(file, 'src') && /\.tsx?$/.test(file) && !isTest(file)
  if (hasRoom && roomOf(file).place === -1) return [`${file} stands in no room`]
  return [...readFileSync(path.join(root, file), 'utf8').matchAll(IMPORT)].flatMap(({ groups }) => {
    const name = groups.name ?? groups.lazy
    const unnamed = unnamedPackage(name)
    const wrong = unnamed
      ? `imports ${unnamed}, which package.json doesn't name`
      : hasRoom && fault(file, name, Boolean(groups.type))
    return wrong ? [`${file} ${wrong}`] : []
  })
})
for (const line of faults) console.error(line)
console.log(`${files.length} files, ${faults.length} wrong imports`)
process.exitCode = faults.length > 0 ? 1 : 0
