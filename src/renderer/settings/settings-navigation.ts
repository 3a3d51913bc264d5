/*
 * Fixes which settings pages exist, how they are grouped and in which order they stand. The ids
 * tie a page's entry here to its search words and its component, and `searchSettings` walks this
 * list to order its results.
 */
import {
  ArchiveIcon,
  ArrowLeftRightIcon,
  BoxIcon,
  CircleUserIcon,
  FolderIcon,
  GlobeIcon,
  KeyboardIcon,
  type LucideIcon,
  PaletteIcon,
  SettingsIcon,
  SmileIcon,
} from 'lucide-react'

/**
 * A new id doesn't compile until `SETTINGS_SEARCH_INDEX` has a list for it. `SETTINGS_PAGES` may
 * go without.
 */
export type SettingsCategoryId =
  | 'general'
  | 'account'
  | 'appearance'
  | 'workspace'
  | 'configuration'
  | 'browser'
  | 'personalization'
  | 'shortcuts'
  | 'archived-data'
  | 'import-export'

export interface SettingsCategory {
  id: SettingsCategoryId
  /**
   * Can differ from the id: `configuration` is shown as "Provider".
   */
  label: string
  icon: LucideIcon
}

export interface SettingsGroup {
  /**
   * Searched too: "data" finds both pages of the group "Data".
   */
  label: string
  items: readonly SettingsCategory[]
}

/** The pages of Settings, as its sidebar lists them. `settings-pages.ts` gives each its component. */
export const SETTINGS_NAVIGATION: readonly SettingsGroup[] = [
  {
    label: 'App and account',
    items: [
      { id: 'general', label: 'General', icon: SettingsIcon },
      { id: 'account', label: 'Account', icon: CircleUserIcon },
      { id: 'appearance', label: 'Appearance', icon: PaletteIcon },
    ],
  },
  {
    label: 'Working preferences',
    items: [
      { id: 'workspace', label: 'Workspace', icon: FolderIcon },
      { id: 'configuration', label: 'Provider', icon: BoxIcon },
      { id: 'browser', label: 'Browser', icon: GlobeIcon },
      { id: 'personalization', label: 'Personalization', icon: SmileIcon },
      { id: 'shortcuts', label: 'Keyboard shortcuts', icon: KeyboardIcon },
    ],
  },
  {
    label: 'Data',
    items: [
      { id: 'archived-data', label: 'Archive', icon: ArchiveIcon },
      { id: 'import-export', label: 'Import & export', icon: ArrowLeftRightIcon },
    ],
  },
]
