import { chmod, mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { describe, expect, test } from 'vitest'
import { testFolder } from '../testing/test-folder.ts'
import {
  attachmentFileName,
  checkWorkspace,
  RUN_ATTACHMENT_MESSAGES,
  resolveAttachments,
} from './run-preparation.ts'

const folder = testFolder()

describe('a run', () => {
  test('works in the open workspace only', async () => {
    const open = path.join(folder(), 'open')
    await mkdir(open)
    await symlink(open, path.join(folder(), 'link'))
    const services = { currentWorkspacePath: async () => open }
    const changed = 'The workspace has changed. Reopen it before starting an Agent run.'
    const unavailable = 'The selected workspace is unavailable. Reopen it before starting an Agent run.'
    expect(await checkWorkspace(' ', services)).toBeUndefined()
    expect(await checkWorkspace(path.join(folder(), 'link'), services)).toBe(open)
    await expect(checkWorkspace(folder(), services)).rejects.toThrow(changed)
    await expect(checkWorkspace(path.join(folder(), 'gone'), services)).rejects.toThrow(changed)
    await expect(checkWorkspace(open, { currentWorkspacePath: async () => undefined })).rejects.toThrow(
      changed,
    )
    await rm(open, { recursive: true })
    await expect(checkWorkspace(open, services)).rejects.toThrow(unavailable)
  })

  test('gets copies of attached files under their names, and no file from outside', async () => {
    const workspace = path.join(folder(), 'project')
    await mkdir(workspace)
    const stored = path.join(folder(), 'object')
    await writeFile(stored, 'content')
    await chmod(stored, 0o400)
    await writeFile(path.join(workspace, 'a.png'), '')
    await symlink(stored, path.join(workspace, 'leads-out.png'))
    const services = {
      resolveAsset: async () => ({ filePath: stored, mediaType: 'image/png' }),
      scratchDirectory: () => path.join(folder(), 'scratch'),
    }
    const resolve = (request: Parameters<typeof resolveAttachments>[0]) =>
      resolveAttachments(request, workspace, services, RUN_ATTACHMENT_MESSAGES)
    const assetRef = `sha256-${'a'.repeat(64)}`
    const file = { assetRef, fileName: '../Q1: plan.csv', mediaType: 'text/csv' }

    for (const _ of ['first', 'again']) {
      const { resolvedFileAttachments = [] } = await resolve({ fileAttachmentRefs: [file] })
      const [copy] = resolvedFileAttachments
      expect(path.basename(copy!.filePath)).toBe('..-Q1- plan.csv')
      await writeFile(copy!.filePath, 'changed by the agent')
      expect(await readFile(stored, 'utf8')).toBe('content')
    }
    const images = await resolve({
      imagePaths: [path.join(workspace, 'a.png')],
      imageAssetRefs: [assetRef, assetRef],
    })
    expect(images.imagePaths?.map(image => path.basename(image))).toEqual(['a.png', 'attachment.png'])
    const named = await resolve({
      attachmentNames: { [assetRef]: 'Photo 1.jpg' },
      imageAssetRefs: [assetRef],
    })
    expect(named.imagePaths?.map(image => path.basename(image))).toEqual(['Photo 1.jpg.png'])
    expect(await resolve({ pdfPaths: [] })).toEqual({})
    await expect(resolve({ imagePaths: [stored] })).rejects.toThrow('not available in this workspace')
    await expect(resolve({ imagePaths: [path.join(workspace, 'leads-out.png')] })).rejects.toThrow(
      'not available',
    )
    await expect(
      resolve({
        pdfPaths: Array(9)
          .fill(0)
          .map((_, index) => `${index}`),
      }),
    ).rejects.toThrow()
  })

  test.each([
    ['..', 'attachment'],
    ['a/b\\c.txt', 'a-b-c.txt'],
    ['.env', '.env'],
    [`${'é'.repeat(200)}.pdf`, `${'é'.repeat(118)}.pdf`],
  ])('names the copy of %s %s', (name, expected) => {
    expect(attachmentFileName(name)).toBe(expected)
  })
})
