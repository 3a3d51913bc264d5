import { existsSync } from 'node:fs'
/** The real binaries, not Debian's wrapper script, which adds extensions and flags of its own. */
import BROWSERS from './browsers.json' with { type: 'json' }

export function findBrowser(): string {
  const named = process.env.CORVANA_BROWSER
  const found = named ? (existsSync(named) ? named : undefined) : BROWSERS.find(existsSync)
  if (found) return found
  throw new Error(
    named
      ? `CORVANA_BROWSER names ${named}, which doesn't exist.`
      : 'No Chromium was found. Install chromium-headless-shell, or name a browser in CORVANA_BROWSER.',
  )
}
