/*
 * Types into a real text editor with the extension and changes the selection between the letters,
 * as the kit would. Early changes must be ignored, later ones obeyed.
 */
import { Editor } from '@tiptap/core'
import { tipTapDefaultExtensions } from 'tldraw'
import { expect, onTestFinished, test, vi } from 'vitest'
import { KeepFirstLetters } from './first-letters.ts'

test('letters that are typed at once stay as they were typed, whatever is selected after them', () => {
  // Must come before the editor, whose plugin starts its timer when it is made.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const writer = new Editor({
    autofocus: 'all',
    content: '<p>old</p>',
    element: document.createElement('div'),
    // As the kit has it: its own extensions bring another one.
    enableCoreExtensions: { textDirection: false },
    extensions: [...tipTapDefaultExtensions, KeepFirstLetters],
  })
  onTestFinished(() => writer.destroy())
  // scrollIntoView marks the letter as the user's own; the selection commands below lack that
  // mark.
  const type = (letter: string) => writer.view.dispatch(writer.state.tr.insertText(letter).scrollIntoView())
  type('N')
  writer.commands.selectAll()
  type('e')
  writer.commands.setTextSelection(1)
  type('w')
  expect(writer.getText()).toBe('New')
  // Past the 500 milliseconds selectAll works again, so '!' replaces everything.
  vi.advanceTimersByTime(1000)
  writer.commands.selectAll()
  type('!')
  expect(writer.getText()).toBe('!')
})
