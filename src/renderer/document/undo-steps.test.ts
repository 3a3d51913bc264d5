/*
 * Plays a list of deeds in an editor, then undoes once for each expected text. "<" deletes a
 * character, "[word]" selects a word, names of arrows are pressed, and anything else is typed
 * letter by letter.
 */
import { expect, onTestFinished, test } from 'vitest'
import { type InlineItem, inlineText } from './blocks/block-record.ts'
import { createLiveEditor } from './live-editor.ts'

test.each([
  [
    'a word that was deleted',
    ['We ship today', '<', '<', '<', '<', '<', ' now'],
    ['We ship ', 'We ship today', ''],
  ],
  ['what was typed in its place', ['We ship', '[ship]', 'sail', ' on'], ['We ship', '']],
  ['what was typed somewhere else', ['We', 'ArrowLeft', 's'], ['We', '']],
])('undo takes back %s, and no more', (_, deeds, expected) => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const press = (key: string) =>
    editor.domElement!.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key }))
  const words = () => inlineText(editor.document[0]!.content as InlineItem[])
  for (const deed of deeds) {
    if (deed.startsWith('[')) {
      // Three nodes open before the first character, so text index 0 is position 3: "ship" in "We
      // ship" goes from 6 to 10.
      const start = words().indexOf(deed.slice(1, -1)) + 3
      editor._tiptapEditor.commands.setTextSelection({ from: start, to: start + deed.length - 2 })
    } else if (deed === '<') {
      // The key comes before the change, because its handler has to close the undo step first.
      press('Backspace')
      editor.transact(transaction =>
        transaction.delete(transaction.selection.from - 1, transaction.selection.from),
      )
    } else if (deed.startsWith('Arrow')) press(deed)
    else {
      for (const letter of deed) {
        press(letter)
        editor.transact(transaction => transaction.insertText(letter))
      }
    }
  }
  // The undos build on one another, so the expected texts run from the latest back to the
  // earliest.
  const undone = expected.map(() => {
    editor.undo()
    return words()
  })
  expect(undone).toEqual(expected)
})
