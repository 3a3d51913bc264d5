import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { marked } from 'marked'
import { expect, test } from 'vitest'
import { splitFrontMatter } from '../../../shared/document/index.ts'
import { type BlockRecord, type InlineItem, inlineText, type TextItem } from '../blocks/block-record.ts'
import { createDocumentEditor, type DocumentEditor } from '../document-schema.ts'
import { decodeEntities, readHtmlTag } from './html-text.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'
import { WrittenText } from './written-text.ts'

/** The long ones hold the same over and over. All are read when ROUND_TRIP_DOCUMENTS asks for a long run. */
const sample = process.env.ROUND_TRIP_DOCUMENTS
  ? { everyNth: 1, maxBytes: Number.POSITIVE_INFINITY }
  : { everyNth: 10, maxBytes: 12_000 }

const packagesFolder = path.resolve('node_modules')

function readmePaths(): string[] {
  const packages = readdirSync(packagesFolder).flatMap(name =>
    name.startsWith('@')
      ? readdirSync(path.join(packagesFolder, name)).map(part => path.join(name, part))
      : [name],
  )
  return packages
    .map(name => path.join(packagesFolder, name, 'README.md'))
    .filter(readme => existsSync(readme) && statSync(readme).size <= sample.maxBytes)
    .filter((_, index) => index % sample.everyNth === 0)
}

const ATTRIBUTES = `(?:"[^"]*"|'[^']*'|[^'">])*`
const UNSEEN = /<!--[\s\S]*?-->|<(script|style|svg|title)\b[\s\S]*?<\/\1>/gi
const LINK_OR_IMAGE = new RegExp(`<a\\b(${ATTRIBUTES})>([\\s\\S]*?)</a>|<img\\b(${ATTRIBUTES})>`, 'gi')
const SEPARATING_TAG = new RegExp(`</?(?:br|li|p|t[dhr]|h[1-6]|div|pre)\\b${ATTRIBUTES}>`, 'gi')
const TAG = new RegExp(`</?[a-z]${ATTRIBUTES}>`, 'gi')

/** What a person sees of a page: its words, and where its links and pictures lead. */
function visibleParts(html: string): { words: Map<string, number>; addresses: Set<string> } {
  const seen = html.replace(UNSEEN, '')
  const addresses = new Set<string>()
  const add = (attributes: string, name: string) => {
    const address = readHtmlTag(`<a${attributes}>`)?.attribute(name)
    if (address !== undefined) addresses.add(decodeAddress(address.trim()))
  }
  for (const [, link, label = '', image] of seen.matchAll(LINK_OR_IMAGE)) {
    if (image !== undefined) add(image, 'src')
    for (const [, , , inside] of label.matchAll(LINK_OR_IMAGE)) if (inside !== undefined) add(inside, 'src')
    const isSeen = /<img\b/i.test(label) || label.replace(TAG, '').trim() !== ''
    if (link !== undefined && isSeen) add(link, 'href')
  }
  const text = decodeEntities(seen.replace(SEPARATING_TAG, '\n').replace(TAG, ''))
  // The kind of an alert shows as the callout's emoji.
  const words = countWords(text.replace(/^\s*\[!(?:NOTE|TIP|IMPORTANT|WARNING|CAUTION)\]/gm, ''))
  return { words, addresses }
}

/** The parser behind the page encodes addresses that were written plainly. */
function decodeAddress(address: string): string {
  try {
    return decodeURI(address)
  } catch {
    return address
  }
}

function countWords(text: string): Map<string, number> {
  const words = new Map<string, number>()
  for (const [word] of text.matchAll(/[\p{L}\p{N}]+/gu)) words.set(word, (words.get(word) ?? 0) + 1)
  return words
}

/** All that the blocks hold, with nothing between the pieces of one text. */
function contentOf(blocks: readonly BlockRecord[]): string {
  return blocks
    .map(({ children, content, props }) => {
      const texts = Array.isArray(content)
        ? [content]
        : (content?.rows.flatMap(row => row.cells.map(cell => cell.content)) ?? [])
      const addresses = texts.flat().flatMap(item => {
        if (item.type === 'inlineImage') return [item.props.href, item.props.url]
        return item.type === 'link' ? [item.href] : []
      })
      return [
        ...texts.map(inlineText),
        ...addresses.map(decodeAddress),
        ...Object.values(props).map(String).map(decodeAddress),
        contentOf(children),
      ].join('\n')
    })
    .join('\n')
}

test.skipIf(!existsSync(packagesFolder))(
  'no word, link or picture of a README is lost',
  { timeout: 600_000 },
  () => {
    const editor = createDocumentEditor()
    const paths = readmePaths()
    const losses: string[] = []
    for (const readmePath of paths) {
      // A page breaks the line at either tag, the tests' stand-in for one only at the second.
      const readme = readFileSync(readmePath, 'utf8').replaceAll('</br>', '<br>')
      const written = blocksToStoredMarkdown({
        document: markdownToBlocks(editor, readme),
        schema: editor.schema,
      })
      const kept = contentOf(markdownToBlocks(editor, written))
      const keptWords = countWords(kept)
      const { words, addresses } = visibleParts(marked.parse(splitFrontMatter(readme).body, { async: false }))
      const lostWords = [...words]
        .filter(([word, count]) => (keptWords.get(word) ?? 0) < count)
        .map(([word]) => word)
      const lostAddresses = [...addresses].filter(address => !kept.includes(address))
      if (lostWords.length + lostAddresses.length > 0) {
        losses.push(
          `${path.relative(packagesFolder, readmePath)}: ${[...lostWords, ...lostAddresses].slice(0, 12).join(' · ')}`,
        )
      }
    }
    expect(paths.length).toBeGreaterThan(0)
    expect(losses).toEqual([])
  },
)

/** Adds a letter to a text in the middle of a document. */
function editMiddle(editor: DocumentEditor): boolean {
  const blocks = editor.document.filter(
    ({ content }) => Array.isArray(content) && content.at(-1)?.type === 'text',
  )
  const block = blocks[Math.floor(blocks.length / 2)]
  if (!block) return false
  const content = structuredClone(block.content) as InlineItem[]
  const last = content.at(-1) as TextItem
  last.text += 'x'
  editor.updateBlock(block, { content } as never)
  return true
}

test.skipIf(!existsSync(packagesFolder))(
  'an edit of a README changes a line, not the rest',
  { timeout: 600_000 },
  () => {
    const editor = createDocumentEditor()
    const rewritten: string[] = []
    for (const readmePath of readmePaths()) {
      const readme = readFileSync(readmePath, 'utf8')
      const written = new WrittenText(editor, readme)
      editor.replaceBlocks(editor.document, written.blocks as never)
      const shown = new Map(editor.document.map(block => [block.id, block]))
      written.showAs(written.blocks.map(({ id }) => shown.get(id)))
      if (!editMiddle(editor)) continue
      const edited = written.write(editor.document)
      const lines = new Set(readme.split('\n'))
      const newLines = edited.split('\n').filter(line => !lines.has(line))
      if (newLines.length > 1 || edited.split('\n').length !== readme.split('\n').length) {
        rewritten.push(`${path.relative(packagesFolder, readmePath)}: ${newLines.slice(0, 3).join(' ⏎ ')}`)
      }
    }
    expect(rewritten).toEqual([])
  },
)
