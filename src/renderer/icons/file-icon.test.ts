/*
 * Checks which icon a request leads to, by the icon's name, then how an SVG source is tinted, on
 * one tiny picture and on the art in `FILE_ICONS`.
 */
import { expect, it } from 'vitest'
import { FILE_ICONS, makeFileIcon, resolveFileIcon } from './file-icon.ts'
import { LINE_ICONS } from './line-icons.ts'

/**
 * Line icons carry no name in their descriptor, so the key is found by comparing components.
 */
const nameOf = (request: Parameters<typeof resolveFileIcon>[0]) => {
  const found = resolveFileIcon(request)
  if (found.kind === 'asset') return found.name
  if (found.kind === 'two-tone') return found.icon.name
  if (found.kind === 'placeholder') return 'placeholder'
  return Object.entries(LINE_ICONS).find(([, icon]) => icon === found.icon)?.[0]
}

// `Dockerfile` and `dockerfile` differ because whole names match by case, while `report.PDF`
// matches since extensions are lowered. `constructor` must not hit anything inherited from an
// object's prototype.
it.each([
  ['docs/', 'placeholder'],
  [' ', 'placeholder'],
  ['a/b\\c.PNG', 'image'],
  ['report.PDF', 'pdf'],
  ['archive.tar.gz', 'archive'],
  ['docker-compose.yml', 'config'],
  ['.eslintrc.json', 'json'],
  ['bunfig.toml', 'bun-duo'],
  ['Cargo.toml', 'prettier'],
  ['Dockerfile', 'docker'],
  ['dockerfile', 'file-duo'],
  ['Makefile', 'file-duo'],
  ['constructor', 'file-duo'],
])('%j has the icon %s', (name, icon) => expect(nameOf({ name })).toBe(icon))

it('lets the type and the kind decide before the name', () => {
  expect(nameOf({ fileType: 'table', name: 'x.png' })).toBe('table')
  expect(nameOf({ tabKind: 'canvas', name: 'x.png' })).toBe('canvas')
  expect(nameOf({ tabKind: 'preview', name: 'x.png' })).toBe('image')
})

// The opacity is put in last, yet stands first, right behind `<svg`.
it('tints both themes, each layer in its colour', () => {
  const pair = (color: string) => ({ dark: `${color}-dark`, light: `${color}-light` })
  const source = '<svg a="b"><path class="bg" fill="currentColor"/></svg>'
  const icon = makeFileIcon('x', source, { foreground: pair('f'), background: pair('b'), opacity: 0.75 })
  expect(decodeURIComponent(icon.darkSrc)).toBe(
    'data:image/svg+xml,<svg opacity="0.75" a="b"><style>.bg{fill:b-dark}</style><path class="bg" fill="f-dark"/></svg>',
  )
  expect(decodeURIComponent(icon.lightSrc)).toContain('f-light')
})

// Tinting is plain text replacement, so the source must open with the `<svg` tag and leave its
// colours to `currentColor`.
it('has pictures that tinting works on', () => {
  for (const { source } of Object.values(FILE_ICONS)) {
    expect(source).toMatch(/^<svg [^>]*viewBox="0 0 1[56] 16"[^>]*>/)
    expect(source).not.toMatch(/#[0-9a-f]{3}/i)
    expect(source).toContain('currentColor')
  }
})
