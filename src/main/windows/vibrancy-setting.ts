import type { BrowserWindow } from 'electron'
import { z } from 'zod'
import { readGlobalSettings, updateGlobalSettings } from '../project/global-settings.ts'

export const VIBRANCY_MATERIALS = [
  'sidebar',
  'menu',
  'popover',
  'titlebar',
  'selection',
  'header',
  'sheet',
  'window',
  'hud',
  'fullscreen-ui',
  'tooltip',
  'content',
  'under-window',
  'under-page',
] as const
export const vibrancyMaterialSchema = z.enum(VIBRANCY_MATERIALS)
export type VibrancyMaterial = z.infer<typeof vibrancyMaterialSchema>

let current: VibrancyMaterial = 'sidebar'

/** The material of the main window's background, which only macOS draws. */
export const currentVibrancyMaterial = (): VibrancyMaterial => current

/** Before the main window is made, because the window is created with it. */
export async function loadVibrancySetting(): Promise<void> {
  const { macosVibrancyMaterial } = await readGlobalSettings()
  current = vibrancyMaterialSchema.catch('sidebar').parse(macosVibrancyMaterial)
}

/** Answers the material now in force; a failed write leaves the old one. */
export async function updateVibrancySetting(material: unknown): Promise<VibrancyMaterial> {
  const wanted = vibrancyMaterialSchema.parse(material)
  if (wanted !== current) {
    await updateGlobalSettings({ macosVibrancyMaterial: wanted })
    current = wanted
  }
  return current
}

export function applyWindowVibrancy(window: BrowserWindow): void {
  if (process.platform === 'darwin') window.setVibrancy(current)
}
