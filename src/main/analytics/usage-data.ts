import { readStoredSettings, updateGlobalSettings } from '../project/global-settings.ts'
import { ProductAnalytics } from './product-analytics.ts'

/** `app.isPackaged`, which start-up tells: this room knows no platform. */
let isRelease = false

/** The one client. Nothing is sent before start-up has named the device. */
export const productAnalytics = new ProductAnalytics({
  endpoint: process.env.CORVANA_ANALYTICS_URL ?? '',
  token: process.env.CORVANA_ANALYTICS_TOKEN ?? '',
  isAllowed: () => isRelease,
})

export function allowAnalytics(isPackaged: boolean): void {
  isRelease = isPackaged
}

/**
 * On unless the user has switched it off. Settings that can't be read may hold just that: then it stays off, also after
 * the damaged file has made way for a new one.
 */
export async function isCollectionWanted(): Promise<boolean> {
  try {
    return (await readStoredSettings()).telemetryEnabled !== false
  } catch {
    await updateGlobalSettings({ telemetryEnabled: false }).catch(() => undefined)
    return false
  }
}

export async function setCollectionEnabled(isEnabled: boolean): Promise<void> {
  // Off at once, whatever becomes of the file; on only when that is stored.
  if (!isEnabled) productAnalytics.setCollectionEnabled(false)
  await updateGlobalSettings({ telemetryEnabled: isEnabled })
  productAnalytics.setCollectionEnabled(isEnabled)
}
