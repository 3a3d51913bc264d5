/** Writes a letter where the cursor of a field stands, or deletes one with Backspace, while something else has the focus. */
export function typeInto(field: HTMLTextAreaElement, key: string): void {
  const { selectionEnd, selectionStart, value } = field
  const text = key === 'Backspace' ? '' : key
  const isDeletingOne = text === '' && selectionStart === selectionEnd
  const [before = ''] = isDeletingOne ? [...value.slice(0, selectionStart)].slice(-1) : []
  const start = selectionStart - before.length
  field.setRangeText(text, start, selectionEnd)
  field.setSelectionRange(start + text.length, start + text.length)
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
}
