import Module from 'node:module'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

/*
 * Loaded before the application (`node --import`): from here on `electron` means this host, both to `import` and to
 * `require`. The package's own entry would start to download the binary as soon as it is loaded.
 */
const electron = new URL('./electron.js', import.meta.url)

// What is built beside the host finds a package of that name there (scripts/build.mjs).
const built = fileURLToPath(new URL('..', import.meta.url))
if (!path.resolve(process.argv[1] ?? '').startsWith(built)) {
  const hook = `export async function resolve(name, context, next) {
    return name === 'electron' ? { url: ${JSON.stringify(electron.href)}, shortCircuit: true } : next(name, context)
  }`
  Module.register(`data:text/javascript,${encodeURIComponent(hook)}`)
}

type Resolve = (request: string, ...rest: unknown[]) => string
const loader = Module as unknown as { _resolveFilename: Resolve }
const resolveFilename = loader._resolveFilename
loader._resolveFilename = function (this: unknown, request, ...rest) {
  return request === 'electron' ? fileURLToPath(electron) : resolveFilename.call(this, request, ...rest)
}
