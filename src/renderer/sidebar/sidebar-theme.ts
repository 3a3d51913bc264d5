import type { CSSProperties } from 'react'

/** The colour themes of the sidebar, and the colours that follow from one. */

export interface SidebarTheme {
  id: string
  label: string
  /** None for the theme with a fixed warm gradient, one flat colour, or three that blend. */
  colors: readonly string[]
}

export const DEFAULT_SIDEBAR_THEME_ID = 'corvana-default'
export const CUSTOM_SIDEBAR_THEME_ID = 'custom'

export const SIDEBAR_THEME_PRESETS: readonly SidebarTheme[] = [
  { id: DEFAULT_SIDEBAR_THEME_ID, label: 'White default', colors: ['#ffffff'] },
  { id: 'dez-default', label: 'Dez default', colors: [] },
  { id: 'cream', label: 'Cream', colors: ['#f4efdf'] },
  { id: 'blush', label: 'Blush', colors: ['#f0b8cd'] },
  { id: 'lilac', label: 'Lilac', colors: ['#e9c3e3'] },
  { id: 'mint', label: 'Pale blue', colors: ['#c9e5f7'] },
  { id: 'cream-gradient', label: 'Cream blend', colors: ['#f5edd6', '#ddf3d8', '#f3d8e1'] },
  { id: 'blush-gradient', label: 'Blush blend', colors: ['#f3bede', '#f7deba', '#dfc3ee'] },
  { id: 'lilac-gradient', label: 'Lilac blend', colors: ['#e5b3e4', '#ecacb2', '#c5b9df'] },
]

export const WARM_BACKGROUND = '#f2ecdd'
const FALLBACK_COLOR = '#dceaff'
const MAX_OPACITY = 50
const DEFAULT_OPACITY = 30

/** Lower-case `#rrggbb`; whatever is no colour becomes a pale blue. */
export function normalizeHexColor(value: unknown): string {
  const text = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (/^#[0-9a-f]{6}$/.test(text)) return text
  return /^#[0-9a-f]{3}$/.test(text) ? text.replace(/[0-9a-f]/g, '$&$&') : FALLBACK_COLOR
}

export function clampSidebarOpacity(value: unknown): number {
  const opacity = Number(value ?? Number.NaN)
  return Number.isFinite(opacity) ? Math.min(MAX_OPACITY, Math.max(0, opacity)) : DEFAULT_OPACITY
}

export function resolveSidebarTheme(id: string, customColor = FALLBACK_COLOR): SidebarTheme {
  if (id === CUSTOM_SIDEBAR_THEME_ID) {
    return { id, label: 'Custom color', colors: [normalizeHexColor(customColor)] }
  }
  return SIDEBAR_THEME_PRESETS.find(theme => theme.id === id) ?? SIDEBAR_THEME_PRESETS[0]!
}

type Rgb = readonly number[]
const WHITE: Rgb = [255, 255, 255]

function middleColor({ colors }: SidebarTheme): Rgb | undefined {
  const color = colors[Math.floor(colors.length / 2)]
  return color === undefined
    ? undefined
    : [1, 3, 5].map(start => Number.parseInt(color.slice(start, start + 2), 16))
}

function mixed(color: Rgb, percent: number, ground: Rgb): Rgb {
  const share = Math.min(100, Math.max(0, percent)) / 100
  return color.map((channel, index) => channel * share + ground[index]! * (1 - share))
}

function luminance(color: Rgb): number {
  const [red = 0, green = 0, blue = 0] = color.map(channel => {
    const light = channel / 255
    return light <= 0.04045 ? light / 12.92 : ((light + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Whether text on the theme has to be white: by the luminance of its middle colour over white. */
export function isDarkSidebarTheme(theme: SidebarTheme, opacity = 100): boolean {
  const color = middleColor(theme)
  return color !== undefined && luminance(mixed(color, opacity, WHITE)) < 0.3
}

/** What headings need to be read beside the rows. */
const LEAST_CONTRAST = 3
const GREY: Rgb = [133, 131, 126]

/** The colour of headings: a grey, and on a middle tone, which has swallowed that, the rows' own colour a little paler. */
export function sidebarMutedColor(theme: SidebarTheme, opacity: number, textColor: string): string {
  const isDark = isDarkSidebarTheme(theme, opacity)
  const ground = mixed(middleColor(theme) ?? WHITE, opacity, WHITE)
  const levels = [luminance(ground), luminance(isDark ? mixed(WHITE, 65, ground) : GREY)]
  const contrast = (Math.max(...levels) + 0.05) / (Math.min(...levels) + 0.05)
  if (contrast < LEAST_CONTRAST) return `color-mix(in srgb, ${textColor} 85%, transparent)`
  return isDark ? 'rgba(255, 255, 255, 0.65)' : '#85837e'
}

export function sidebarTextColor(theme: SidebarTheme, opacity = 100): string {
  const color = middleColor(theme)
  if (!color) return 'rgba(47, 47, 37, 0.9)'
  if (isDarkSidebarTheme(theme, opacity)) return 'rgba(255, 255, 255, 0.9)'
  return `rgba(${color.map(channel => Math.round(channel * 0.2)).join(', ')}, 0.9)`
}

/** How the theme shows among others to choose from. */
export function sidebarThemeSwatchBackground({ colors }: SidebarTheme): string {
  const [first = WARM_BACKGROUND, second, third] = colors
  if (!third) return first
  return [
    `radial-gradient(circle at top left, ${first}, transparent)`,
    `radial-gradient(circle at top right, ${second}, transparent)`,
    `linear-gradient(to top, ${third} 0%, transparent 60%)`,
  ].join(', ')
}

/** As dark as the sidebar is in the dark scheme, and of the colour's own tone. White leaves it as it is. */
const darkTone = (color: string) => `oklch(from ${color} 0.24 min(c, 0.045) h)`

/** The theme as a translucent layer, which lies over the window's own colour. */
export function sidebarGlassBackground({ colors }: SidebarTheme, opacity: number, isDark = false): string {
  const share = clampSidebarOpacity(opacity)
  const glass = (color: string) =>
    isDark
      ? `color-mix(in srgb, ${darkTone(color)} ${2 * share}%, transparent)`
      : `color-mix(in srgb, ${color} ${share}%, transparent)`
  const [first, second, third] = colors
  if (first === undefined) {
    const stops = ['#f2ecdd 0%', '#f2ecde 30%', '#f2e9de 55%', '#f2e7de 75%', '#f1e0de 100%'].map(stop => {
      const [color = '', position] = stop.split(' ')
      return `${glass(color)} ${position}`
    })
    return [
      `radial-gradient(55% 45% at 96% 0%, ${glass('#d2ebd2')} 0%, transparent 100%)`,
      `linear-gradient(180deg, ${stops.join(', ')})`,
    ].join(', ')
  }
  // As a gradient too: only an image can lie over another background.
  if (second === undefined || third === undefined) return `linear-gradient(${glass(first)} 0 0)`
  return [
    `linear-gradient(-5deg, ${glass(third)} 10%, transparent 80%)`,
    `radial-gradient(circle at 95% 0%, ${glass(second)} 0%, transparent 75%)`,
    `radial-gradient(circle at top left, ${glass(first)} 10%, transparent 70%)`,
  ].join(', ')
}

export interface SidebarStyle {
  iconColor: string
  sidebarBackgroundColor: string
  textColor: string
  themeIsDark: boolean
  dezGlass: { customColor: string; opacity: number; themeId: string }
  dezItems: {
    gap: number
    height: number
    hoverOpacity: number
    inset: number
    radius: number
    selectedColor: string | null
    selectedOpacity: number
    shadowBlur: number
    shadowOpacity: number
  }
  dezLabels: { activeColor: string; mutedColor: string; size: number; weight: number }
}

/** What the rows of the sidebar, and everything else that takes its look, are drawn with. */
export function sidebarAppearanceCssVariables(style: SidebarStyle): CSSProperties {
  const { dezItems: items, dezLabels: labels } = style
  const selected =
    items.selectedColor === null
      ? `color-mix(in srgb, rgb(255 255 255 / ${items.selectedOpacity / 100}) 98%, ${style.sidebarBackgroundColor})`
      : `color-mix(in srgb, ${items.selectedColor} ${items.selectedOpacity}%, transparent)`
  return {
    '--dez-sidebar-hover-opacity': `${items.hoverOpacity}%`,
    '--dez-sidebar-icon-color': style.iconColor,
    '--dez-sidebar-label-active': labels.activeColor,
    '--dez-sidebar-label-color': style.textColor,
    '--dez-sidebar-label-muted': labels.mutedColor,
    '--dez-sidebar-label-size': `${labels.size}px`,
    '--dez-sidebar-label-weight': labels.weight,
    '--dez-sidebar-row-gap': `${items.gap}px`,
    '--dez-sidebar-row-height': `${items.height}px`,
    '--dez-sidebar-row-inset': `${items.inset}px`,
    '--dez-sidebar-row-radius': `${items.radius}px`,
    '--dez-sidebar-selected-background': selected,
    '--dez-sidebar-selected-opacity': `${items.selectedOpacity}%`,
    '--dez-sidebar-shadow-blur': `${items.shadowBlur}px`,
    '--dez-sidebar-shadow-opacity': `${items.shadowOpacity}%`,
  } as CSSProperties
}

/** For the element with `sidebarColorsClass`, and every row in it. */
export const sidebarLook = (style: SidebarStyle): CSSProperties => ({
  ...sidebarAppearanceCssVariables(style),
  ...sidebarColors(style),
})

/** What the rows stand on. */
export function sidebarColors(style: SidebarStyle): CSSProperties {
  const { customColor, opacity, themeId } = style.dezGlass
  const theme = resolveSidebarTheme(themeId, customColor)
  return {
    '--sidebar-dark-glass': sidebarGlassBackground(theme, opacity, true),
    '--sidebar-glass': sidebarGlassBackground(theme, opacity),
    '--sidebar-opaque': style.sidebarBackgroundColor,
  } as CSSProperties
}
