import type { FilePart } from './types.ts'

/**
 * What was attached to a message whose Task is only being made. The Task's record takes the text along, and the chat finds
 * the files by it.
 */
const waiting = new Map<string, readonly FilePart[]>()

export function keepFirstFiles(prompt: string, files: readonly FilePart[]): void {
  if (files.length > 0) waiting.set(prompt, files)
}

export function takeFirstFiles(prompt: string): readonly FilePart[] {
  const files = waiting.get(prompt) ?? []
  waiting.delete(prompt)
  return files
}
