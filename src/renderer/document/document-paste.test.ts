import { expect, onTestFinished, test } from 'vitest'
import { handleDocumentPaste } from './document-paste.ts'
import type { PartialDocumentBlock } from './document-schema.ts'
import { createLiveEditor } from './live-editor.ts'

const LINK = '<a href="https://a.b/c">Docs</a>'

test.each<[string, Record<string, string>, string, string]>([
  ['an address', { 'text/plain': 'https://a.b/c' }, '', 'linkPreview a.b'],
  ['a copied link', { 'text/html': LINK, 'text/plain': 'Docs' }, '', 'linkPreview Docs'],
  ['an address in a sentence', { 'text/plain': 'https://a.b/c' }, 'see ', 'paragraph'],
  ['the name of a file', { 'text/plain': 'notes.md' }, '', 'paragraph'],
])('pasting %s', (_, copied, before, expected) => {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const line = { type: 'paragraph', content: before } as PartialDocumentBlock
  editor.replaceBlocks(editor.document, [{ type: 'heading' }, line])
  editor.setTextCursorPosition(editor.document[1]!, 'end')
  const clipboardData = {
    files: [],
    getData: (type: string) => copied[type] ?? '',
    types: Object.keys(copied),
  }
  const event = { clipboardData } as unknown as ClipboardEvent
  handleDocumentPaste(editor, { defaultPasteHandler: () => undefined, event })
  const [, pasted, below] = editor.document
  const { title = '' } = pasted!.props as { title?: string }
  expect(`${pasted!.type} ${title}`.trim()).toBe(expected)
  if (expected.startsWith('link')) expect(editor.getTextCursorPosition().block.id).toBe(below!.id)
})
