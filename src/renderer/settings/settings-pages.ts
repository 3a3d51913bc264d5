import type { ComponentType } from 'react'
import { AppearancePage } from './AppearancePage.tsx'
import { ArchiveSettingsPage } from './ArchiveSettingsPage.tsx'
import { GeneralSettingsPage } from './GeneralSettingsPage.tsx'
import { KeyboardShortcutsPage } from './KeyboardShortcutsPage.tsx'
import type { SettingsCategoryId } from './settings-navigation.ts'

/** The page of each category. One that isn't here says that it is still being built. */
export const SETTINGS_PAGES: { readonly [id in SettingsCategoryId]?: ComponentType } = {
  general: GeneralSettingsPage,
  appearance: AppearancePage,
  shortcuts: KeyboardShortcutsPage,
  'archived-data': ArchiveSettingsPage,
}
