/*
 * Finds settings pages by a typed query. The index holds, for each category, the labels and
 * further words that can be found on it; `searchSettings` goes through the navigation, compares
 * the query with those entries and with the names of the page and its group, and returns the pages
 * that match with the lines to show under them. Provider names and shortcuts are taken from their
 * own tables, while the other words are written out here.
 */
import { AGENT_DRIVER_IDS, productNames } from '../../shared/agent-drivers.ts'
import { KEYBOARD_SHORTCUTS, searchText } from './keyboard-shortcuts.ts'
import { SETTINGS_NAVIGATION, type SettingsCategory, type SettingsCategoryId } from './settings-navigation.ts'

export interface SettingsSearchEntry {
  /**
   * Compared before `text`, and shown when it matches, even if the text does too.
   */
  label: string
  /** Words that the label stands for. They show as the result when only they match. */
  text?: string
}

/**
 * Each category needs a list, if only an empty one. The order of the keys here has no effect,
 * since results follow `SETTINGS_NAVIGATION`, but the order within a list is the order in which
 * its entries show.
 */
export const SETTINGS_SEARCH_INDEX: Record<SettingsCategoryId, readonly SettingsSearchEntry[]> = {
  account: [
    { label: 'Corvana account', text: 'View the Corvana account connected to this device' },
    { label: 'Signed in', text: 'This account is connected on this device' },
    {
      label: 'Sign in to your Corvana account',
      text: 'Sign in Sign out Local projects remain available without signing in',
    },
  ],
  appearance: [
    {
      label: 'Theme',
      text: 'Dez themes colors gradients custom color glass sidebar window frame',
    },
    {
      label: 'Dez themes',
      text: 'Choose a built-in Dez color, gradient, or custom color for the glass sidebar and window frame',
    },
    { label: 'Custom color', text: 'Choose any sidebar theme color with the color picker' },
    { label: 'Opacity', text: 'Adjust theme transparency' },
  ],
  'archived-data': [
    { label: 'Archive', text: 'Restore an archived chat or a closed Task, or delete it permanently' },
    { label: 'Search archived chats' },
    { label: 'Restore archived chat', text: 'Restore' },
    { label: 'Delete archived chat' },
  ],
  configuration: [
    { label: 'Default provider', text: productNames(AGENT_DRIVER_IDS, ' ') },
    { label: 'Model', text: 'Choose the model an agent runs with' },
    { label: 'Reasoning effort', text: 'Choose how much reasoning an agent spends on a turn' },
  ],
  browser: [
    { label: 'Open web links in Corvana', text: 'Links open as browser tabs in this workspace' },
    { label: 'Clear browsing data', text: 'Removes saved sign-ins cookies cached files and history' },
    { label: 'History', text: 'Pages you opened in the built-in browser' },
  ],
  general: [
    {
      label: 'Permissions',
      text: 'Manage app permissions startup behavior and default opening options Control the resources Corvana can access',
    },
    {
      label: 'Workspace access',
      text: 'Allow Corvana to read and edit files in the current workspace. It will request additional permission when needed.',
    },
    {
      label: 'Full access',
      text: 'Allow agents to run restricted commands and access authorized resources outside the workspace when needed',
    },
    { label: 'General preferences', text: 'Set default opening options and app behavior' },
    {
      label: 'Language',
      text: 'Choose the app interface language Automatic Simplified Chinese English',
    },
    {
      label: 'Show in menu bar',
      text: 'Keep Corvana Canvas in the menu bar when the main window closes',
    },
    {
      label: 'Restore last workspace at startup',
      text: 'Automatically open the most recently used project and tabs next time',
    },
    { label: 'Usage data', text: 'Control usage data collection' },
    {
      label: 'Usage data collection',
      text: 'Send feature usage linked to your signed-in account to help us improve Corvana Canvas It does not include workspace content file paths or credentials',
    },
    {
      label: 'Reset device ID',
      text: 'Generate a new device ID Your signed-in account remains associated with usage data',
    },
    {
      label: 'About Corvana',
      text: 'Version information and application updates Check for updates download and restart to update',
    },
    {
      label: 'Check for updates',
      text: 'About Corvana version update download restart to update',
    },
  ],
  workspace: [
    {
      label: 'Workspace',
      text: 'Current workspace Details and project data for the project currently open in Corvana',
    },
  ],
  shortcuts: KEYBOARD_SHORTCUTS.flatMap(group =>
    group.items.map(({ description, keys, label }) => ({
      label,
      text: [group.label, description, ...keys].join(' '),
    })),
  ),
  personalization: [],
  'import-export': [],
}

export interface SettingsSearchResult {
  /**
   * The entry from the navigation itself, with its id, label and icon.
   */
  category: SettingsCategory
  /** What to show for each entry that matches. */
  entries: readonly string[]
}

/** The pages on which something is called that, or that stand in a group of that name. */
export function searchSettings(query: string): SettingsSearchResult[] {
  // " DATA " becomes "data". An empty query is contained in every text, so it returns all the
  // pages, with the labels of all their entries.
  const wanted = searchText(query)
  // The query is compared as one run of characters and isn't split into words: "color picker"
  // finds the custom color, "picker color" doesn't.
  const matches = (text = '') => searchText(text).includes(wanted)
  return SETTINGS_NAVIGATION.flatMap(group =>
    group.items.flatMap(category => {
      // `flatMap` lets an entry give one line or, with an empty array, none. For "theme", the
      // entry "Opacity" gives its text, "Adjust theme transparency", because its label doesn't
      // match.
      const entries = SETTINGS_SEARCH_INDEX[category.id].flatMap(({ label, text }) => {
        if (matches(label)) return label
        return text !== undefined && matches(text) ? text : []
      })
      // A page can be a result without any lines. Personalization has an empty list, so only its
      // own name or that of its group, "Working preferences", can find it.
      const isResult = entries.length > 0 || matches(category.label) || matches(group.label)
      return isResult ? { category, entries } : []
    }),
  )
}
