/*
 * Pins down how files reach an agent: how many and how large they may be, which agent refuses
 * which types, and how a message's files become the refs of a run. The stored parts built below
 * are shared by the tests, and messages come from createUserMessage, so the checks read files out
 * of real message parts. The kind shown for a file is checked at the end.
 */
import { expect, test } from 'vitest'
import { MAX_ASSET_BYTES } from '../../../shared/workspace-record.ts'
import { attachmentKind } from './attachment-kind.ts'
import {
  acceptFiles,
  addCanvasImageAttachments,
  attachmentCheckError,
  attachmentOnlyPrompt,
  conversationAttachmentError,
  runAttachmentRefs,
} from './attachments.ts'
import { storedFilePart } from './message-files.ts'
import { createUserMessage } from './new-messages.ts'

/**
 * The asset ref defaults to the file name; passing another one makes two names for the same stored
 * asset.
 */
const file = (fileName: string, mediaType: string, assetRef = fileName) =>
  storedFilePart({ assetRef, fileName, mediaType })
const picture = file('a.png', 'image/png')
const pdf = file('b.pdf', 'application/pdf')
const text = file('c.txt', 'text/plain')

const small = { size: 1 }
const large = { size: MAX_ASSET_BYTES + 1 }

// Size is judged before number. In the last row the large file goes first, nine small ones remain
// and eight of them fit, so both problems are told. A file of exactly MAX_ASSET_BYTES still
// passes.
test.each([
  ['eight', Array(8).fill(small), 0, 8, undefined],
  ['a ninth', [small], 8, 0, 'You can attach up to 8 files.'],
  ['a large one', [{ size: MAX_ASSET_BYTES }, large], 0, 1, 'Attachments must be 150 MiB or smaller.'],
  [
    'too many, one of them large',
    [large, ...Array(9).fill(small)],
    0,
    8,
    'Attachments must be 150 MiB or smaller, and you can attach up to 8 files.',
  ],
])('of %s, what fits is taken and the rest told', (_name, chosen, attached, taken, problem) => {
  const accepted = acceptFiles(chosen, attached)
  expect([accepted.files.length, accepted.problem]).toEqual([taken, problem])
})

test('each agent is handed only what it can read', () => {
  const claude = 'Claude Agent can use PNG'
  expect(attachmentCheckError('claude-code', [picture, pdf], 'task')).toBeUndefined()
  // Media types are compared exactly, so an SVG is refused although it is an image, and one
  // refused file is enough to refuse the whole set.
  const drawing = file('d.svg', 'image/svg+xml')
  expect(attachmentCheckError('claude-code', [picture, drawing], 'task')).toContain(claude)
  expect(attachmentCheckError('codex', [text], 'task')).toBeUndefined()
  // The refusal is the same in all three places; only the advice to the user differs.
  expect(attachmentCheckError('pi', [picture], 'task')).toContain('Remove attachments or start a new')
  expect(attachmentCheckError('pi', [picture], 'beside')).toContain('currently accepts text')
  expect(attachmentCheckError('pi', [picture], 'turn')).toContain('Remove the attachments')
  const messages = [createUserMessage({ files: [text], text: 'Read' }, [])]
  expect(conversationAttachmentError('claude-code', messages, 'task')).toContain(claude)
  expect(conversationAttachmentError('codex', messages, 'task')).toBeUndefined()
})

test('selected canvas pictures count as attachments, once each', () => {
  const image = { assetRef: 'canvas', fileName: 'shape.png', mediaType: 'image/png' }
  const item = { id: 's', image, kind: 'canvas' as const, label: 'Shape', text: '' }
  // Only added pictures are compared, so the eight equal ones stay. Both items share the asset ref
  // `canvas`, which makes 8 + 1 = 9.
  const files = addCanvasImageAttachments(Array(8).fill(picture), [item, { ...item, id: 't' }])
  expect(files).toHaveLength(9)
  // With nothing to add, the same array comes back, not a copy.
  expect(addCanvasImageAttachments(files, [item])).toBe(files)
  expect(attachmentCheckError('codex', files, 'beside')).toContain('Choose at most 8 attachments')
})

test('a run names the files of its message, each once', () => {
  // The same asset under a second name: its ref is listed once, and the later name wins in
  // attachmentNames.
  const again = file('copy.png', 'image/png', picture.assetRef)
  const files = [text, picture, pdf, again, text]
  expect(runAttachmentRefs(createUserMessage({ files, text: '' }, []))).toEqual({
    attachmentNames: { 'a.png': 'copy.png', 'b.pdf': 'b.pdf' },
    fileAttachmentRefs: [{ assetRef: 'c.txt', fileName: 'c.txt', mediaType: 'text/plain' }],
    imageAssetRefs: ['a.png'],
    pdfAssetRefs: ['b.pdf'],
  })
})

// A single PDF decides the wording, whatever else is attached; "image" needs all files to be
// images.
test.each([
  [[picture], 'Analyze the attached image.'],
  [[picture, text], 'Analyze the attached file.'],
  [[text, pdf], 'Analyze the attached PDF.'],
  [[], ''],
])('files without words are a request: %#', (files, prompt) => {
  expect(attachmentOnlyPrompt('', files)).toBe(prompt)
})

// The media type goes before the extension, which decides only when the type is empty, as for
// `notes.ogg`.
test.each([
  ['notes.ogg', 'video/ogg', 'video'],
  ['notes.ogg', '', 'audio'],
  ['Plan.MD', 'text/markdown', 'text'],
  ['data', 'application/octet-stream', 'file'],
])('%s of type "%s" shows as %s', (name, mediaType, kind) => {
  expect(attachmentKind(name, mediaType)).toBe(kind)
})
