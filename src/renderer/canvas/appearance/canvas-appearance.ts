import { isRecord } from '../../../shared/unknown-values.ts'
import { keptText } from '../../base/kept-value.ts'

/** The ground that a canvas is drawn on. It is stored in the canvas's own document record. */
export interface CanvasAppearance {
  backgroundTheme: BackgroundThemeId
  patternMode: PatternMode
}

export const CANVAS_BACKGROUND_THEMES = [
  {
    id: 'white',
    label: 'White',
    color: '#ffffff',
    gradientColor: '#f8fafc',
    dotColor: 'rgba(100, 116, 139, 0.22)',
    gridColor: 'rgba(100, 116, 139, 0.09)',
  },
  {
    id: 'gray',
    label: 'Gray',
    color: '#f5f5f4',
    gradientColor: '#fafaf9',
    dotColor: 'rgba(87, 83, 78, 0.2)',
    gridColor: 'rgba(87, 83, 78, 0.08)',
  },
] as const

export const CANVAS_PATTERN_MODES = [
  { id: 'none', label: 'None' },
  { id: 'dots', label: 'Dots' },
  { id: 'grid', label: 'Grid' },
] as const

export type BackgroundTheme = (typeof CANVAS_BACKGROUND_THEMES)[number]
export type BackgroundThemeId = BackgroundTheme['id']
export type PatternMode = (typeof CANVAS_PATTERN_MODES)[number]['id']

export const APPEARANCE_KEY = 'corvanaCanvasAppearance'
const DEFAULT_APPEARANCE: CanvasAppearance = { backgroundTheme: 'white', patternMode: 'none' }
const OLD_THEMES: Record<string, BackgroundThemeId> = { blue: 'white', sand: 'gray' }

export function backgroundThemeOf(id: string): BackgroundTheme {
  return CANVAS_BACKGROUND_THEMES.find(theme => theme.id === id) ?? CANVAS_BACKGROUND_THEMES[0]
}

function themeIdOf(value: unknown): BackgroundThemeId | undefined {
  if (typeof value !== 'string') return undefined
  if (Object.hasOwn(OLD_THEMES, value)) return OLD_THEMES[value]
  return CANVAS_BACKGROUND_THEMES.find(({ id }) => id === value)?.id
}

function patternOf(value: unknown): PatternMode | undefined {
  return CANVAS_PATTERN_MODES.find(({ id }) => id === value)?.id
}

function storedAppearanceOf(meta: Record<string, unknown>): CanvasAppearance | undefined {
  const stored = meta[APPEARANCE_KEY]
  if (!isRecord(stored)) return undefined
  const backgroundTheme = themeIdOf(stored.backgroundTheme)
  const patternMode = patternOf(stored.patternMode)
  return backgroundTheme && patternMode && { backgroundTheme, patternMode }
}

export function appearanceOf(meta: Record<string, unknown>): CanvasAppearance {
  return storedAppearanceOf(meta) ?? DEFAULT_APPEARANCE
}

/** The document's meta with another appearance. What else stands there stays. */
export function withAppearance<Meta extends Record<string, unknown>>(
  meta: Meta,
  appearance: Partial<CanvasAppearance>,
): Meta {
  const stored = meta[APPEARANCE_KEY]
  const changed = { ...(isRecord(stored) && stored), ...appearanceOf(meta), ...appearance }
  return { ...meta, [APPEARANCE_KEY]: changed }
}

/**
 * What a canvas looks like that was just read. Older versions kept that in the page's own storage, under `key`, and drew
 * the kit's grid. `isMigrated`: it has to be written into the document.
 */
export function resolveCanvasAppearance(
  meta: Record<string, unknown>,
  key: string,
  hadGrid: boolean,
): { appearance: CanvasAppearance; isMigrated: boolean } {
  const read = (name: string) =>
    keptText<string | null>(`corvana:canvas-${name}:${key}`, stored => stored, null).read()
  const grid = read('grid')
  const hasDots = grid === 'true' || (grid === null && hadGrid)
  const appearance = storedAppearanceOf(meta) ?? {
    backgroundTheme: themeIdOf(read('background')) ?? DEFAULT_APPEARANCE.backgroundTheme,
    patternMode: patternOf(read('pattern')) ?? (hasDots ? 'dots' : DEFAULT_APPEARANCE.patternMode),
  }
  const stored = meta[APPEARANCE_KEY]
  const isStored =
    isRecord(stored) &&
    stored.backgroundTheme === appearance.backgroundTheme &&
    stored.patternMode === appearance.patternMode
  return { appearance, isMigrated: !isStored }
}

export function canvasAppearanceKey(projectId: string | undefined, tabId: string | undefined): string {
  return `${projectId ?? 'scratch'}:${tabId ?? 'scratch'}`
}

/** A soft gradient, on the canvas and where the themes are offered. */
export function backgroundSwatchStyle({ color, gradientColor }: BackgroundTheme): { background: string } {
  return { background: `linear-gradient(180deg, ${gradientColor} 0%, ${color} 42%)` }
}

/** Closer than this, dots and lines would blur into a gray. */
const CANVAS_PATTERN_MIN_CELL = 16

interface PatternPlace {
  camera: { x: number; y: number; z: number }
  gridSize: number
}

/** How dots or lines lie under the drawing, as the camera looks at it. */
export function patternStyle(
  color: string,
  mode: Exclude<PatternMode, 'none'>,
  { camera: { x, y, z }, gridSize }: PatternPlace,
): Record<string, string> {
  let cell = Math.max(gridSize * z, 2 ** -52)
  while (cell < CANVAS_PATTERN_MIN_CELL) cell *= 2
  const offset = (length: number) => (((length * z) % cell) + cell) % cell
  const isDots = mode === 'dots'
  const position = isDots ? 0.5 - cell / 2 : 0.5
  const lines = ['right', 'bottom'].map(side => `linear-gradient(to ${side}, ${color} 1px, transparent 1px)`)
  const size = `calc(100% + ${2 * cell}px)`
  return {
    'background-image': isDots
      ? `radial-gradient(circle, ${color} 1px, transparent 1.15px)`
      : lines.join(', '),
    'background-position': `${position}px ${position}px`,
    'background-size': `${cell}px ${cell}px`,
    height: size,
    inset: `-${cell}px`,
    transform: `translate3d(${offset(x)}px, ${offset(y)}px, 0)`,
    width: size,
    'will-change': 'transform',
  }
}
