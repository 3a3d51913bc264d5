#!/usr/bin/env node
/** Fails when a file reaches into a room that its own room may not use; ARCHITECTURE.md tells why each line stands. */
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

/** Room by room: the rooms it may import, and the packages where they are limited. The first that fits a file counts. */
const ROOMS = [
  { room: 'src/shared', rooms: [], packages: /^(zod|@cfworker\/json-schema)$/ },
  { room: 'src/bridge', rooms: ['src/shared'], packages: /^electron$/ },
  { room: 'src/main/shell', rooms: ['src/shared', 'src/main/project', 'src/ipc/agent'] },
  // The root router joins the agent's router to the others; everything else stays below it.
  { room: 'src/main/project/rpc-router.ts', rooms: ['src/shared', 'src/main/project', 'src/ipc/agent'] },
  { room: 'src/main/project', rooms: ['src/shared'] },
  { room: 'src/ipc/agent', rooms: ['src/shared', 'src/main/project', 'prompts'] },
  { room: 'src/renderer/controls', rooms: ['src/assets'], packages: /^(?!electron$|node:)/ },
  {
    room: 'src/renderer',
    rooms: ['src/shared', 'src/renderer', 'src/assets'],
    packages: /^(?!electron$|node:)/,
  },
  { room: 'src/desktop-host', rooms: ['src/shared'] },
]

const withSlashes = file => file.replaceAll(path.sep, '/')
const within = (file, room) => file === room || file.startsWith(`${room}/`)

const files = readdirSync(path.join(root, 'src'), { recursive: true, withFileTypes: true })
  .filter(entry => entry.isFile() && /\.tsx?$/.test(entry.name) && !/\.test\.tsx?$/.test(entry.name))
  .map(entry => withSlashes(path.relative(root, path.join(entry.parentPath, entry.name))))

const IMPORT =
  /^\s*(?:import|export)\s+(?<type>type\s)?(?:[^'"();]*?\sfrom\s+)?['"](?<name>[^'"]+)['"]|\bimport\(\s*['"](?<lazy>[^'"]+)['"]/gm

/** The sidebar and the rest of the main window's frame are two halves of one surface. */
const surfaceOf = file => /^src\/renderer\/([^/]+)\//.exec(file)?.[1].replace('sidebar', 'shell')

/** What is wrong with one import, or nothing. */
function fault(file, name, typeOnly) {
  const rule = ROOMS.find(({ room }) => within(file, room))
  if (!rule) return undefined
  if (!name.startsWith('.')) {
    return rule.packages && !rule.packages.test(name) ? `may not use the package ${name}` : undefined
  }
  const target = path.posix.join(path.dirname(file), name).replace(/\?.*$/, '')
  if (within(target, rule.room) && rule.room !== 'src/renderer') return undefined
  if (!rule.rooms.some(room => within(target, room))) {
    // A type is gone when the page is built, and the client infers itself from this one.
    if (within(file, 'src/renderer') && typeOnly && target === 'src/main/project/rpc-router.ts')
      return undefined
    return `may not import ${target}`
  }
  // An overlay window takes the single files that it needs, or it would load the whole main window.
  const from = surfaceOf(file)
  if (!from || from === 'windows') return undefined
  const to = surfaceOf(target)
  if (to && to !== from && to !== 'controls' && !/^src\/renderer\/[^/]+\/index\.tsx?$/.test(target)) {
    return `reaches ${target} past its index.ts`
  }
  return undefined
}

const faults = files.flatMap(file =>
  [...readFileSync(path.join(root, file), 'utf8').matchAll(IMPORT)].flatMap(({ groups }) => {
    const wrong = fault(file, groups.name ?? groups.lazy, Boolean(groups.type))
    return wrong ? [`${file} ${wrong}`] : []
  }),
)
for (const line of faults) console.error(line)
console.log(`${files.length} files, ${faults.length} wrong imports`)
process.exitCode = faults.length > 0 ? 1 : 0
