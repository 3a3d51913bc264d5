import { existsSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { marked } from 'marked'
import { expect, test } from 'vitest'
import { splitFrontMatter } from '../../../shared/document/index.ts'
import { type BlockRecord, inlineText } from '../block-record.ts'
import { createDocumentEditor } from '../document-schema.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'

/** A sample, or all of them when ROUND_TRIP_DOCUMENTS asks for a long run. */
const everyNth = process.env.ROUND_TRIP_DOCUMENTS ? 1 : 12

const packagesFolder = path.resolve('node_modules')

function readmePaths(): string[] {
  const packages = readdirSync(packagesFolder).flatMap(name =>
    name.startsWith('@')
      ? readdirSync(path.join(packagesFolder, name)).map(part => path.join(name, part))
      : [name],
  )
  return packages
    .map(name => path.join(name, 'README.md'))
    .filter(name => existsSync(path.join(packagesFolder, name)))
}

/** What a person sees of a page: its words, and where its links and pictures lead. */
function visibleParts(html: string): { words: Map<string, number>; addresses: Set<string> } {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const unseen of page.querySelectorAll('script, style, svg, title')) unseen.remove()
  const addresses = new Set<string>()
  for (const element of page.querySelectorAll('a[href], img[src]')) {
    const isSeen = element.localName === 'img' || element.textContent?.trim() || element.querySelector('img')
    const address = element.getAttribute('href') ?? element.getAttribute('src')!
    if (isSeen) addresses.add(decodeAddress(address.trim()))
  }
  for (const separate of page.querySelectorAll('br, li, p, td, th, tr, h1, h2, h3, h4, h5, h6, div, pre')) {
    separate.before('\n')
    separate.after('\n')
  }
  // The kind of an alert shows as the callout's emoji.
  const text = (page.body.textContent ?? '').replace(/^\s*\[!(?:NOTE|TIP|IMPORTANT|WARNING|CAUTION)\]/gm, '')
  return { words: countWords(text), addresses }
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
      const addresses = texts.flat().map(item => (item.type === 'link' ? item.href : ''))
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
    const paths = readmePaths().filter((_, index) => index % everyNth === 0)
    const losses: string[] = []
    for (const readmePath of paths) {
      const readme = readFileSync(path.join(packagesFolder, readmePath), 'utf8')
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
        losses.push(`${readmePath}: ${[...lostWords, ...lostAddresses].slice(0, 12).join(' · ')}`)
      }
    }
    expect(paths.length).toBeGreaterThan(0)
    expect(losses).toEqual([])
  },
)
