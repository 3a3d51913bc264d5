import { copyFile, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import {
  appendTrailers,
  joinFrontMatter,
  splitDocumentHead,
  splitTrailers,
} from '../../shared/document/index.ts'
import { fileErrorCode } from '../base/file-errors.ts'
import { assetKindOf, extensionOf } from '../base/media-types.ts'
import { assetReferencesIn } from '../project/asset-references.ts'
import type { StoredAsset } from '../project/asset-store.ts'
import { projectStore } from '../project/project-store.ts'

/** The pictures and files of a note that leaves its project, which would otherwise name what only the project has. */

const MOST_FOLDERS = 1000

/**
 * Puts them into a new folder beside the note and answers the note's text with their new addresses. `takeBack` removes
 * the folder again, for a note that can't be written after all.
 */
export async function takeAssetsAlong(
  projectId: string,
  markdown: string,
  notePath: string,
): Promise<{ markdown: string; takeBack: () => Promise<void> }> {
  const found = await Promise.all(
    [...(await assetReferencesIn(markdown))].map(id => projectStore().resolveAsset(projectId, id)),
  )
  // What is lost already was not shown either.
  const assets = found.filter(asset => asset !== null)
  if (assets.length === 0) return { markdown, takeBack: async () => undefined }
  const folder = await createFolderBeside(notePath)
  const takeBack = () => rm(folder, { force: true, recursive: true })
  try {
    const names = assetNames(assets, markdown)
    for (const { filePath, sha256 } of assets) await copyFile(filePath, path.join(folder, names.get(sha256)!))
    const addresses = [...names].map(([id, name]): [string, string] => [
      id,
      [path.basename(folder), name].map(encodeAddress).join('/'),
    ])
    return { markdown: withAddresses(markdown, addresses), takeBack }
  } catch (error) {
    await takeBack()
    throw error
  }
}

/** Never one that is there: what lies in it is somebody else's. */
async function createFolderBeside(notePath: string): Promise<string> {
  const { dir, name } = path.parse(notePath)
  for (let count = 1; ; count += 1) {
    const folder = path.join(dir, `${name} files${count === 1 ? '' : ` ${count}`}`)
    try {
      await mkdir(folder)
      return folder
    } catch (error) {
      if (fileErrorCode(error) !== 'EEXIST' || count === MOST_FOLDERS) throw error
    }
  }
}

/** As the note calls them, where it does. */
function assetNames(assets: readonly StoredAsset[], markdown: string): Map<string, string> {
  const written = writtenNames(markdown)
  const taken = new Set<string>()
  return new Map(
    assets.map(({ mimeType = '', sha256 }) => {
      const plain = (written.get(sha256) ?? '').replace(/[^\p{L}\p{M}\p{N}._ -]+/gu, '-')
      const [, named = '', ending] = /^[. -]*(.*?)(?:\.((?=\d*[a-z])[a-z\d]{1,10}))?[. ]*$/i.exec(plain) ?? []
      const stem = named.slice(0, 80) || assetKindOf(mimeType)
      const extension = ending ?? extensionOf(mimeType)
      let name = `${stem}.${extension}`
      for (let count = 2; taken.has(name.toLowerCase()); count += 1) name = `${stem} ${count}.${extension}`
      taken.add(name.toLowerCase())
      return [sha256, name]
    }),
  )
}

/** The first name that the note gives each asset: in a link, or in a block that Markdown has no form for. */
function writtenNames(markdown: string): Map<string, string> {
  const names = new Map<string, string>()
  const add = (id: string, name: string) => {
    if (!names.has(id) && name.trim() !== '') names.set(id, name.slice(0, 300))
  }
  // No file has a longer name, and who reads on from each bracket of a stranger's note may need minutes.
  const links = /\[((?:\\.|[^[\]\\\n]){0,300})\]\(<?asset:(sha256-[0-9a-f]{64})/g
  for (const [, label = '', id = ''] of markdown.matchAll(links)) add(id, label.replace(/\\(.)/g, '$1'))
  for (const [, , code = ''] of markdown.matchAll(/^[ >]*(`{3,})[^`\n]*\n([\s\S]*?)\n[ >]*\1/gm))
    addStoredNames(code.replace(/^[ >]+/gm, ''), add)
  return names
}

/** Files, films, sounds and tables are stored as JSON, some of it as a text in another's. */
function addStoredNames(stored: unknown, add: (id: string, name: string) => void): void {
  if (typeof stored === 'string') {
    if (!/^\s*(?:\{|%7B)/i.test(stored) || !/asset(?::|%3A)sha256-/i.test(stored)) return
    try {
      addStoredNames(
        JSON.parse(stored.trimStart().startsWith('{') ? stored : decodeURIComponent(stored)),
        add,
      )
    } catch {
      // No block, or nested deeper than any: its files get names of their own.
    }
  } else if (typeof stored === 'object' && stored !== null) {
    const { name, url } = stored as { name?: unknown; url?: unknown }
    const id = typeof url === 'string' && /^asset:(sha256-[0-9a-f]{64})/.exec(url)?.[1]
    if (id && typeof name === 'string') add(id, name)
    for (const part of Object.values(stored)) addStoredNames(part, add)
  }
}

/** Brackets would end the address in a Markdown link. */
function encodeAddress(name: string): string {
  return encodeURIComponent(name).replace(/[()]/g, bracket => (bracket === '(' ? '%28' : '%29'))
}

/** Colours and column widths are kept below the text, and belong to it as it stands. */
function withAddresses(markdown: string, addresses: readonly [id: string, address: string][]): string {
  const { body: stored, frontmatter } = splitDocumentHead(markdown)
  const { body, colors, tableWidths } = splitTrailers(stored)
  const text = addresses.reduce(
    (written, [id, address]) =>
      written
        .replaceAll(`asset:${id}`, address)
        // Inside the encoded value of a callout or toggle.
        .replaceAll(new RegExp(`asset%3A${id}`, 'gi'), encodeURIComponent(address)),
    body,
  )
  return joinFrontMatter(frontmatter, appendTrailers(text, tableWidths ?? [], colors))
}
