import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { attachedFilesNote } from '../conversation-prompt.ts'
import type { ResolvedAttachments } from '../driver.ts'

const IMAGE_TYPES: Record<string, 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
}

type UserContent = Exclude<SDKUserMessage['message']['content'], string>

/** Images and PDFs travel with the message; any other file, and images of other kinds, Claude opens by its path. */
export async function userMessage(
  text: string,
  attachments: ResolvedAttachments,
  uuid: SDKUserMessage['uuid'],
): Promise<SDKUserMessage> {
  const { imagePaths = [], pdfPaths = [] } = attachments
  const isShown = (file: string) => path.extname(file).toLowerCase() in IMAGE_TYPES
  const blocks = await Promise.all([
    ...imagePaths.filter(isShown).map(async (file): Promise<UserContent[number]> => {
      const mediaType = IMAGE_TYPES[path.extname(file).toLowerCase()] ?? 'image/png'
      const data = await readFile(file, 'base64')
      return { type: 'image', source: { type: 'base64', media_type: mediaType, data } }
    }),
    ...pdfPaths.map(async (file): Promise<UserContent[number]> => {
      const data = await readFile(file, 'base64')
      return { type: 'document', source: { type: 'base64', media_type: 'application/pdf', data } }
    }),
  ])
  return {
    type: 'user',
    message: {
      role: 'user',
      content: [...blocks, { type: 'text', text: text + attachedFilesNote(attachments) }],
    },
    parent_tool_use_id: null,
    uuid,
  }
}
