/**
 * What PDF files leave to their reader: encodings, mostly of Asian texts, the standard fonts, and decoders of rare picture
 * formats. It is part of the page's code, because a page that was opened as a file may not fetch files.
 */
const files = import.meta.glob<string>(
  [
    '../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '../../../node_modules/pdfjs-dist/wasm/{jbig2,openjpeg,qcms_bg}.wasm',
  ],
  { eager: true, import: 'default', query: '?url&inline' },
)
const byName = new Map(
  Object.entries(files).map(([path, url]) => [path.slice(path.lastIndexOf('/') + 1), url]),
)

export async function readPdfData(name: string): Promise<Uint8Array> {
  const url = byName.get(name)
  if (url === undefined) throw new Error(`There is no ${name} for PDF files.`)
  return new Uint8Array(await (await fetch(url)).arrayBuffer())
}
