import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { readPictureSizes } from '../../../files/picture-sizes.ts'
import { attachedFilesNote } from '../conversation-prompt.ts'
import type { ResolvedAttachments } from '../driver.ts'

const IMAGE_TYPES: Record<string, 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
}

/** The provider refuses larger ones, and with them every later message of the session. */
const MAX_IMAGE_BASE64 = 5 * 1024 * 1024
const MAX_IMAGE_SIDE = 8000

type UserContent = Exclude<SDKUserMessage['message']['content'], string>

/**
 * Images and PDFs travel with the message. Any other file Claude opens by its path, as it does images that the provider
 * would refuse: those too large for it, of other kinds, or damaged.
 */
export async function userMessage(
  text: string,
  attachments: ResolvedAttachments,
  uuid: SDKUserMessage['uuid'],
): Promise<SDKUserMessage> {
  const { imagePaths = [], pdfPaths = [] } = attachments
  const blocks = await Promise.all([
    ...imagePaths.map(imageBlock),
    ...pdfPaths.map(async (file): Promise<UserContent[number]> => {
      const data = await readFile(file, 'base64')
      return { type: 'document', source: { type: 'base64', media_type: 'application/pdf', data } }
    }),
  ])
  return {
    type: 'user',
    message: {
      role: 'user',
      content: [
        ...blocks.filter(block => block !== undefined),
        { type: 'text', text: text + attachedFilesNote(attachments) },
      ],
    },
    parent_tool_use_id: null,
    uuid,
  }
}

async function imageBlock(file: string): Promise<UserContent[number] | undefined> {
  const mediaType = IMAGE_TYPES[path.extname(file).toLowerCase()]
  const [size] = await readPictureSizes([async () => file])
  if (!mediaType || !size || Math.max(size.height, size.width) > MAX_IMAGE_SIDE) return undefined
  const data = await readFile(file, 'base64')
  if (data.length > MAX_IMAGE_BASE64) return undefined
  return { type: 'image', source: { type: 'base64', media_type: mediaType, data } }
}
