import type { ChatMessage, ChatPart, FilePart, TextPart, ToolPart } from './types.ts'

export function isTextPart(part: ChatPart): part is TextPart {
  return part.type === 'text' || part.type === 'reasoning'
}

export function isToolPart(part: ChatPart): part is ToolPart {
  return part.type === 'dynamic-tool'
}

/** A file that an agent made; what the user attached has no kind. */
export function isArtifactFilePart(part: ChatPart): part is FilePart & { kind: string } {
  return part.type === 'file' && part.kind !== undefined
}

export function isBlank(text: string): boolean {
  return !/\S/.test(text)
}

/** The parts' texts with a blank line between them. */
export function joinTexts(parts: readonly ChatPart[]): string {
  return parts
    .filter(isTextPart)
    .map(part => part.text)
    .join('\n\n')
    .trim()
}

/** The answer of an agent that worked towards it: its last text, unless it went on thinking or working after it. */
export function finalTextPart({ parts }: Pick<ChatMessage, 'parts'>): TextPart | undefined {
  const last = parts.findLast(part => isToolPart(part) || (isTextPart(part) && !isBlank(part.text)))
  return last?.type === 'text' ? last : undefined
}
