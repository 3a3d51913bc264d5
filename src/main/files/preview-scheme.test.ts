/*
 * Asks the handlers of the preview and asset schemes directly with Request objects, against real
 * files in a temporary workspace. Most tests register or open something, ask for the address they
 * get back, and then try variations of it or change the workspace to see the address end. The
 * fixture and its files are shared by all tests, so what one writes is there for the next; only
 * the current workspace is set anew before each.
 */
import { link, mkdir, readdir, readlink, rm, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { writeCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectStore } from '../project/project-store.ts'
import { runScratchDirectory } from '../project/scratch-directory.ts'
import { StoreFixture } from '../testing/store-fixture.ts'
import { closeDesignedPage, openDesignedPage } from './designed-pages.ts'
import {
  registerDocumentMediaPreview,
  registerFilePreview,
  resolvePreviewDownloadSource,
} from './file-previews.ts'
import { serveAsset, servePreview } from './preview-scheme.ts'
import { openVisualization } from './visualizations.ts'

/**
 * Filled once before the first test. A second project called other is opened as well, for the
 * tests that switch away.
 */
let fixture: StoreFixture
let projectId: string
let root: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  ;({ projectId, root } = await fixture.open())
  await fixture.open('other')
  // Three levels of reach: beside the report, in the workspace but above the report's folder, and
  // outside the workspace.
  for (const [name, content] of [
    ['work/site/report.html', '<img src="img/chart.png">'],
    ['work/site/img/chart.png', '0123456789'],
    ['work/site/empty.txt', ''],
    ['work/secret.txt', 'secret'],
    ['outside.html', '<p>'],
  ] as const) {
    await mkdir(path.dirname(fixture.path(name)), { recursive: true })
    await writeFile(fixture.path(name), content)
  }
  // The link lies beside the report, but its target is above that folder. Following it would hand
  // out the secret.
  await symlink(path.join(root, 'secret.txt'), path.join(root, 'site', 'link.txt'))
})
// Several tests switch or close the workspace, which would make the following ones fail.
beforeEach(() => writeCurrentWorkspaceRoot(root))
afterAll(() => fixture.remove())

/**
 * Reads the body to its end, which also lets the served file be closed. The content range is taken
 * out of the headers so that toMatchObject can compare it, null included.
 */
async function ask(serve: typeof servePreview, address: string, range?: string) {
  const response = await serve(new Request(address, { headers: range ? { range } : {} }))
  const { headers, status } = response
  return { body: await response.text(), contentRange: headers.get('content-range'), headers, status }
}
const notFound = { body: 'Not found', status: 404 }

describe('ranges', () => {
  // The file has ten bytes, 0 to 9. A suffix of 3 means bytes 7 to 9, and an end of 99 is cut to
  // 9. A start at 10, a reversed range and a suffix of nothing can't be met and get 416 with the
  // full size. Several ranges at once are answered with the whole file.
  it.each([
    ['bytes=0-0', 206, '0', 'bytes 0-0/10'],
    ['bytes=-3', 206, '789', 'bytes 7-9/10'],
    ['bytes=8-', 206, '89', 'bytes 8-9/10'],
    ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
    ['bytes=10-', 416, '', 'bytes */10'],
    ['bytes=5-2', 416, '', 'bytes */10'],
    ['bytes=-0', 416, '', 'bytes */10'],
    ['bytes=0-1,3-4', 200, '0123456789', null],
    [undefined, 200, '0123456789', null],
  ])('%s', async (range, status, body, contentRange) => {
    const address = await registerFilePreview(path.join(root, 'site', 'img', 'chart.png'), 'user-file')
    expect(await ask(servePreview, address, range)).toMatchObject({ body, contentRange, status })
  })

  // Only Linux has /proc/self/fd, where each open file of the process appears as a link to its
  // path.
  it.runIf(process.platform === 'linux')('leave no file open when the player goes away', async () => {
    const film = path.join(root, 'site', 'film.mp4')
    // Large enough that the first read doesn't reach the end, where the file would be closed
    // anyway.
    await writeFile(film, Buffer.alloc(2 ** 20))
    const { body } = await servePreview(new Request(await registerFilePreview(film, 'user-file')))
    const reader = body!.getReader()
    const isOpen = async () => {
      const links = (await readdir('/proc/self/fd')).map(name => readlink(`/proc/self/fd/${name}`))
      // The descriptor that listed the folder may be gone by the time its link is read, so a
      // failure counts as no match.
      return (await Promise.all(links.map(link => link.catch(() => '')))).includes(film)
    }
    await reader.read()
    expect(await isOpen()).toBe(true)
    await reader.cancel()
    expect(await isOpen()).toBe(false)
  })

  it('of an empty file', async () => {
    const address = await registerFilePreview(path.join(root, 'site', 'empty.txt'), 'user-file')
    expect(await ask(servePreview, address)).toMatchObject({ body: '', status: 200 })
    // Even the last byte doesn't exist here, so a range fails where the plain request succeeds.
    expect(await ask(servePreview, address, 'bytes=-1')).toMatchObject({ status: 416 })
  })
})

it('serves assets of the open project alone', async () => {
  const asset = await projectStore().saveAsset(projectId, {
    content: Buffer.from('picture'),
    mimeType: 'image/png',
  })
  const address = `corvana-asset://preview/${asset.sha256}`
  // What follows the asset's id is a mere file name and has no part in finding it.
  const served = await ask(serveAsset, `${address}/a%20b.png`, 'bytes=0-0')
  expect(served).toMatchObject({ body: 'p', status: 206 })
  expect(served.headers.get('content-type')).toBe('image/png')
  expect(await ask(serveAsset, address)).toMatchObject({ body: 'picture', status: 200 })
  // Another host, a well-formed id that isn't stored, and no id at all.
  for (const other of [
    address.replace('preview', 'elsewhere'),
    `corvana-asset://preview/sha256-${'0'.repeat(64)}`,
    'corvana-asset://preview/',
  ])
    expect(await ask(serveAsset, other)).toMatchObject(notFound)

  const preview = await registerFilePreview(asset.filePath, 'project-asset', 'image/png')
  expect(await ask(servePreview, preview)).toMatchObject({ body: 'picture', status: 200 })
  // Both addresses worked a moment ago. Switching the project must end the one that names the
  // asset and the one that was registered for its file.
  await writeCurrentWorkspaceRoot(fixture.path('other'))
  expect(await ask(serveAsset, address)).toMatchObject(notFound)
  expect(await ask(servePreview, preview)).toMatchObject(notFound)
})

describe('an HTML file', () => {
  it('loads what lies beside it, in a sandbox, and nothing else', async () => {
    const address = await registerFilePreview(path.join(root, 'site', 'report.html'), 'user-file')
    const page = await ask(servePreview, address)
    expect(page.headers.get('content-type')).toBe('text/html; charset=utf-8')
    expect(page.headers.get('content-security-policy')).toMatch(/^sandbox allow-scripts; connect-src https: /)
    // Swaps the last part of the address and keeps the rest, just as a relative link in the page
    // would be resolved.
    const beside = (target: string) => ask(servePreview, address.replace('report.html', target))
    expect(await beside('img/chart.png')).toMatchObject({ body: '0123456789', status: 200 })
    // The URL parser takes %2e%2e for a step up and resolves it before the handler is asked,
    // whereas %2f and %5c reach the handler still encoded. The others are a link that leads out, a
    // folder, a missing file and the bare folder address.
    for (const target of [
      '..%2fsecret.txt',
      'img%2f..%2f..%2fsecret.txt',
      '%2e%2e/secret.txt',
      '..%5csecret.txt',
      'link.txt',
      'img',
      'missing.png',
      '',
    ])
      expect(await beside(target), target).toMatchObject(notFound)
  })

  it('is previewed only while its workspace is open', async () => {
    const address = await registerFilePreview(path.join(root, 'site', 'report.html'), 'user-file')
    // With no workspace open, an address given out earlier ends.
    await writeCurrentWorkspaceRoot(undefined)
    expect(await ask(servePreview, address)).toMatchObject(notFound)
    await expect(registerFilePreview(fixture.path('outside.html'), 'user-file')).rejects.toThrow(
      'The file is outside the current workspace.',
    )
  })
})

it('finds the media of a document by relative paths alone', async () => {
  const document = path.join(root, 'secret.txt')
  // The path is resolved from the document's folder, here the root. The encoded dot is decoded and
  // the query dropped, so the file found is chart.png.
  const address = await registerDocumentMediaPreview(document, 'site/img/chart%2Epng?v=2')
  expect(await resolvePreviewDownloadSource(address)).toBe(path.join(root, 'site', 'img', 'chart.png'))
  // A scheme, a host in either slash style, an absolute path and a mere fragment: none of them is
  // a path relative to the document.
  for (const url of ['file:///x', '//host/x', '\\\\host\\x', '/etc/passwd', '#top'])
    await expect(registerDocumentMediaPreview(document, url)).rejects.toThrow(
      'The document media path must be relative.',
    )
  await expect(registerDocumentMediaPreview(document, '%')).rejects.toThrow('invalid URL encoding')
  // Relative in form, yet it climbs out of the workspace, so it needs a check after resolving.
  await expect(registerDocumentMediaPreview(document, '../outside.html')).rejects.toThrow('outside')
})

describe('a visualisation', () => {
  const write = async (name: string, content: string) => {
    const filePath = path.join(root, name)
    await writeFile(filePath, content)
    return filePath
  }
  // Visualisations have a refusal text of their own, unlike the other previews.
  const unavailable = { body: 'Preview unavailable', status: 404 }

  it('is served with default styles and without any way out', async () => {
    // The leading blank and the doubled one test how the doctype is found. The styles have to come
    // after it, because a browser that meets anything but blanks or comments first falls into
    // quirks mode.
    const file = await write('viz.html', ' <!DOCTYPE  html><html><p>')
    const address = await openVisualization(file, root)
    const { body, headers } = await ask(servePreview, address)
    expect(body).toMatch(/^ <!DOCTYPE {2}html><style data-corvana-visualization-defaults>/)
    expect(body).toMatch(/<\/style><html><p><script>.*<\/script>$/s)
    const policy = headers.get('content-security-policy')
    expect(policy).toContain("sandbox allow-scripts; default-src 'none'")
    // No web address, wildcard or own origin may appear as a source, or the page's scripts could
    // send out what they read.
    expect(policy).not.toMatch(/https?:|\*|'self'/)

    // Only the exact address counts: a query, a further path or a port makes it unknown.
    for (const other of [`${address}?a`, `${address}/b`, address.replace('visualization', 'visualization:1')])
      expect(await ask(servePreview, other)).toMatchObject(unavailable)
    await writeCurrentWorkspaceRoot(fixture.path('other'))
    expect(await ask(servePreview, address)).toMatchObject(unavailable)
    await expect(openVisualization(file, root)).rejects.toThrow('The workspace has changed.')
  })

  it('may be 1 MiB large, and must be a file of its own', async () => {
    const file = await write('large.html', 'x'.repeat(1024 * 1024))
    await openVisualization(file, root)
    // One byte more than the limit, after exactly 1 MiB has been accepted.
    await writeFile(file, 'x', { flag: 'a' })
    await expect(openVisualization(file, root)).rejects.toThrow('a regular HTML file of at most 1 MiB')
    // A hard link gives the report a second name. No path check could tell where else such a file
    // lies, so it is refused although both names are in the workspace.
    await link(path.join(root, 'site', 'report.html'), path.join(root, 'second.html'))
    await expect(openVisualization(path.join(root, 'second.html'), root)).rejects.toThrow('regular HTML file')
    // Leaves the report with a single name again for the tests that follow.
    await rm(path.join(root, 'second.html'))
  })

  it("may lie in the workspace's scratch directory, and nowhere else outside", async () => {
    const scratch = runScratchDirectory(root)
    await mkdir(scratch, { recursive: true })
    await writeFile(path.join(scratch, 'viz.htm'), '<p>')
    await openVisualization(path.join(scratch, 'viz.htm'), root)
    // The link itself lies in the scratch directory, but its target decides.
    await symlink(fixture.path('outside.html'), path.join(scratch, 'link.html'))
    for (const file of [path.join(scratch, 'link.html'), fixture.path('outside.html')])
      await expect(openVisualization(file, root)).rejects.toThrow(
        'The visualization is outside this workspace and its scratch directory.',
      )
  })

  it('makes room for the 33rd', async () => {
    const file = await write('viz.html', '<p>')
    const addresses = []
    // The same file gets a new address each time. With 32 kept, the 33rd pushes out the first and
    // the second still answers.
    for (let count = 0; count < 33; count++) addresses.push(await openVisualization(file, root))
    expect(await ask(servePreview, addresses[0]!)).toMatchObject(unavailable)
    expect(await ask(servePreview, addresses[1]!)).toMatchObject({ status: 200 })
  })
})

it('serves designed pages, however many, with the pictures of their project', async () => {
  const picture = `sha256-${'a'.repeat(64)}`
  const page = `<html><head></head><img src="asset:${picture}">`
  const addresses = []
  // More than the 32 that visualisations are limited to, and the first must still be there.
  for (let count = 0; count < 40; count++) addresses.push(await openDesignedPage(page))
  const [first, second] = addresses as [string, string]
  const { body, headers } = await ask(servePreview, first)
  // The page names pictures by asset id, which a browser can't load, so the served copy carries
  // addresses of the asset scheme instead.
  expect(body).toContain(`<img src="corvana-asset://preview/${picture}">`)
  const policy = headers.get('content-security-policy')
  expect(policy).toContain("sandbox allow-forms allow-scripts; default-src 'none'")
  expect(policy).not.toMatch(/https?:|\*|'self'/)
  closeDesignedPage(first)
  expect(await ask(servePreview, first)).toMatchObject(notFound)
  // The second page was never closed; the change of project alone ends it.
  await writeCurrentWorkspaceRoot(fixture.path('other'))
  expect(await ask(servePreview, second)).toMatchObject(notFound)
})
