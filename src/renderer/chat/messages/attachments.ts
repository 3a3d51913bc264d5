import { AGENT_DRIVERS, type AgentDriverId, type AttachmentRefusal } from '../../../shared/agent-drivers.ts'
import { type AgentStreamRequest, RUN_REQUEST_LIMITS } from '../../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { MAX_ASSET_BYTES } from '../../../shared/workspace-record.ts'
import { storedFilePart } from './message-files.ts'
import { isArtifactFilePart } from './message-parts.ts'
import type { ChatMessage, FilePart } from './types.ts'

/** The files that go along with a message: how many, how large, and which agent can read them. */

export const MAX_ATTACHMENTS = RUN_REQUEST_LIMITS.attachments
export const TOO_MANY_ATTACHMENTS = `You can attach up to ${MAX_ATTACHMENTS} files.`
const MAX_SIZE_TEXT = `${MAX_ASSET_BYTES / 1024 / 1024} MiB`

export interface ChosenFiles<Chosen> {
  files: Chosen[]
  /** For the user: why some of them were left out. */
  problem?: string
}

/** Which of the chosen files a message takes that has `attached` files already. */
export function acceptFiles<Chosen extends { size: number }>(
  chosen: readonly Chosen[],
  attached: number,
): ChosenFiles<Chosen> {
  const small = chosen.filter(({ size }) => size <= MAX_ASSET_BYTES)
  const files = small.slice(0, Math.max(0, MAX_ATTACHMENTS - attached))
  const isTooLarge = small.length < chosen.length
  const isTooMany = files.length < small.length
  if (isTooLarge && isTooMany) {
    const problem = `Attachments must be ${MAX_SIZE_TEXT} or smaller, and you can attach up to ${MAX_ATTACHMENTS} files.`
    return { files, problem }
  }
  if (isTooLarge) return { files, problem: `Attachments must be ${MAX_SIZE_TEXT} or smaller.` }
  return isTooMany ? { files, problem: TOO_MANY_ATTACHMENTS } : { files }
}

const isImage = ({ mediaType }: FilePart) => mediaType.startsWith('image/')
const isPdf = ({ mediaType }: FilePart) => mediaType === 'application/pdf'

/** Why an agent can't take these files, for the user. */
export function attachmentCheckError(
  driverId: AgentDriverId,
  files: readonly FilePart[],
  place: 'beside' | 'task' | 'turn',
): string | undefined {
  if (files.length === 0) return undefined
  if (files.length > MAX_ATTACHMENTS) {
    return `Choose at most ${MAX_ATTACHMENTS} attachments, including selected canvas images.`
  }
  return refusalOf(driverId, files, place)
}

/** The same for all that was ever attached in a conversation. */
export function conversationAttachmentError(
  driverId: AgentDriverId,
  messages: readonly ChatMessage[],
  place: 'beside' | 'task',
): string | undefined {
  return refusalOf(driverId, messages.flatMap(attachmentsOf), place === 'beside' ? 'besideEarlier' : place)
}

function refusalOf(
  driverId: AgentDriverId,
  files: readonly FilePart[],
  words: AttachmentRefusal,
): string | undefined {
  const { attachments } = AGENT_DRIVERS[driverId]
  return files.some(({ mediaType }) => !attachments?.mediaTypes.includes(mediaType))
    ? attachments?.refusals[words]
    : undefined
}

/** The files of a message that no agent made. */
export function attachmentsOf({ parts }: Pick<ChatMessage, 'parts'>): FilePart[] {
  return parts.flatMap(part => (part.type === 'file' && !isArtifactFilePart(part) ? part : []))
}

/** Pictures of selected canvas shapes are sent like attached ones. */
export function addCanvasImageAttachments(
  files: readonly FilePart[],
  contextItems: readonly ContextItem[],
): readonly FilePart[] {
  const images = contextItems.flatMap(({ image, kind }) => (kind === 'canvas' && image ? image : []))
  const added = images.filter(
    ({ assetRef }, index) =>
      !files.some(file => file.assetRef === assetRef) &&
      images.findIndex(image => image.assetRef === assetRef) === index,
  )
  return added.length > 0 ? [...files, ...added.map(storedFilePart)] : files
}

/** Files alone are a request, too. */
export function attachmentOnlyPrompt(text: string, files: readonly FilePart[]): string {
  if (text || files.length === 0) return text
  if (files.some(isPdf)) return 'Analyze the attached PDF.'
  return files.every(isImage) ? 'Analyze the attached image.' : 'Analyze the attached file.'
}

export type RunAttachmentRefs = Pick<
  AgentStreamRequest,
  'attachmentNames' | 'fileAttachmentRefs' | 'imageAssetRefs' | 'pdfAssetRefs'
>

/** A message's attachments as a run or a steer names them. Lists that hold nothing are left out. */
export function runAttachmentRefs(message: ChatMessage): RunAttachmentRefs {
  if (message.role !== 'user') return {}
  const stored = attachmentsOf(message).flatMap(({ assetRef, fileName, mediaType }) =>
    assetRef && fileName ? [{ assetRef, fileName, mediaType }] : [],
  )
  const images = stored.filter(({ mediaType }) => mediaType.startsWith('image/'))
  const pdfs = stored.filter(({ mediaType }) => mediaType === 'application/pdf')
  const others = stored.filter(file => !images.includes(file) && !pdfs.includes(file))
  const assetRefs = (files: typeof stored) =>
    lastOfEach(files, file => file.assetRef).map(file => file.assetRef)
  const named = [...images, ...pdfs].map(({ assetRef, fileName }) => [assetRef, fileName])
  return {
    ...(others.length > 0 && { fileAttachmentRefs: lastOfEach(others, file => JSON.stringify(file)) }),
    ...(images.length > 0 && { imageAssetRefs: assetRefs(images) }),
    ...(pdfs.length > 0 && { pdfAssetRefs: assetRefs(pdfs) }),
    ...(named.length > 0 && { attachmentNames: Object.fromEntries(named) }),
  }
}

/** Without repetitions, and no more than a run takes: the last ones count. */
function lastOfEach<Item>(items: readonly Item[], keyOf: (item: Item) => string): Item[] {
  const keys = items.map(keyOf)
  return items.filter((_, index) => keys.lastIndexOf(keys[index]!) === index).slice(-MAX_ATTACHMENTS)
}
