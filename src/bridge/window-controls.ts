import { MAC_WINDOW_CONTROLS_ARGUMENT } from '../shared/ipc-channels.ts'
import type { MacWindowControls } from '../shared/window-records.ts'

/** The button layout that the main window passes as a start argument; nothing when it is missing or damaged. */
export function readMacWindowControls(args: readonly string[]): Partial<MacWindowControls> | undefined {
  const encoded = args.find(arg => arg.startsWith(MAC_WINDOW_CONTROLS_ARGUMENT))
  if (!encoded) return undefined
  try {
    const base64 = encoded
      .slice(MAC_WINDOW_CONTROLS_ARGUMENT.length)
      .replaceAll('-', '+')
      .replaceAll('_', '/')
    const value: unknown = JSON.parse(atob(base64))
    return typeof value === 'object' && value !== null ? value : undefined
  } catch {
    // The page has a layout of its own for this case.
    return undefined
  }
}
