/*
 * Shows the keyboard shortcuts in groups and narrows them by a search text. The query is the
 * page's only state; the groups are worked out from it on each render, and then passed down from
 * section to row to single keys. Nothing here changes a shortcut.
 */
import { useState } from 'react'
import { Card } from '../controls/card.tsx'
import { cn } from '../controls/cn.ts'
import { shownKeyName } from '../controls/shortcut-text.ts'
import { filterShortcuts, type KeyboardShortcut, type ShortcutGroup } from './keyboard-shortcuts.ts'
import { SETTINGS_CARD_CLASS, SettingsHeader, SettingsRow, SettingsSection } from './SettingsRow.tsx'
import { SettingsSearch } from './SettingsSearch.tsx'

export function KeyboardShortcutsPage() {
  const [query, setQuery] = useState('')
  // Groups without a match are expected to be absent from this result: the "No shortcuts found"
  // card depends on an empty array, not on groups with empty items.
  const groups = filterShortcuts(query)
  return (
    <>
      <SettingsHeader title="Keyboard shortcuts" />
      <SettingsSearch
        aria-label="Search keyboard shortcuts"
        className="mb-6"
        placeholder="Search shortcuts"
        value={query}
        onChange={setQuery}
      />
      {groups.map(group => (
        <ShortcutSection key={group.label} group={group} />
      ))}
      {groups.length === 0 && (
        <Card className={cn(SETTINGS_CARD_CLASS, 'gap-1! px-4 py-8 text-center')}>
          <p className="font-medium">No shortcuts found</p>
          <p className="text-muted-foreground">Try searching for a different command.</p>
        </Card>
      )}
    </>
  )
}

/**
 * Labels serve as React keys here and in the page above, so they must be unique among the groups,
 * and item labels within their group.
 */
function ShortcutSection({ group }: { group: ShortcutGroup }) {
  return (
    <SettingsSection
      description={`Keyboard shortcuts for ${group.label.toLowerCase()}.`}
      heading={group.label}
      title={`${group.label} shortcuts`}
    >
      {group.items.map(item => (
        <ShortcutRow key={item.label} item={item} />
      ))}
    </SettingsSection>
  )
}

function ShortcutRow({ item }: { item: KeyboardShortcut }) {
  return (
    <SettingsRow description={item.description} label={item.label}>
      <ShortcutKeys keys={item.keys} />
    </SettingsRow>
  )
}

/**
 * Each key name is both the React key and the input of shownKeyName, which turns it into the text
 * on the cap. One shortcut therefore can't list the same name twice.
 */
function ShortcutKeys({ keys }: { keys: readonly string[] }) {
  return (
    <span className="flex shrink-0 justify-end gap-1">
      {keys.map(key => (
        <kbd
          key={key}
          className="flex h-5 min-w-5 items-center justify-center rounded-sm border bg-muted px-1.5 font-sans text-muted-foreground text-xs"
        >
          {shownKeyName(key)}
        </kbd>
      ))}
    </span>
  )
}
