/*
 * Turns what is stored about the sidebar's look into the style it is drawn with, and stores the
 * changes made to it. On first use the record is read and migrated, values of the wrong kind give
 * way to defaults, and the result goes into one store that both hooks share. From then on the
 * store leads: a change goes there first and is then written out as the record's live values.
 * Flags beside the record tell which migration steps are done, so record and flags have to be kept
 * in step.
 */
import { useMemo } from 'react'
import { keptText, keptValue } from '../base/kept-value.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
import {
  CUSTOM_SIDEBAR_THEME_ID,
  clampSidebarOpacity,
  DEFAULT_SIDEBAR_THEME_ID,
  isDarkSidebarTheme,
  normalizeHexColor,
  resolveSidebarTheme,
  SIDEBAR_THEME_PRESETS,
  type SidebarStyle,
  sidebarMutedColor,
  sidebarTextColor,
  WARM_BACKGROUND,
} from './sidebar-theme.ts'

/** How the user wants the sidebar to look. It is kept for each person in the page's storage. */

const DEFAULTS = {
  'dezGlass.theme': DEFAULT_SIDEBAR_THEME_ID,
  'dezGlass.customColor': '#ffffff',
  'dezGlass.opacity': 30,
  'items.height': 32,
  'items.gap': 4,
  'items.radius': 8,
  'items.inset': 8,
  'items.hoverOpacity': 5,
  'selection.colorMode': 'theme',
  'selection.color': '#f5f5f5',
  'selection.opacity': 80,
  'selection.shadowOpacity': 15,
  'selection.shadowBlur': 1.5,
  'icons.colorMode': 'theme',
  'icons.color': '#545454',
  'labels.colorMode': 'theme',
  'labels.color': '#ffffff',
  'labels.activeColorMode': 'theme',
  'labels.activeColor': '#595959',
  'labels.size': 14,
  'labels.weight': 500,
}
/**
 * Fields and their kinds follow DEFAULTS, and usableAppearance checks stored values against that
 * same object, so a new setting needs its default there.
 */
export type SidebarAppearance = typeof DEFAULTS
type AppearanceValues = Record<string, unknown>

interface StoredAppearance {
  version: 1
  values: AppearanceValues
  baseValues: AppearanceValues
  activePresetId: string | null
}

export const SIDEBAR_APPEARANCE_KEY = 'dialkit:workspace-sidebar-dez-appearance'
/**
 * Read only when there is no usable record under the key above.
 */
const EARLIER_KEY = 'dialkit:workspace-sidebar-appearance'
/**
 * The text 'pending' counts as not done, so the next migration starts from the defaults again.
 */
const RESET_FLAG = 'corvana:dez-sidebar-replica-v5'
const WHITE_DEFAULT_FLAG = 'corvana:white-sidebar-default-v1'
/** Set while the user's own colour is meant, also when it is white. */
const EXPLICIT_CUSTOM_FLAG = 'corvana:dez-sidebar-explicit-custom'

/** Defaults of earlier versions. Where one was stored, nobody had chosen it. */
const CHANGED_DEFAULTS: [flag: string, field: keyof SidebarAppearance, from: number, to: number][] = [
  ['corvana:sidebar-height-30-migrated', 'items.height', 32, 30],
  ['corvana:sidebar-gap-2-migrated', 'items.gap', 4, 2],
  ['corvana:sidebar-height-34-migrated', 'items.height', 36, 34],
  ['corvana:sidebar-height-32-migrated', 'items.height', 34, 32],
  ['corvana:sidebar-label-size-14-migrated', 'labels.size', 12.5, 14],
  ['corvana:sidebar-label-weight-500-migrated', 'labels.weight', 400, 500],
]

const isRecord = (value: unknown): value is AppearanceValues =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function appearanceOf(stored: unknown): StoredAppearance | undefined {
  // Another version is treated like no record at all, and migrate then looks at the earlier key or
  // falls back to the defaults.
  if (!isRecord(stored) || stored.version !== 1 || !isRecord(stored.values)) return undefined
  // A record without a base becomes its own, so a reset has something to go back to.
  const baseValues = isRecord(stored.baseValues) ? stored.baseValues : stored.values
  const activePresetId = typeof stored.activePresetId === 'string' ? stored.activePresetId : null
  return { version: 1, values: stored.values, baseValues, activePresetId }
}

const keptAppearance = keptValue(SIDEBAR_APPEARANCE_KEY, appearanceOf, undefined)
const earlierAppearance = keptValue(EARLIER_KEY, appearanceOf, undefined)
const keptFlag = (flag: string) => keptText<string | undefined>(flag, stored => stored, undefined)

/** Changes the live values and those that a reset goes back to. */
function change(stored: StoredAppearance, update: (values: AppearanceValues) => AppearanceValues) {
  return { ...stored, values: update(stored.values), baseValues: update(stored.baseValues) }
}

/** Only the glass of an earlier version's record means the same today. */
function glassOf(values: AppearanceValues): AppearanceValues {
  // The colour is tested before it is normalized, because normalizeHexColor answers with a
  // fallback colour for text it can't read, and that could be mistaken for a choice.
  const earlierColor = values['dezGlass.color']
  const hasColor = typeof earlierColor === 'string' && /^#([0-9a-f]{3}){1,2}$/i.test(earlierColor.trim())
  const flat = SIDEBAR_THEME_PRESETS.find(
    ({ colors }) => hasColor && colors.length === 1 && colors[0] === normalizeHexColor(earlierColor),
  )
  // A colour that is exactly that of a one-colour preset becomes this preset: '#F0B8CD' gives
  // 'blush'. Another valid colour becomes the custom theme, and no colour the default one. A valid
  // theme id in the record goes before all of this.
  const fallback = flat?.id ?? (hasColor ? CUSTOM_SIDEBAR_THEME_ID : DEFAULT_SIDEBAR_THEME_ID)
  const theme = values['dezGlass.theme']
  return {
    'dezGlass.theme': isThemeId(theme) ? theme : fallback,
    'dezGlass.customColor': normalizeHexColor(values['dezGlass.customColor'] ?? earlierColor),
    'dezGlass.opacity': clampSidebarOpacity(values['dezGlass.opacity']),
  }
}

function isThemeId(id: unknown): id is string {
  return id === CUSTOM_SIDEBAR_THEME_ID || SIDEBAR_THEME_PRESETS.some(theme => theme.id === id)
}

/**
 * Tells whether a record can be kept whole. The colour must already be in normalized form, so
 * '#FFF' fails and the record is cut down to its glass.
 */
function isCurrentForm(values: AppearanceValues): boolean {
  const color = values['dezGlass.customColor']
  return (
    isThemeId(values['dezGlass.theme']) &&
    values['dezGlass.opacity'] !== undefined &&
    typeof color === 'string' &&
    normalizeHexColor(color) === color
  )
}

/** What is stored, brought up to date. Everyone who never had this version starts with its defaults. */
function migrate(): StoredAppearance {
  const isFlagged = (flag: string) => keptFlag(flag).read() !== undefined
  const resetDone = isFlagged(RESET_FLAG) && keptFlag(RESET_FLAG).read() !== 'pending'
  const current = keptAppearance.read()
  const found = current ?? earlierAppearance.read()
  let stored: StoredAppearance = {
    version: 1,
    values: { ...DEFAULTS },
    baseValues: { ...DEFAULTS },
    activePresetId: null,
  }
  // Without a finished reset, whatever was found is ignored and the defaults above are stored in
  // its place.
  if (resetDone && found) {
    // A record in today's form keeps all its fields and only has its opacity limited. Any other
    // keeps just the three glass fields; usableAppearance fills in the rest.
    stored =
      current && isCurrentForm(current.values)
        ? change(current, values => ({
            ...values,
            'dezGlass.opacity': clampSidebarOpacity(values['dezGlass.opacity']),
          }))
        : { ...change(found, glassOf), activePresetId: null }
    // The order of the rows counts, as each sees the result of the one before. A height of 36
    // becomes 34 and then 32, and stays there because the row from 32 to 30 has already passed.
    // Live and base values are compared separately, so one may change without the other.
    for (const [flag, field, from, to] of CHANGED_DEFAULTS) {
      if (isFlagged(flag)) continue
      stored = change(stored, values => (values[field] === from ? { ...values, [field]: to } : values))
    }
    const isWhite = (values: AppearanceValues) =>
      values['dezGlass.theme'] === CUSTOM_SIDEBAR_THEME_ID && values['dezGlass.customColor'] === '#ffffff'
    const isOldDefault = (values: AppearanceValues) => values['dezGlass.theme'] === 'dez-default'
    // White as the custom colour counts as a choice only with the explicit flag, which
    // changeAppearance writes. Otherwise the theme goes back to the default, while the stored
    // colour stays.
    stored = change(stored, values => {
      const wasNeverChosen =
        (!isFlagged(EXPLICIT_CUSTOM_FLAG) && isWhite(values)) ||
        (!isFlagged(WHITE_DEFAULT_FLAG) && isOldDefault(values))
      return wasNeverChosen ? { ...values, 'dezGlass.theme': DEFAULT_SIDEBAR_THEME_ID } : values
    })
  }
  // The record goes before the flags: a flag without its result would make the next start skip a
  // step that was never stored.
  keptAppearance.write(stored)
  // All steps are marked, also when the defaults were just stored. Otherwise the next start would
  // take their height of 32 for an old default and make it 30. The reset flag is written each
  // time, which also ends 'pending'.
  for (const flag of [RESET_FLAG, WHITE_DEFAULT_FLAG, ...CHANGED_DEFAULTS.map(([name]) => name)]) {
    if (!isFlagged(flag) || flag === RESET_FLAG) keptFlag(flag).write('1')
  }
  return stored
}

/** A value of the wrong kind, from whatever wrote it, is no reason for a broken sidebar. */
function usableAppearance(values: AppearanceValues): SidebarAppearance {
  // A field that DEFAULTS lacks is compared with 'undefined' and drops out. A labels.size of 'big'
  // gives way to 14. Only the kind is checked, not the range, and the stored record keeps the odd
  // value until the next change writes it anew.
  const usable = Object.entries(values).filter(
    ([field, value]) => typeof value === typeof DEFAULTS[field as keyof SidebarAppearance],
  )
  return { ...DEFAULTS, ...Object.fromEntries(usable) }
}

export const readSidebarAppearance = (): SidebarAppearance => usableAppearance(migrate().values)

export function sidebarStyleOf(appearance: SidebarAppearance): SidebarStyle {
  const customColor = normalizeHexColor(appearance['dezGlass.customColor'])
  const opacity = clampSidebarOpacity(appearance['dezGlass.opacity'])
  const theme = resolveSidebarTheme(appearance['dezGlass.theme'], customColor)
  const baseColor = sidebarTextColor(theme, opacity)
  const themeIsDark = isDarkSidebarTheme(theme, opacity)
  const textColor = appearance['labels.colorMode'] === 'custom' ? appearance['labels.color'] : baseColor
  // Dark themes, and those without colours, get near-black active labels instead of the base text
  // colour. A custom active colour still goes before this.
  const activeColor = themeIsDark || theme.colors.length === 0 ? 'rgba(0, 0, 0, 0.9)' : baseColor
  return {
    iconColor: appearance['icons.colorMode'] === 'custom' ? appearance['icons.color'] : baseColor,
    sidebarBackgroundColor: theme.colors[0] ?? WARM_BACKGROUND,
    textColor,
    themeIsDark,
    dezGlass: { customColor, opacity, themeId: theme.id },
    dezItems: {
      gap: appearance['items.gap'],
      height: appearance['items.height'],
      hoverOpacity: appearance['items.hoverOpacity'],
      inset: appearance['items.inset'],
      radius: appearance['items.radius'],
      selectedColor: appearance['selection.colorMode'] === 'custom' ? appearance['selection.color'] : null,
      selectedOpacity: appearance['selection.opacity'],
      shadowBlur: appearance['selection.shadowBlur'],
      shadowOpacity: appearance['selection.shadowOpacity'],
    },
    dezLabels: {
      activeColor:
        appearance['labels.activeColorMode'] === 'custom' ? appearance['labels.activeColor'] : activeColor,
      mutedColor: sidebarMutedColor(theme, opacity, textColor),
      size: appearance['labels.size'],
      weight: appearance['labels.weight'],
    },
  }
}

let shared: ValueStore<SidebarAppearance> | undefined

/** Read on first use: most windows never show a sidebar. */
function appearanceStore(): ValueStore<SidebarAppearance> {
  // The first call also migrates and writes to storage. Later calls return the same store, so a
  // record changed elsewhere is not read again here.
  shared ??= new ValueStore(readSidebarAppearance())
  return shared
}

export function useSidebarStyle(): SidebarStyle {
  const appearance = useStoreValue(appearanceStore())
  // The style is worked out anew only for another appearance object, so a change must put a new
  // object into the store rather than alter the old one.
  return useMemo(() => sidebarStyleOf(appearance), [appearance])
}

function changeAppearance(changes: Partial<SidebarAppearance>, isOwnColor: boolean): void {
  // Getting the store comes first, since its first use runs the migration. A record written before
  // that, with no reset flag yet, would be lost to the defaults.
  const store = appearanceStore()
  store.set({ ...store.get(), ...changes })
  const stored = keptAppearance.read()
  // The stored parts go over the fallbacks, which matter only when no record can be read. The base
  // values stay as they are, so a reset still leads back to them.
  const others = { version: 1 as const, activePresetId: null, baseValues: DEFAULTS, ...stored }
  keptAppearance.write({ ...others, values: store.get() })
  // This decides whether a custom white outlives the next start, where migrate takes unflagged
  // white for no choice.
  keptFlag(EXPLICIT_CUSTOM_FLAG).write(isOwnColor ? '1' : undefined)
}

/** The sidebar's theme, for the page on which it is chosen. */
export function useSidebarThemeSettings() {
  const appearance = useStoreValue(appearanceStore())
  const selectedThemeId = appearance['dezGlass.theme']
  const isOwnColor = selectedThemeId === CUSTOM_SIDEBAR_THEME_ID
  return {
    customColor: normalizeHexColor(appearance['dezGlass.customColor']),
    glassOpacity: clampSidebarOpacity(appearance['dezGlass.opacity']),
    selectedThemeId,
    selectTheme(id: string) {
      // An unknown id is ignored. Choosing a preset leaves the custom colour stored, ready for a
      // return to the custom theme.
      if (isThemeId(id)) changeAppearance({ 'dezGlass.theme': id }, id === CUSTOM_SIDEBAR_THEME_ID)
    },
    setCustomColor(color: string) {
      // Text that is no hex colour becomes the fallback of normalizeHexColor, and the custom theme
      // is selected all the same.
      const customColor = normalizeHexColor(color)
      const theme = CUSTOM_SIDEBAR_THEME_ID
      changeAppearance({ 'dezGlass.customColor': customColor, 'dezGlass.theme': theme }, true)
    },
    setGlassOpacity(opacity: number) {
      // Opacity says nothing about the colour, so the flag is written to match the theme already
      // selected. With false here, a custom white would be lost at the next start.
      changeAppearance({ 'dezGlass.opacity': clampSidebarOpacity(opacity) }, isOwnColor)
    },
  }
}
