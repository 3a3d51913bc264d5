import { describe, expect, it } from 'vitest'
import {
  checkEntryName,
  fileNameWithTypeExtension,
  uniqueNewEntryName,
  validateEntryName,
} from './entry-names.ts'
import {
  codeLanguageForFile,
  displayNameWithoutExtension,
  fileOpenTarget,
  previewKindForFile,
} from './file-types.ts'

describe('names of files and folders', () => {
  it.each([
    [' a b ', 'a b'],
    ['.', 'invalid'],
    ['..', 'invalid'],
    ['a/b', 'invalid'],
    ['a\\b', 'invalid'],
    ['a\0', 'invalid'],
    [' ', 'invalid'],
    ['/'.repeat(256), 'too long'],
    ['é'.repeat(128), 'too long'],
  ])('%j', (name, result) => {
    const check = () => validateEntryName(name)
    if (result === 'invalid' || result === 'too long')
      expect(check).toThrow(`File or folder name is ${result}.`)
    else expect(check()).toBe(result)
  })

  it.each([
    ['document', 'Report.document', 'Report.md'],
    ['document', 'Report.MD', 'Report.MD'],
    ['canvas', 'Report', 'Report.canvas'],
  ] as const)('a %s named %s is stored as %s', (type, name, stored) => {
    expect(fileNameWithTypeExtension(type, name)).toBe(stored)
  })

  it('counts the extension towards the limit', () => {
    expect(() => fileNameWithTypeExtension('canvas', 'x'.repeat(255))).toThrow('too long')
  })

  const check = (value: string, currentName?: string) =>
    checkEntryName({ currentName, siblingNames: ['CAFE\u0301', 'b'], targetDirectoryPath: '/p', value })
  it('clash with siblings whatever their case and accents are written like', () => {
    expect(check('Caf\u00e9')).toMatchObject({ kind: 'conflict', conflict: { existingName: 'CAFE\u0301' } })
    expect(check('B', 'b').kind).toBe('available')
    expect(check('b ', 'b').kind).toBe('unchanged')
    expect(check('')).toEqual({ kind: 'invalid', message: 'File or folder name is invalid.' })
  })

  it('start with the first free default', () => {
    const siblings = ['New Folder', 'new folder (2)', 'New Note.md'].map(name => ({ name }))
    expect(uniqueNewEntryName(siblings, 'directory')).toBe('New Folder (3)')
    expect(uniqueNewEntryName(siblings, 'file', 'document')).toBe('New Note (2)')
  })
})

it.each([
  ['report.DOCX', 'office'],
  ['clip.OGG', 'video'],
  ['song.oga', 'audio'],
  ['a.vue', 'code'],
  ['data.csv', 'unknown'],
  ['report.doc', 'unknown'],
  ['Makefile', 'unknown'],
])('%s previews as %s', (name, kind) => {
  expect(previewKindForFile(name)).toBe(kind)
  expect(fileOpenTarget({ fileName: name, kind: 'file' }) === null).toBe(kind === 'unknown')
})

it('opens files of its own types as Tasks of that type', () => {
  expect(fileOpenTarget({ fileName: 'a.md', kind: 'file' })).toEqual({ kind: 'native', fileType: 'document' })
  expect(fileOpenTarget({ fileName: 'a.md', fileType: 'table', kind: 'file' })).toMatchObject({
    fileType: 'table',
  })
  expect(fileOpenTarget({ fileName: 'a.md', kind: 'directory' })).toBeNull()
  expect(codeLanguageForFile('/x.y/a.vue')).toBe('html')
  expect([displayNameWithoutExtension('plan.MD'), displayNameWithoutExtension('plan.txt')]).toEqual([
    'plan',
    'plan.txt',
  ])
})
