/*
 * Finds an icon for a file or tab by its type, kind or name, and prepares the tinted pictures that
 * the answer may carry. While the module loads, the key lists become Maps and each entry of
 * `FILE_ICONS` is tinted for both themes. `resolveFileIcon` then only looks things up and answers
 * a descriptor whose `kind` says how to draw it. The lookup tables depend on the order in which it
 * asks them: an earlier one hides the same file from those after it.
 */
import type { LucideIcon } from 'lucide-react'
import { taskKindForFileType } from '../../shared/tasks/task-kinds.ts'
import type { TabKind, WorkspaceFileType } from '../../shared/workspace-record.ts'
import { FILE_ICON_ART, OFFICE_PICTURES } from './file-icon-art.ts'
import { LINE_ICONS } from './line-icons.ts'
import { TASK_KIND_LOOKS } from './task-kinds.ts'

/** Which icon stands for a file or a Task kind. `FileIcon` draws what is found here. */

/** Takes one entry a row, `value: 'key key key'`, and answers the way back from each key. */
function byKey<Value extends string>(rows: Record<Value, string>): Map<string, Value> {
  // `Object.entries` types its keys as plain strings; the cast brings back the row names.
  const entries = Object.entries(rows) as [Value, string][]
  // The row `audio: 'aac flac'` gives aac → audio and flac → audio. Keep exactly one space between
  // keys: two would add an empty key, which is what a name without a dot looks up. A key that
  // stands in two rows goes to the later one.
  return new Map(entries.flatMap(([value, keys]) => keys.split(' ').map(key => [key, value] as const)))
}

/**
 * Asked before the special names and `EXTENSION_FILE_ICONS`, so an extension added here also takes
 * files like `vite.config.ts` away from their own icon if it is theirs. Keys are lower case, as
 * the extension is lowered before the lookup.
 */
const EXTENSION_LINE_ICONS = byKey({
  archive: '7z bz2 gz jar rar tar tgz war xz zip',
  audio: 'aac flac m4a mp3 oga ogg opus wav weba',
  code: 'java php xml',
  config: 'lock yaml yml',
  document: 'md rtf',
  image: 'apng avif bmp gif icns ico jpeg jpg png svg tif tiff webp',
  json: 'json jsonc',
  table: 'csv sql',
  text: 'txt',
  video: 'm4v mov mp4 ogv webm',
} satisfies Partial<Record<keyof typeof LINE_ICONS, string>>)

/** The sidebar sets this colour; elsewhere it is a quiet grey. */
export const NEUTRAL_ICON_CLASS = 'text-[var(--dez-shell-label-color,#91918e)]'

/**
 * The key is the icon component itself, so a Task kind and a file extension that use the same icon
 * get the same colour. An icon that is no key here has no colour class.
 */
const LINE_ICON_COLORS = new Map<LucideIcon, string>([
  [LINE_ICONS.code, 'text-blue'],
  [LINE_ICONS.json, 'text-yellow'],
  [LINE_ICONS.config, 'text-yellow'],
  ...(
    [
      'agent',
      'browser',
      'canvas',
      'document',
      'table',
      'terminal',
      'archive',
      'audio',
      'image',
      'video',
      'text',
    ] as const
  ).map(name => [LINE_ICONS[name], NEUTRAL_ICON_CLASS] as const),
])

interface ThemeColor {
  dark: string
  light: string
}

/**
 * `satisfies` checks each pair but keeps the literal keys, from which `ColorName` is made.
 */
export const FILE_TYPE_ICON_COLORS = {
  blue: { dark: '#69b1ff', light: '#1a85d4' },
  brown: { dark: '#c3987b', light: '#956b4f' },
  cyan: { dark: '#68cdf2', light: '#1ca1c7' },
  gray: { dark: '#adadb1', light: '#84848A' },
  green: { dark: '#5ecc71', light: '#199f43' },
  indigo: { dark: '#9d6afb', light: '#693acf' },
  orange: { dark: '#ffa359', light: '#d47628' },
  pink: { dark: '#ff678d', light: '#d32a61' },
  purple: { dark: '#d568ea', light: '#a631be' },
  red: { dark: '#ff6762', light: '#d52c36' },
  teal: { dark: '#64d1db', light: '#17a5af' },
  vermilion: { dark: '#ff8c5b', light: '#d5512f' },
  yellow: { dark: '#ffd452', light: '#d5a910' },
} as const satisfies Record<string, ThemeColor>

/**
 * Used where an icon names no foreground, such as `file` or `markdown`.
 */
const DEFAULT_FILE_ICON_FOREGROUND: ThemeColor = { dark: '#adadb1', light: '#6C6C71' }

/** An SVG text in one colour, as an image address. Its `bg` layer takes the background colour if there is one. */
export function tintedIconDataUri(
  source: string,
  color: string,
  background?: string,
  opacity?: number,
): string {
  // Runs before the style is added, so it touches only the picture's own text.
  let svg = source.replaceAll('currentColor', color)
  // A string pattern replaces just the first match, here the end of the opening `<svg>` tag. The
  // rule wins over a `fill` attribute on the same shape, because CSS outranks presentation
  // attributes.
  if (background) svg = svg.replace('>', `><style>.bg{fill:${background}}</style>`)
  // 1 is SVG's default and needs no attribute.
  if (opacity !== undefined && opacity !== 1) svg = svg.replace('<svg', `<svg opacity="${opacity}"`)
  // Encoding is needed for the colours: a bare `#` would start the address's fragment and cut the
  // picture off. `#69b1ff` becomes `%2369b1ff`.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

export interface FileIconRecord {
  /**
   * The icon's own name, which may differ from its key in `FILE_ICONS`: `bun` has `bun-duo`.
   */
  name: string
  /**
   * Untinted, still with `currentColor`.
   */
  source: string
  lightSrc: string
  darkSrc: string
  /**
   * Both addresses already contain it; only `source` is without it.
   */
  opacity?: number
}

export function makeFileIcon(
  name: string,
  source: string,
  {
    background,
    foreground = DEFAULT_FILE_ICON_FOREGROUND,
    opacity,
  }: { background?: ThemeColor; foreground?: ThemeColor; opacity?: number } = {},
): FileIconRecord {
  // Without a background the third argument is undefined, and no `bg` rule is written.
  const tint = (theme: keyof ThemeColor) =>
    tintedIconDataUri(source, foreground[theme], background?.[theme], opacity)
  return { name, source, lightSrc: tint('light'), darkSrc: tint('dark'), opacity }
}

type ColorName = keyof typeof FILE_TYPE_ICON_COLORS

/**
 * Name and art are separate because icons may share a drawing: `lang-c`, `lang-csharp` and
 * `lang-objc` are one picture in blue, purple and vermilion.
 */
function icon(
  name: string,
  art: keyof typeof FILE_ICON_ART,
  foreground?: ColorName,
  more: { background?: ColorName; opacity?: number } = {},
): FileIconRecord {
  // A colour that isn't given stays undefined, which lets the default foreground of `makeFileIcon`
  // apply.
  return makeFileIcon(name, FILE_ICON_ART[art], {
    foreground: foreground && FILE_TYPE_ICON_COLORS[foreground],
    background: more.background && FILE_TYPE_ICON_COLORS[more.background],
    opacity: more.opacity,
  })
}

/**
 * Built once, so files of one type share the same record. `npm`, for example, holds a dark address
 * with `#ff6762`, a light one with `#d52c36`, and 0.75 opacity in both.
 */
export const FILE_ICONS = {
  astro: icon('astro', 'astro', 'purple', { background: 'pink' }),
  babel: icon('babel', 'babel', 'yellow'),
  bash: icon('bash-duo', 'bash', 'gray'),
  braces: icon('braces', 'braces'),
  browserslist: icon('browserslist-duo', 'browserslist', 'yellow'),
  bun: icon('bun-duo', 'bun', 'brown'),
  docker: icon('docker', 'docker', 'blue'),
  eslint: icon('eslint', 'eslint', 'indigo'),
  file: icon('file-duo', 'file'),
  font: icon('font', 'font'),
  git: icon('git', 'git', 'vermilion'),
  graphql: icon('graphql', 'graphql', 'pink'),
  html: icon('lang-html-duo', 'lang-html', 'orange'),
  javascript: icon('lang-javascript-duo', 'lang-javascript', 'yellow'),
  langC: icon('lang-c', 'lang-c', 'blue'),
  langCBlue: icon('lang-cpp', 'lang-c', 'blue'),
  langCPurple: icon('lang-csharp', 'lang-c', 'purple'),
  langCVermilion: icon('lang-objc', 'lang-c', 'vermilion'),
  langCss: icon('lang-css-duo', 'lang-css', 'indigo'),
  langGo: icon('lang-go', 'lang-go', 'cyan'),
  langRust: icon('lang-rust', 'lang-rust', 'orange'),
  langSwift: icon('lang-swift', 'lang-swift', 'orange'),
  langTypescript: icon('lang-typescript-duo', 'lang-typescript', 'blue'),
  markdown: icon('lang-markdown', 'lang-markdown'),
  nextjs: icon('nextjs', 'nextjs'),
  npm: icon('npm', 'npm', 'red', { opacity: 0.75 }),
  postcss: icon('postcss', 'postcss', 'red'),
  prettier: icon('prettier', 'prettier', 'teal'),
  python: icon('lang-python', 'lang-python', 'blue', { background: 'yellow' }),
  react: icon('react', 'react', 'cyan'),
  ruby: icon('lang-ruby', 'lang-ruby', 'red', { opacity: 0.75 }),
  sass: icon('sass', 'sass', 'pink'),
  server: icon('server-duo', 'server'),
  stylelint: icon('stylelint', 'stylelint'),
  svelte: icon('svelte', 'svelte', 'red'),
  svgo: icon('svgo', 'svgo', 'green'),
  table: icon('file-table-duo', 'file-table'),
  tailwind: icon('tailwind', 'tailwind', 'cyan'),
  terraform: icon('terraform', 'terraform', 'indigo'),
  text: icon('file-text-duo', 'file-text'),
  vite: icon('vite', 'vite', 'purple', { opacity: 0.75 }),
  vscode: icon('vscode', 'vscode', 'blue'),
  vue: icon('vue', 'vue', 'green'),
  wasm: icon('wasm-duo', 'wasm', 'indigo'),
  webpack: icon('webpack', 'webpack', 'blue', { background: 'cyan' }),
  zig: icon('zig', 'zig', 'orange'),
} as const

/**
 * The last table asked before the plain `file` icon. A dotfile's whole name counts as its
 * extension: `.env` is looked up as `env` and gets `text`, while `.env.local` is looked up as
 * `local` and gets `file`.
 */
const EXTENSION_FILE_ICONS = byKey({
  astro: 'astro',
  bash: 'bash csh fish ksh sh zsh',
  braces: 'json5 jsonl',
  font: 'eot otf ttf woff woff2',
  graphql: 'gql graphql',
  html: 'htm html xhtml',
  javascript: 'cjs js mjs',
  langC: 'c h',
  langCBlue: 'cc cpp cxx hh hpp hxx inl',
  langCPurple: 'cs',
  langCVermilion: 'm mm',
  langCss: 'css less postcss styl',
  langGo: 'go',
  langRust: 'rs',
  langSwift: 'swift',
  langTypescript: 'cts mts ts',
  markdown: 'markdown mdx',
  prettier: 'toml',
  python: 'py pyi pyw pyx',
  react: 'jsx tsx',
  ruby: 'erb gemspec rake rb',
  sass: 'sass scss',
  server: 'db sqlite sqlite3',
  svelte: 'svelte',
  table: 'ods tsv',
  terraform: 'tf tfstate tfvars',
  text: 'conf editorconfig env ini log rst',
  vscode: 'code-workspace',
  vue: 'vue',
  wasm: 'wasm wast wat',
  zig: 'zig',
} satisfies Partial<Record<keyof typeof FILE_ICONS, string>>)

/**
 * Whole file names, compared with their case. They go before `EXTENSION_FILE_ICONS`, so
 * `vite.config.ts` gets `vite` and not the TypeScript icon.
 */
const SPECIAL_FILE_NAME_ICONS = byKey({
  babel: '.babelrc babel.config.cjs babel.config.js babel.config.mjs',
  bash: '.bash_profile .bashrc .zprofile .zshenv .zshrc',
  browserslist: '.browserslistrc',
  bun: 'bunfig.toml bun.lockb',
  docker: '.dockerignore Dockerfile',
  eslint:
    '.eslintignore .eslintrc .eslintrc.cjs .eslintrc.js eslint.config.cjs eslint.config.js eslint.config.mjs eslint.config.mts eslint.config.ts',
  git: '.gitattributes .gitignore .gitkeep .gitmodules',
  nextjs: 'next.config.js next.config.mjs next.config.mts next.config.ts',
  npm: '.npmignore .npmrc',
  postcss: '.postcssrc postcss.config.cjs postcss.config.js postcss.config.mjs postcss.config.ts',
  prettier:
    '.prettierignore .prettierrc .prettierrc.cjs .prettierrc.js .prettierrc.mjs .prettierrc.toml prettier.config.cjs prettier.config.js prettier.config.mjs',
  ruby: 'Gemfile Rakefile',
  stylelint: '.stylelintignore .stylelintrc .stylelintrc.cjs .stylelintrc.js .stylelintrc.mjs',
  svgo: 'svgo.config.cjs svgo.config.js svgo.config.mjs svgo.config.ts',
  tailwind: 'tailwind.config.cjs tailwind.config.js tailwind.config.mjs tailwind.config.ts',
  terraform: '.terraform.lock.hcl',
  vite: 'vite.config.js vite.config.mjs vite.config.mts vite.config.ts',
  webpack: 'webpack.config.babel.js webpack.config.cjs webpack.config.js webpack.config.ts',
} satisfies Partial<Record<keyof typeof FILE_ICONS, string>>)

/**
 * `Record` without `Partial` makes the compiler ask for a row for each office picture.
 */
const OFFICE_FILE_ICONS = byKey({
  excel: 'xls xlsx',
  pdf: 'pdf',
  powerpoint: 'ppt pptx',
  word: 'doc docx',
} satisfies Record<keyof typeof OFFICE_PICTURES, string>)

/**
 * A `two-tone` icon has its colours inside its addresses; a `line-icon` takes its colour from a
 * class.
 */
export type FileIconDescriptor =
  | { kind: 'asset'; name: keyof typeof OFFICE_PICTURES; src: string }
  | { kind: 'line-icon'; icon: LucideIcon; colorClassName?: string }
  | { kind: 'placeholder'; icon: LucideIcon }
  | { kind: 'two-tone'; icon: FileIconRecord }

function lineIcon(icon: LucideIcon): FileIconDescriptor {
  return { kind: 'line-icon', icon, colorClassName: LINE_ICON_COLORS.get(icon) }
}

/**
 * The first match wins: type or kind, office extension, line icon extension, whole name, other
 * extension, then `file`.
 */
export function resolveFileIcon({
  fileType,
  name = '',
  tabKind,
}: {
  fileType?: WorkspaceFileType
  /**
   * May be a path, with slashes of either sort.
   */
  name?: string
  tabKind?: TabKind
}): FileIconDescriptor {
  // With a file type given, `tabKind` isn't looked at.
  const kind = fileType ? taskKindForFileType(fileType) : tabKind
  // Kinds marked `isNamedLikeFile`, `preview` and `new-tab`, go on to the name.
  if (kind && !TASK_KIND_LOOKS[kind].isNamedLikeFile) return lineIcon(TASK_KIND_LOOKS[kind].icon)

  // `a/b\c.PNG` gives `c.PNG`; `docs/` ends in an empty part and so gets the placeholder.
  const baseName = name.trim().split(/[\\/]/).at(-1)
  if (!baseName) return { kind: 'placeholder', icon: LINE_ICONS.preview }
  // Only the last dot counts: `archive.tar.gz` gives `gz`. Without the test for a dot,
  // `lastIndexOf` would be -1 and the slice the whole name, so a file called `zip` would pass for
  // an archive.
  const extension = baseName.includes('.') ? baseName.slice(baseName.lastIndexOf('.') + 1).toLowerCase() : ''
  const office = OFFICE_FILE_ICONS.get(extension)
  if (office) return { kind: 'asset', name: office, src: OFFICE_PICTURES[office] }
  const glyph = EXTENSION_LINE_ICONS.get(extension)
  if (glyph) return lineIcon(LINE_ICONS[glyph])
  // `baseName` keeps its case here, unlike `extension`.
  const key = SPECIAL_FILE_NAME_ICONS.get(baseName) ?? EXTENSION_FILE_ICONS.get(extension) ?? 'file'
  return { kind: 'two-tone', icon: FILE_ICONS[key] }
}

/**
 * A line icon without a colour of its own answers undefined, not the muted class.
 */
export function fileIconColorClass(descriptor: FileIconDescriptor): string | undefined {
  return descriptor.kind === 'line-icon' ? descriptor.colorClassName : 'text-muted-foreground'
}
