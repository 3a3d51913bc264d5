import type { KeyboardEvent } from 'react'
import { shortcutKey } from '../../../shared/shortcut-key.ts'
import type { ChatController } from '../messages/types.ts'
import { editablePromptOf } from '../messages/user-prompt.ts'
import type { ComposerDraft } from './composer-draft.ts'

/** Backspace before the text takes away what was added last: a skill, else a file. */
export function removesLast(draft: ComposerDraft): boolean {
  const { files, skills, text } = draft.content.get()
  const skill = skills.at(-1)
  const file = files.at(-1)
  if (skill && text.trim() === '') {
    draft.setText('')
    draft.removeSkill(skill.id)
  } else if (file && text === '') draft.removeFile(file.id)
  else return false
  return true
}

export function isAttachShortcut(event: KeyboardEvent): boolean {
  const { altKey, ctrlKey, metaKey, shiftKey } = event
  return shiftKey && (ctrlKey || metaKey) && !altKey && shortcutKey(event) === 'a'
}

/** Up and down walk through earlier prompts, unless they are needed to move within the text. */
export function recallsPrompt(event: KeyboardEvent<HTMLTextAreaElement>, draft: ComposerDraft): boolean {
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return false
  if (draft.isRecalling) return event.key === 'ArrowUp' || event.key === 'ArrowDown'
  const { selectionEnd, selectionStart } = event.currentTarget
  return event.key === 'ArrowUp' && selectionStart === selectionEnd && isOnFirstRow(event.currentTarget)
}

/** Also a text without line breaks has rows, which the arrow keys move between. */
function isOnFirstRow(field: HTMLTextAreaElement): boolean {
  const { clientWidth, selectionStart, value } = field
  if (selectionStart === 0) return true
  if (value.slice(0, selectionStart).includes('\n')) return false
  const endOfWord = selectionStart + value.slice(selectionStart).search(/\s|$/)
  // No character is narrower than a pixel, and measuring a whole book takes long.
  if (endOfWord > clientWidth) return false
  const pen = document.createElement('canvas').getContext('2d')!
  pen.font = getComputedStyle(field).font
  return pen.measureText(value.slice(0, endOfWord)).width <= clientWidth
}

/** What the user has said in the conversation, the oldest first, with what still waits in the queue. */
export function sentPrompts(controller: ChatController): string[] {
  const { messages, queuedMessages } = controller.snapshot.get()
  const sent = messages.flatMap(message => (message.role === 'user' && editablePromptOf(message)) || [])
  return [...sent, ...queuedMessages.map(({ text }) => text)].filter(Boolean)
}
