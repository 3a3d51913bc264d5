import path from 'node:path'

/** What npm tells the scripts that it runs, on any computer. The user's own `npm_config_…` stay. */
const FROM_NPM =
  /^(?:INIT_CWD|NODE|COLOR|npm_(?:command|execpath|node_execpath|lifecycle_\w+|package_\w+|config_(?:cache|global_prefix|globalconfig|init_module|local_prefix|node_gyp|noproxy|npm_version|prefix|user_agent|userconfig)))$/

/**
 * The environment of whoever called `npm start`. Terminals hand it on to the user's shell, where it would lead to this
 * folder's programs, and where version managers refuse to work beside a prefix of npm.
 */
export function userEnvironment(env = process.env) {
  if (!env.npm_lifecycle_event) return { ...env }
  const own = Object.entries(env).filter(([name]) => !FROM_NPM.test(name))
  return Object.fromEntries(own.map(([name, value]) => [name, /^path$/i.test(name) ? ownPath(value) : value]))
}

/** Npm puts its folders first, and one of its own last among them. */
function ownPath(value) {
  const folders = value.split(path.delimiter)
  return folders.slice(folders.findIndex(folder => folder.endsWith('node-gyp-bin')) + 1).join(path.delimiter)
}
