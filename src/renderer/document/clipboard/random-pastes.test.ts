import { TextSelection } from 'prosemirror-state'
import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'
import { randomNumbers } from '../testing/random-document.ts'

const NOTE = `# Title

One two three.

## A heading

- first
- second
  - nested

| aa | bb |
|----|----|
| cc | dd |

![](https://a.b/c.png)

> A quote

1. one

The end.`

const PAGES = [
  '<h2>H</h2><p>P</p>',
  '<p>P</p><h2>H</h2>',
  '<ul><li>a</li><li>b</li></ul>',
  '<table><tr><td>a</td><td>b</td></tr></table>',
  '<p>x</p><img src="https://a.b/d.png">',
]
const DEEDS = ['copy', 'cut', 'page', 'page', 'paste', 'paste', 'paste', 'undo', 'redo', 'type'] as const

test.each([1, 3, 4, 6, 19, 30, 38, 107])(
  'whatever is pasted over whatever leaves whole blocks (%i)',
  async seed => {
    const random = randomNumbers(seed)
    const pick = <T>(all: readonly T[]) => all[Math.floor(random() * all.length)]!
    const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
    editor.mount(document.createElement('div'))
    onTestFinished(() => editor.unmount())
    editor.replaceBlocks(editor.document, markdownToBlocks(editor, NOTE) as never)
    const view = editor.prosemirrorView
    const copied = new Map<string, string>()
    const clipboardData = {
      clearData: () => copied.clear(),
      files: [],
      getData: (type: string) => copied.get(type) ?? '',
      setData: (type: string, text: string) => copied.set(type, text),
      types: [],
    }
    const send = (type: string) =>
      view.dom.dispatchEvent(
        Object.assign(new Event(type, { bubbles: true, cancelable: true }), { clipboardData }),
      )
    const select = () => {
      const places: number[] = []
      view.state.doc.descendants((node, position) => {
        if (node.isTextblock) for (let at = 0; at <= node.content.size; at++) places.push(position + 1 + at)
      })
      const from = Math.floor(random() * places.length)
      const to = random() < 0.4 ? from : Math.min(places.length - 1, from + Math.floor(random() * 15))
      const [anchor, head] = random() < 0.5 ? [from, to] : [to, from]
      view.dispatch(
        view.state.tr.setSelection(TextSelection.create(view.state.doc, places[anchor]!, places[head]!)),
      )
    }
    for (let step = 0; step < 40; step++) {
      select()
      const deed = pick(DEEDS)
      if (deed === 'undo') editor.undo()
      else if (deed === 'redo') editor.redo()
      else if (deed === 'type') view.dispatch(view.state.tr.insertText('q'))
      else if (deed === 'page') {
        copied.clear()
        copied.set('text/html', pick(PAGES)).set('text/plain', 'a')
        send('paste')
      } else send(deed)
      // What is cut from the title on is deleted a moment later.
      await Promise.resolve()
      const ids: unknown[] = []
      view.state.doc.check()
      view.state.doc.descendants(({ attrs, type }) => {
        if (type.name === 'blockContainer') ids.push(attrs.id)
      })
      expect(new Set(ids).size).toBe(ids.length)
      expect(ids).not.toContain(null)
    }
  },
)
