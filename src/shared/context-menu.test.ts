/*
 * Flattens what contextMenuBlocks returns into one string, with commas between items and bars
 * between blocks, and compares it with a table that has a row for each situation. Order, grouping
 * and wording are therefore all pinned at once. The builders above the table make entries with
 * plain defaults, and a row sets just the fields that its case turns on.
 */
import { expect, test } from 'vitest'
import {
  type ContextMenuEntry,
  contextMenuBlocks,
  type FileMenuEntry,
  type GroupMenuEntry,
  type TaskMenuEntry,
} from './context-menu.ts'

/**
 * Starts with every capability off, so Duplicate or Save to Files appears for a lone Task only
 * where the row switches it on.
 */
const task = (more: Partial<TaskMenuEntry> = {}): TaskMenuEntry => ({
  kind: 'tab',
  id: 't',
  name: 'Plan',
  tabKind: 'document',
  canCopy: false,
  canSaveToFiles: false,
  fileBacked: false,
  pinned: false,
  ...more,
})
const group: GroupMenuEntry = { kind: 'tab-group', id: 'g', name: 'Trip', pinned: true }
/**
 * No fileType is set, so the extension in the name is what differs between `a.pdf`, which offers
 * to open, and `a.bin`, which doesn't.
 */
const file = (name: string, pinned = false): FileMenuEntry => ({
  kind: 'file',
  path: `/p/${name}`,
  name,
  canCopy: true,
  pinned,
})
const folder = { kind: 'directory', path: '/p/a', name: 'a', canCopy: true, pinned: false } as const
const several = (...entries: (FileMenuEntry | GroupMenuEntry | TaskMenuEntry | typeof folder)[]) =>
  ({ kind: 'multiple', entries }) as const

const create = 'New Note, New Canvas, New Database, New Folder'
const cases: [string, ContextMenuEntry | null, string][] = [
  ['the empty area', null, create],
  ['a file', file('a.pdf'), 'Open in new task, Pin, Rename, Duplicate, Reveal in Finder | Delete'],
  ['a file that no Task shows', file('a.bin', true), 'Unpin, Rename, Duplicate, Reveal in Finder | Delete'],
  ['a folder', folder, `${create} | Pin, Rename, Duplicate, Reveal in Finder | Delete`],
  [
    'a draft',
    task({ canCopy: true, canSaveToFiles: true }),
    'Save to Files, Pin, Rename, Duplicate | Delete',
  ],
  ['a Task with a file', task({ fileBacked: true, pinned: true }), 'Unpin, Rename | Close'],
  ['a chat', task({ tabKind: 'agent' }), 'Pin, Rename, Archive'],
  [
    'a group',
    group,
    'New Chat, New Note, New Canvas, New Database | New Browser, New Terminal | Unpin Group, Ungroup, Rename | Delete Group',
  ],
  ['Tasks', several(task({ canCopy: true }), task()), 'New Group | Pin | Delete'],
  [
    'Tasks with files',
    several(task({ fileBacked: true }), task({ fileBacked: true })),
    'New Group | Pin | Close',
  ],
  ['a Task and a group', several(task({ pinned: true, canCopy: true }), group), 'Unpin | Delete'],
  [
    'files and folders',
    several(file('a.md', true), folder),
    'Open in new tasks, Pin, Duplicate, Reveal in Finder | Delete',
  ],
]

test.each(cases)('offers for %s what can be done with it', (_, entry, items) => {
  const blocks = contextMenuBlocks(entry)
  expect(blocks.map(block => block.map(item => item.label).join(', ')).join(' | ')).toBe(items)
  // The menu is drawn from these names, and every choice has to be told from the others.
  const actions = blocks.flat().map(item => JSON.stringify(item.action))
  // A Set tells objects apart by identity, hence the serialized form. Close and Delete share one
  // action, so a menu that held both would fail here.
  expect(new Set(actions).size).toBe(actions.length)
})
