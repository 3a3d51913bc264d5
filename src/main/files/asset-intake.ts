/*
 * Takes an asset as Base64, as a data URL, from a path or from an open file, settles its media
 * type and saves it in a project. Each source is brought down to the same few things: its first
 * bytes, its size, its limit and a function that saves it. storeChecked then runs one order of
 * steps for all of them: size, type, project, save, descriptor. Text sources are decoded in
 * memory, while files are streamed, so that a large one need not fit there.
 */
import { type FileHandle, open } from 'node:fs/promises'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { fileExtension } from '../../shared/file-types.ts'
import { MAX_ASSET_BYTES, type SessionAsset } from '../../shared/workspace-record.ts'
import { entryFailure } from '../base/entry-failure.ts'
import {
  assetKindOf,
  extensionOf,
  isSameMedia,
  mediaTypeAs,
  mediaTypeForExtension,
  normaliseMediaType,
  SIGNATURE_LENGTH,
  sniffMediaType,
} from '../base/media-types.ts'
import { UserError } from '../base/user-error.ts'
import { COPY_CHUNK } from '../project/asset-objects.ts'
import type { SavedAsset, StoredAsset } from '../project/asset-store.ts'
import { projectStore } from '../project/project-store.ts'

/**
 * 2 GiB, or 2147483648 bytes. It is checked against the size of the file first, and handed to the
 * store for the stream as well, since a file may grow in between.
 */
const MAX_ASSET_FILE_BYTES = 2 * 1024 * 1024 * 1024

export interface IncomingAsset {
  source:
    | { type: 'base64'; data: string }
    | { type: 'data-url'; url: string }
    | { type: 'file'; path: string }
    /** A file that was opened when the user chose it. It is closed in every case. */
    | { type: 'renderer-file'; file: FileHandle }
  target: { projectId: string } | { workspacePath: string }
  fileName?: string
  /** The declared type; content of another type is refused. */
  mediaType?: string
  /** What the system calls the file, from its name. It only counts where the content says nothing. */
  guessedType?: string
  expectedKind?: SessionAsset['kind']
  /** Refuses content whose first bytes belong to no known format. */
  requireKnownSignature?: boolean
}

/**
 * `created` is false when the project had the same content already.
 */
export interface IncomingAssetResult {
  created: boolean
  descriptor: SessionAsset
  storedAsset: StoredAsset
}

/** Checks what the user dropped or an agent made, and stores it in the project. */
export async function storeIncomingAsset(asset: IncomingAsset): Promise<IncomingAssetResult> {
  const { source } = asset
  if (source.type === 'base64' || source.type === 'data-url') {
    const { data, mediaType } =
      source.type === 'base64' ? { ...source, mediaType: undefined } : parseDataUrl(source.url)
    const content = Buffer.from(data, 'base64')
    // A type that the caller declares goes before the one in the data URL. Either of them counts
    // as declared, and so must agree with the content.
    return storeChecked({ ...asset, mediaType: asset.mediaType ?? mediaType }, content, {
      limit: MAX_ASSET_BYTES,
      save: (projectId, mimeType) => projectStore().saveAssetWithMetadata(projectId, { content, mimeType }),
      size: content.byteLength,
    })
  }
  // From here on the handle belongs to this function, whoever opened it.
  const file = source.type === 'file' ? await open(source.path) : source.file
  try {
    const start = Buffer.alloc(SIGNATURE_LENGTH)
    // Reads from position 0 by number, which leaves the handle's own position alone. A file
    // shorter than the signature fills just part of the buffer, and the rest is cut off so that
    // its zeros are not taken for content.
    const { bytesRead } = await file.read(start, 0, start.length, 0)
    // The `await` matters: without it, `finally` would close the file while the save still reads
    // from it.
    return await storeChecked(asset, start.subarray(0, bytesRead), {
      limit: MAX_ASSET_FILE_BYTES,
      // The stream starts at 0 again, because the bytes read above are part of the asset. It must
      // not close the handle, which `finally` does.
      save: (projectId, mimeType) =>
        projectStore().saveAssetFile(projectId, {
          maxBytes: MAX_ASSET_FILE_BYTES,
          mimeType,
          stream: file.createReadStream({ autoClose: false, highWaterMark: COPY_CHUNK, start: 0 }),
        }),
      size: (await file.stat()).size,
    })
  } finally {
    await file.close()
  }
}

async function storeChecked(
  asset: IncomingAsset,
  start: Uint8Array,
  content: {
    limit: number
    size: number
    save: (projectId: string, mimeType: string) => Promise<SavedAsset>
  },
): Promise<IncomingAssetResult> {
  // Both checks on the size come before the save, so nothing is written for content that fails
  // them. A size equal to the limit passes.
  if (content.size === 0) throw new UserError('Asset content is empty.')
  if (content.size > content.limit)
    throw new UserError(`Assets cannot be larger than ${content.limit} bytes.`)
  const mediaType = checkedMediaType(asset, start)
  const kind = assetKindOf(mediaType)

  let saved: SavedAsset
  try {
    // Looking up the project is inside the `try` too, so a missing project is reported in the same
    // way as a failed save.
    saved = await content.save(await targetProject(asset.target), mediaType)
  } catch (error) {
    console.warn('[corvana] An asset could not be stored:', error)
    // The reason is shown to the user when entryFailure has put the error into words of its own.
    // Otherwise the general message stands alone, and the details stay in the log and in `cause`.
    const reason = entryFailure(error)
    const message = 'Asset could not be stored in the active project.'
    throw new UserError(
      reason !== error && reason instanceof UserError ? `${message}\n${reason.message}` : message,
      {
        cause: error,
      },
    )
  }
  const storedType = saved.asset.mimeType ?? mediaType
  // The same text may have been stored under another name, which told another type.
  if (asset.mediaType && storedType !== mediaType)
    throw new UserError(`Stored asset content is ${storedType}, not ${mediaType}.`)
  return {
    created: saved.created,
    descriptor: {
      assetRef: saved.asset.sha256,
      fileName: assetFileName(asset.fileName, kind, mediaType),
      kind,
      mediaType,
      size: content.size,
    },
    storedAsset: saved.asset,
  }
}

/** The content's own signature decides; the declared type and the name only speak where it is silent. */
function checkedMediaType(asset: IncomingAsset, start: Uint8Array): string {
  const sniffed = sniffMediaType(start)
  const declared = asset.mediaType && normaliseMediaType(asset.mediaType)
  if (!sniffed && asset.requireKnownSignature)
    throw new UserError(`Asset content is not a supported ${asset.expectedKind ?? 'file'} format.`)
  if (sniffed && declared && !isSameMedia(sniffed, declared))
    throw new UserError(`Asset content is ${sniffed}, not ${declared}.`)
  const named = mediaTypeForExtension(fileExtension(asset.fileName ?? ''))
  const guessed = normaliseMediaType(asset.guessedType ?? '')
  // The first that applies wins. Content with an MP4 signature named 'a.m4a' becomes audio/mp4,
  // since the name may refine a signature of the same media. The text 'raw' with the guess
  // image/x-raw becomes application/octet-stream, since a guess counts for kind 'file' alone.
  const mediaType = mediaTypeAs(
    declared ||
      (named && (!sniffed || isSameMedia(sniffed, named)) && named) ||
      sniffed ||
      // Nobody has seen a picture in it: it is kept as a file.
      (guessed && assetKindOf(guessed) === 'file' && guessed) ||
      'application/octet-stream',
    asset.expectedKind,
  )
  if (asset.expectedKind && asset.expectedKind !== assetKindOf(mediaType))
    throw new UserError(`Asset kind ${asset.expectedKind} does not match ${mediaType}.`)
  return mediaType
}

function assetFileName(name: string | undefined, kind: SessionAsset['kind'], mediaType: string): string {
  // '/a/My photo (1).png' becomes 'My-photo-1-.png': a run of other characters, such as the space
  // and the bracket, turns into one hyphen.
  const safe = lastPathSegment(name ?? '').replace(/[^\p{L}\p{M}\p{N}._-]+/gu, '-')
  // A name without any letter or digit, such as '..' or '-', is replaced by one like
  // 'asset-image.png'.
  return /[\p{L}\p{N}]/u.test(safe) ? safe.slice(0, 255) : `asset-${kind}.${extensionOf(mediaType)}`
}

async function targetProject(target: IncomingAsset['target']): Promise<string> {
  if ('projectId' in target) return target.projectId
  const project = await projectStore().findProjectByWorkspacePath(target.workspacePath)
  if (!project) throw new Error(`Project at ${target.workspacePath} is not registered.`)
  return project.projectId
}

function parseDataUrl(url: string): { data: string; mediaType?: string } {
  // The type may carry parameters: 'data:text/plain;charset=utf-8;base64,' yields
  // 'text/plain;charset=utf-8'. An empty type counts as none declared.
  const match = /^data:([^,]*?);base64,/i.exec(url)
  if (!match) throw new UserError('Asset content is not a Base64 data URL.')
  return { data: url.slice(match[0].length), mediaType: match[1] || undefined }
}
