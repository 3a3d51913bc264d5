import type { ComponentType } from 'react'
import { AccountSettingsPage } from './AccountSettingsPage.tsx'
import { AppearancePage } from './AppearancePage.tsx'
import { ArchiveSettingsPage } from './ArchiveSettingsPage.tsx'
import { BrowserSettingsPage } from './BrowserSettingsPage.tsx'
import { GeneralSettingsPage } from './GeneralSettingsPage.tsx'
import { KeyboardShortcutsPage } from './KeyboardShortcutsPage.tsx'
import { ProviderSettingsPage } from './ProviderSettingsPage.tsx'
import type { SettingsCategoryId } from './settings-navigation.ts'
import { WorkspaceSettingsPage } from './WorkspaceSettingsPage.tsx'

/** The page of each category. One that isn't here says that it is still being built. */
export const SETTINGS_PAGES: { readonly [id in SettingsCategoryId]?: ComponentType } = {
  general: GeneralSettingsPage,
  account: AccountSettingsPage,
  appearance: AppearancePage,
  browser: BrowserSettingsPage,
  workspace: WorkspaceSettingsPage,
  configuration: ProviderSettingsPage,
  shortcuts: KeyboardShortcutsPage,
  'archived-data': ArchiveSettingsPage,
}
