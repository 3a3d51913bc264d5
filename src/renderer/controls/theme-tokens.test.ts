import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { REGISTRY_THEME_TOKENS } from '../design-system/registry-data.ts'

const folder = import.meta.dirname
const theme = readFileSync(path.join(folder, 'theme.css'), 'utf8')

/** The first rule of the selector, also where it shares that with others. */
const block = (selector: string) =>
  new RegExp(`\\n\\${selector}(?:,[^{]*)? \\{([^]*?)\\n\\}`).exec(theme)?.[1] ?? ''

test('light and dark set every variable that a design system can set', () => {
  for (const name of Object.keys(REGISTRY_THEME_TOKENS)) {
    expect(block(':root'), name).toContain(`--${name}:`)
    // Corners don't depend on the light.
    if (name !== 'radius') expect(block('.dark'), name).toContain(`--${name}:`)
  }
})

/** A colour of its own would stay when a design system restyles everything around it. The picker shows all there are. */
test('controls take their colours from the theme alone', () => {
  const foreign =
    /(?:#[\da-f]{3,8}\b|\b(?:rgba?|hsla?|oklch)\(|\b(?:bg|text|border|ring|fill|stroke|outline|shadow)-(?:white|black|\w+-\d{2,3}\b))/i
  const isControl = (name: string) => /^(?!color-picker|.*\.test\.).*\.tsx?$/.test(name)
  for (const name of readdirSync(folder).filter(isControl)) {
    const lines = readFileSync(path.join(folder, name), 'utf8').split('\n')
    expect(
      lines.filter(line => foreign.test(line)),
      name,
    ).toEqual([])
  }
})
