import { constants } from 'node:fs'
import { chmod, copyFile, mkdir, realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { RUN_REQUEST_LIMITS } from '../../shared/agent-tools/agent-run.ts'
import type { FileAttachmentRef } from '../../shared/conversation.ts'
import { fileExtension } from '../../shared/file-types.ts'
import { mediaTypeForExtension } from '../base/media-types.ts'
import { UserError } from '../base/user-error.ts'
import { resolveContainedPath } from '../base/workspace-paths.ts'
import type { ResolvedAttachments, ResolvedFileAttachment } from './drivers/driver.ts'
import type { AgentServices } from './drivers/services.ts'

const WORKSPACE_CHANGED = 'The workspace has changed. Reopen it before starting an Agent run.'
const WORKSPACE_UNAVAILABLE = 'The selected workspace is unavailable. Reopen it before starting an Agent run.'

type WorkspaceServices = Pick<AgentServices, 'currentWorkspacePath'>
type AttachmentServices = Pick<AgentServices, 'resolveAsset' | 'scratchDirectory'>

/** The real path of the workspace that a page names, which must be the open one; none when it names none. */
export async function checkWorkspace(
  workspacePath: string | undefined,
  services: WorkspaceServices,
): Promise<string | undefined> {
  if (!workspacePath?.trim()) return undefined
  const folder = folderOf(workspacePath)
  const current = await services.currentWorkspacePath()
  if (!current) throw new UserError(WORKSPACE_CHANGED, { code: 'CONFLICT' })
  const isCurrent = workspacePath === current
  const [given, open] = await Promise.all([folder, isCurrent ? folder : folderOf(current)])
  if (!given || !open) {
    throw new UserError(isCurrent ? WORKSPACE_UNAVAILABLE : WORKSPACE_CHANGED, { code: 'CONFLICT' })
  }
  if (given.path !== open.path) throw new UserError(WORKSPACE_CHANGED, { code: 'CONFLICT' })
  if (!given.isDirectory) throw new UserError(WORKSPACE_UNAVAILABLE, { code: 'CONFLICT' })
  return given.path
}

/** Nothing, where there is none. */
async function folderOf(target: string): Promise<{ isDirectory: boolean; path: string } | undefined> {
  try {
    const [found, entry] = await Promise.all([realpath(target), stat(target)])
    return { isDirectory: entry.isDirectory(), path: found }
  } catch {
    return undefined
  }
}

export interface AttachmentRequest {
  imagePaths?: string[]
  pdfPaths?: string[]
  imageAssetRefs?: string[]
  pdfAssetRefs?: string[]
  fileAttachmentRefs?: FileAttachmentRef[]
  attachmentNames?: Record<string, string>
}

export interface AttachmentLimitMessages {
  images: string
  files: string
  pdfs: string
}

export const RUN_ATTACHMENT_MESSAGES: AttachmentLimitMessages = {
  images: 'An Agent run can include at most 8 image attachments.',
  files: 'An Agent run can include at most 8 file attachments.',
  pdfs: 'An Agent run can include at most 8 PDF attachments.',
}
const STEER_LIMIT = 'A steer can include at most 8 attachments of each kind.'
export const STEER_ATTACHMENT_MESSAGES: AttachmentLimitMessages = {
  images: STEER_LIMIT,
  files: STEER_LIMIT,
  pdfs: STEER_LIMIT,
}

/** The attachments as files that the agent can read. Lists that hold nothing are left out. */
export async function resolveAttachments(
  request: AttachmentRequest,
  workspacePath: string | undefined,
  services: AttachmentServices,
  messages: AttachmentLimitMessages,
): Promise<ResolvedAttachments> {
  const copyOf = async (assetRef: string, fileName?: string) => {
    const asset = await storedAsset(assetRef, workspacePath, services)
    const folder = path.join(asset.scratchDirectory, 'attachments', assetRef.slice(0, 'sha256-'.length + 16))
    const name = fileName ?? nameForType(request.attachmentNames?.[assetRef], asset.mediaType)
    return copyAttachment(asset.filePath, folder, name)
  }
  const paths = async (given: string[] = [], assetRefs: string[] = [], tooMany: string) => {
    const resolved = await Promise.all([
      ...given.map(file => workspaceFile(file, workspacePath)),
      ...[...new Set(assetRefs)].map(assetRef => copyOf(assetRef)),
    ])
    return atMost([...new Set(resolved)], tooMany)
  }
  const imagePaths = await paths(request.imagePaths, request.imageAssetRefs, messages.images)
  const files: ResolvedFileAttachment[] = await Promise.all(
    atMost(request.fileAttachmentRefs ?? [], messages.files).map(
      async ({ assetRef, fileName, mediaType }) => ({
        filePath: await copyOf(assetRef, fileName),
        fileName,
        mediaType,
      }),
    ),
  )
  const pdfPaths = await paths(request.pdfPaths, request.pdfAssetRefs, messages.pdfs)
  return {
    ...(imagePaths.length > 0 && { imagePaths }),
    ...(pdfPaths.length > 0 && { pdfPaths }),
    ...(files.length > 0 && { resolvedFileAttachments: files }),
  }
}

function atMost<T>(items: T[], tooMany: string): T[] {
  if (items.length > RUN_REQUEST_LIMITS.attachments) throw new UserError(tooMany, { code: 'BAD_REQUEST' })
  return items
}

async function workspaceFile(file: string, workspacePath: string | undefined): Promise<string> {
  if (!workspacePath) throw noWorkspace()
  try {
    return (await resolveContainedPath(workspacePath, path.resolve(workspacePath, file))).canonicalPath
  } catch (error) {
    throw new UserError(`The attachment is not available in this workspace: ${path.basename(file)}`, {
      code: 'BAD_REQUEST',
      cause: error,
    })
  }
}

async function storedAsset(
  assetRef: string,
  workspacePath: string | undefined,
  services: AttachmentServices,
): Promise<{ filePath: string; mediaType?: string; scratchDirectory: string }> {
  if (!workspacePath) throw noWorkspace()
  const asset = await services.resolveAsset(workspacePath, assetRef)
  if (!asset) {
    throw new UserError('An attached file is no longer available. Remove it and attach it again.', {
      code: 'NOT_FOUND',
    })
  }
  return { ...asset, scratchDirectory: services.scratchDirectory(workspacePath) }
}

function noWorkspace(): UserError {
  return new UserError('Attachments require an active project workspace.', { code: 'BAD_REQUEST' })
}

/**
 * Copies the content under the file's own name: the store keeps files by digest, and an agent that worked on the stored
 * file itself would change it for every conversation that shows it. Each asset has a folder, so names can repeat.
 */
async function copyAttachment(source: string, folder: string, fileName: string): Promise<string> {
  const target = path.join(folder, attachmentFileName(fileName))
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await copyFile(source, target, constants.COPYFILE_FICLONE)
  await chmod(target, 0o600)
  return target
}

/** Agents tell the format of images and PDFs by the extension, which the user's own name may lack or get wrong. */
function nameForType(fileName = 'attachment', mediaType = ''): string {
  const own = fileExtension(fileName)
  const extension = /^\w+\/(?:x-)?([a-z0-9]+)/.exec(mediaType)?.[1]
  const isRight = !extension || own === extension || mediaTypeForExtension(own) === mediaType
  return isRight ? fileName : `${fileName}.${extension}`
}

/** A name that every file system takes, and that can't lead out of its folder. */
export function attachmentFileName(fileName: string): string {
  const cleaned = fileName.replace(/[\0-\x1f\x7f<>:"/\\|?*]/g, '-').replace(/[. ]+$/, '')
  const extension = path.extname(cleaned).slice(0, 32)
  let stem = cleaned.slice(0, cleaned.length - path.extname(cleaned).length)
  while (Buffer.byteLength(stem + extension) > 240) stem = stem.slice(0, -1)
  return stem + extension || 'attachment'
}
