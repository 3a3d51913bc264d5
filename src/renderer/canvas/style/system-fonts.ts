/*
 * Keeps the font families of the machine in a store, filled at load from the kept list and
 * replaced when the browser is asked. Both lists are cleaned the same way and registered with the
 * canvas fonts.
 */
import { keptValue } from '../../base/kept-value.ts'
import { ValueStore } from '../../base/value-store.ts'
import { addCanvasFonts } from '../canvas-fonts.ts'

/** The browser answers every face of a family. */
type QueryLocalFonts = () => Promise<{ family: string }[]>

function normalizeFontNames(names: readonly unknown[]): string[] {
  const trimmed = names.flatMap(name => (typeof name === 'string' && name.trim()) || [])
  // The browser names a family once per face, so repeats are dropped.
  return [...new Set(trimmed)].sort(new Intl.Collator('zh-Hans-CN').compare)
}

const keptFonts = keptValue<readonly string[]>(
  'corvana:canvas-system-fonts',
  stored => (Array.isArray(stored) ? normalizeFontNames(stored) : undefined),
  [],
)

/** The fonts of this machine, once somebody has asked for them. */
export const systemFonts = new ValueStore(keptFonts.read())
addCanvasFonts(systemFonts.get())

/**
 * A kept list that isn't empty counts as loaded, and the system is not asked again.
 */
let isLoaded = systemFonts.get().length > 0
let pending: Promise<readonly string[]> | undefined

/** Asks the system once. What it refuses now can be asked again. */
export function loadSystemFonts(): Promise<readonly string[]> {
  const query = (globalThis as { queryLocalFonts?: QueryLocalFonts }).queryLocalFonts
  if (isLoaded || !query) return Promise.resolve(systemFonts.get())
  // Calls made during a query share its promise; clearing it afterwards lets a failed one be
  // repeated.
  pending ??= askSystem(query).finally(() => {
    pending = undefined
  })
  return pending
}

async function askSystem(query: QueryLocalFonts): Promise<readonly string[]> {
  try {
    const fonts = await query()
    const families = normalizeFontNames(fonts.map(({ family }) => family))
    isLoaded = true
    // Registered before the store tells its readers about them.
    addCanvasFonts(families)
    systemFonts.set(families)
    keptFonts.write(families)
  } catch (error) {
    console.warn('The fonts of the system could not be listed.', error)
  }
  return systemFonts.get()
}
