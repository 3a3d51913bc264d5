/**
 * Every shortcut that the user is told of. The keys are bound elsewhere and have to agree with this: by the main window
 * (`src/main/windows/workspace-shortcuts.ts`), the workspace's sidebar and the pages of the browser.
 */

export interface KeyboardShortcut {
  label: string
  description: string
  /** Pressed together. `Mod` is Command on Apple's platforms and Control elsewhere. */
  keys: readonly string[]
}

export interface ShortcutGroup {
  label: string
  items: readonly KeyboardShortcut[]
}

const shortcut = (label: string, keys: string, description: string): KeyboardShortcut => ({
  label,
  description,
  keys: keys.split(' '),
})

export const KEYBOARD_SHORTCUTS: readonly ShortcutGroup[] = [
  {
    label: 'Workspace',
    items: [
      shortcut('Toggle sidebar', 'Mod Shift B', 'Show or hide the workspace sidebar.'),
      shortcut('New Task', 'Mod T', 'Open the New Task page.'),
      shortcut('Reopen closed Task', 'Mod Shift T', 'Reopen the most recently closed Task.'),
      shortcut('Close active tab', 'Mod W', 'Close the active workspace tab.'),
      shortcut('Previous tab', 'Mod Shift [', 'Move to the previous workspace tab.'),
      shortcut('Next tab', 'Mod Shift ]', 'Move to the next workspace tab.'),
      shortcut('Select tab by number', 'Mod 1–9', 'Jump to workspace tabs 1 through 9.'),
    ],
  },
  {
    label: 'Browser',
    items: [
      shortcut('Focus address field', 'Mod L', 'Focus the active browser address field.'),
      shortcut('Reload page', 'Mod R', 'Reload the active browser page.'),
      shortcut('Find on page', 'Mod F', 'Find text on the active browser page.'),
    ],
  },
]

/** What a search compares: white space at the ends and capitals don't count. */
export const searchText = (text: string) => text.trim().toLocaleLowerCase()

export function filterShortcuts(query: string): ShortcutGroup[] {
  const wanted = searchText(query)
  return KEYBOARD_SHORTCUTS.map(group => ({
    label: group.label,
    items: group.items.filter(({ description, label }) =>
      searchText(`${label} ${description} ${group.label}`).includes(wanted),
    ),
  })).filter(({ items }) => items.length > 0)
}
