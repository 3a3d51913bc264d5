import { expect, test } from 'vitest'
import { defaultDesignSystemDocument, normalizeDesignSystemDocument } from './design-system-document.ts'

const { globalStyle } = defaultDesignSystemDocument()
const stored = {
  globalStyle: { ...globalStyle, mood: 'calm' },
  registryTokens: { primary: 'red' },
  schemaVersion: 2,
}

test('a stored design system is read as it is, and what cannot be read is a new one', () => {
  expect(normalizeDesignSystemDocument(stored)).toEqual(stored)
  expect(normalizeDesignSystemDocument({ ...stored, registryTokens: {} })).toHaveProperty(
    'registryTokens',
    {},
  )
  expect(normalizeDesignSystemDocument({ ...stored, registryTokens: { primary: 1 } })).toEqual({
    globalStyle: stored.globalStyle,
    schemaVersion: 2,
  })
  const unreadable = [
    undefined,
    [],
    { ...stored, schemaVersion: 1 },
    { ...stored, globalStyle: { ...globalStyle, shape: { ...globalStyle.shape, radius: '8' } } },
    { ...stored, globalStyle: { ...globalStyle, motion: undefined } },
  ]
  for (const value of unreadable)
    expect(normalizeDesignSystemDocument(value)).toEqual(defaultDesignSystemDocument())
})
