/*
 * Puts records and flags into localStorage, reads the appearance back and checks what the
 * migration made of them. The reset flag decides the path: without it a stored record gives way to
 * the defaults, with it the record is brought up to date. The last case checks the colour helpers,
 * which need no storage.
 */
import { afterEach, expect, it } from 'vitest'
import { readSidebarAppearance, SIDEBAR_APPEARANCE_KEY, sidebarStyleOf } from './sidebar-appearance.ts'
import {
  isDarkSidebarTheme,
  normalizeHexColor,
  resolveSidebarTheme,
  sidebarMutedColor,
  sidebarTextColor,
} from './sidebar-theme.ts'

// A read leaves flags behind as well as a record, and a case that inherited them would skip the
// steps it is about.
afterEach(() => localStorage.clear())

const stored = () => JSON.parse(localStorage.getItem(SIDEBAR_APPEARANCE_KEY) ?? 'null')
/**
 * The values serve as their own base. With a version other than 1 the record counts as missing.
 */
const store = (key: string, values: object, version = 1) =>
  localStorage.setItem(key, JSON.stringify({ activePresetId: null, baseValues: values, values, version }))

it('starts with the defaults, whatever a version before them had stored', () => {
  store(SIDEBAR_APPEARANCE_KEY, { 'items.height': 52, 'dezGlass.theme': 'blush' })
  const style = sidebarStyleOf(readSidebarAppearance())
  expect(style).toMatchObject({ textColor: 'rgba(51, 51, 51, 0.9)', dezItems: { gap: 4, height: 32 } })
  expect(stored().values).toMatchObject({ 'dezGlass.theme': 'corvana-default', 'items.height': 32 })
})

it.each<[string, Record<string, unknown>, object]>([
  ['keeps what was chosen', { 'items.height': 40 }, { 'items.height': 40, 'dezGlass.theme': 'mint' }],
  ['limits the opacity', { 'dezGlass.opacity': 80 }, { 'dezGlass.opacity': 50 }],
  ['replaces a default of that time', { 'items.height': 36 }, { 'items.height': 32 }],
  ['reads white as no choice', { 'dezGlass.theme': 'custom' }, { 'dezGlass.theme': 'corvana-default' }],
  ['passes over a value of the wrong kind', { 'labels.size': 'big' }, { 'labels.size': 14 }],
])('%s when it reads an earlier record', (_, values, expected) => {
  // Without this flag the record stored below would be replaced by the defaults.
  localStorage.setItem('corvana:dez-sidebar-replica-v5', '1')
  const glass = { 'dezGlass.customColor': '#ffffff', 'dezGlass.opacity': 30, 'dezGlass.theme': 'mint' }
  store(SIDEBAR_APPEARANCE_KEY, { ...glass, ...values })
  // A height of 36 goes to 34 and on to 32 within this one read. The flags it writes keep the next
  // read from taking 32 to 30.
  expect(readSidebarAppearance()).toMatchObject(expected)
  // The second start changes nothing more.
  expect(readSidebarAppearance()).toMatchObject(expected)
})

it('takes the colour of the oldest form over, and nothing of a later one', () => {
  localStorage.setItem('corvana:dez-sidebar-replica-v5', '1')
  store('dialkit:workspace-sidebar-appearance', { 'dezGlass.color': '#F0B8CD', 'items.height': 50 })
  expect(readSidebarAppearance()).toMatchObject({ 'dezGlass.theme': 'blush', 'items.height': 32 })
  // The read above has already stored a blush record under this key. Version 2 replaces it with
  // one that is passed over, and once the oldest record is removed too, only the defaults are
  // left.
  store(SIDEBAR_APPEARANCE_KEY, { 'dezGlass.theme': 'cream' }, 2)
  localStorage.removeItem('dialkit:workspace-sidebar-appearance')
  expect(readSidebarAppearance()['dezGlass.theme']).toBe('corvana-default')
})

it('keeps text readable on every theme', () => {
  expect([' #ABC ', 'red', undefined].map(normalizeHexColor)).toEqual(['#aabbcc', '#dceaff', '#dceaff'])
  expect(isDarkSidebarTheme(resolveSidebarTheme('lilac-gradient'), 50)).toBe(false)
  const black = resolveSidebarTheme('custom', '#000')
  expect([isDarkSidebarTheme(black, 50), isDarkSidebarTheme(black, 10)]).toEqual([true, false])
  expect(sidebarTextColor(black, 50)).toBe('rgba(255, 255, 255, 0.9)')
  const headings = (color: string) => sidebarMutedColor(resolveSidebarTheme('custom', color), 50, 'teal')
  expect(['#ffffff', '#0f766e'].map(headings)).toEqual([
    '#85837e',
    'color-mix(in srgb, teal 85%, transparent)',
  ])
})
