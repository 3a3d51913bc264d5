import { MAC_WINDOW_CONTROLS_ARGUMENT } from '../../shared/ipc-channels.ts'
import type { MacWindowControls } from '../../shared/window-records.ts'

/** Where macOS draws its window buttons; version 26 made them larger and moved them together. */
export function macWindowControls(platform: NodeJS.Platform, systemVersion: string): MacWindowControls {
  const large = platform === 'darwin' && Number.parseInt(systemVersion, 10) >= 26
  return {
    clusterWidth: large ? 54 : 52,
    inset: large ? 18 : 16,
    lightDiameter: large ? 16 : 12,
    lightGap: large ? 3 : 8,
    toggleGap: 16,
    toggleTop: 23,
    trafficLightTop: 20,
  }
}

/** The page lays its own buttons out before its first paint, so it gets the numbers as a start argument. */
export function windowControlsArgument(): string {
  const version = process.platform === 'darwin' ? process.getSystemVersion() : ''
  const layout = JSON.stringify(macWindowControls(process.platform, version))
  return MAC_WINDOW_CONTROLS_ARGUMENT + Buffer.from(layout).toString('base64url')
}
