import { useEffect } from 'react'
import {
  type Editor,
  type TLClipboardPasteRawInfo,
  type TLContent,
  type TLRichText,
  useEditor,
  type VecLike,
} from 'tldraw'
import { hasCommand } from '../controls/system-keys.ts'
import { copiedPictures, isOfCanvas, readCopiedPictures } from '../surface/copied-pictures.ts'

/**
 * Words copied out of a text come back with its looks when they are pasted onto a canvas. The clipboard itself carries
 * them as plain text, for every other program, and the id under which the text is remembered here.
 */

const CANVAS_TEXT_CLIPBOARD_TYPE = 'application/x-corvana-canvas-text'
const COPIES_LIMIT = 20
/** The browser's own paste follows its shortcut within this time, if it comes at all. */
const PASTE_DELAY_MS = 100
/** Between words and the pictures that were copied with them. */
const GAP = 16

interface TextCopy {
  content: TLContent
  text: string
}

const copies = new Map<string, TextCopy>()
/** In these the shortcut for plain text was pressed a moment ago. */
const plainPastes = new WeakSet<Editor>()

const pastePointOf = (editor: Editor): VecLike =>
  editor.user.getIsPasteAtCursorMode()
    ? editor.inputs.getCurrentPagePoint()
    : editor.getViewportPageBounds().center

function pastePlainText(editor: Editor, text: string, point: VecLike = pastePointOf(editor)): void {
  editor.markHistoryStoppingPoint('paste')
  editor.putExternalContent({ point, text, type: 'text' }).catch(error => {
    console.warn('Could not paste canvas plain text', error)
  })
}

/** Answers false when it has pasted: the kit then does nothing more. */
export function canvasPlainTextPaste({
  editor,
  point,
  ...paste
}: TLClipboardPasteRawInfo): false | undefined {
  if (paste.source !== 'native-event' || !paste.clipboardData) return undefined
  const text = paste.clipboardData.getData('text/plain')
  if (plainPastes.has(editor) && text.trim()) {
    pastePlainText(editor, text, point)
    return false
  }
  const copy = copies.get(paste.clipboardData.getData(CANVAS_TEXT_CLIPBOARD_TYPE))
  if (copy?.text === text) {
    editor.markHistoryStoppingPoint('paste')
    editor.putContentOntoCurrentPage(copy.content, { point, select: true })
    return false
  }
  return pastePictures(editor, paste.clipboardData, point) ?? pasteFiles(editor, paste.clipboardData, point)
}

/** Those of a document come with addresses that mean nothing here. Its words are pasted as always, and stand above them. */
function pastePictures(editor: Editor, data: DataTransfer, point?: VecLike): false | undefined {
  const pictures = isOfCanvas(data.getData('text/html')) ? [] : copiedPictures(data)
  if (pictures.length === 0) return undefined
  const hasWords = data.getData('text/plain').trim() !== ''
  readCopiedPictures(pictures)
    .then(async files => {
      const words = hasWords ? editor.getSelectionPageBounds() : null
      await editor.putExternalContent({ files, point, type: 'files' })
      const placed = editor.getSelectionPageBounds()
      if (words && placed)
        editor.nudgeShapes(editor.getSelectedShapeIds(), { x: 0, y: words.maxY + GAP - placed.minY })
    })
    .catch(error => console.warn('Could not paste pictures onto the canvas', error))
  return hasWords ? undefined : false
}

/** The kit reads them where browsers give away pictures and texts alone, so that no film of a folder would ever arrive. */
function pasteFiles(editor: Editor, { files, types }: DataTransfer, point?: VecLike): false | undefined {
  // A picture out of a web page comes with its markup, and is the same there.
  if (files.length === 0 || types.includes('text/html')) return undefined
  editor.putExternalContent({ files: [...files], point, type: 'files' }).catch(error => {
    console.warn('Could not paste files onto the canvas', error)
  })
  return false
}

export function CanvasTextClipboard(): null {
  const editor = useEditor()
  useEffect(() => {
    const copy = (event: ClipboardEvent) => copyText(editor, event)
    const stopPlainPaste = followPlainPaste(editor)
    document.addEventListener('copy', copy)
    return () => {
      document.removeEventListener('copy', copy)
      stopPlainPaste()
    }
  }, [editor])
  return null
}

function copyText(editor: Editor, event: ClipboardEvent): void {
  const { clipboardData, target } = event
  const shape = editor.getEditingShape()
  const writer = editor.getRichTextEditor()
  const isInText =
    target instanceof Element && editor.getContainer().contains(target.closest('.tl-text-input'))
  if (shape?.type !== 'text' || !writer || !isInText || !clipboardData) return
  const { selection } = writer.state
  const content = selection.empty ? undefined : editor.getContentFromCurrentPage([shape.id])
  if (!content) return
  const words = writer.state.doc.textBetween(selection.from, selection.to, '\n\n')
  const text = clipboardData.getData('text/plain') || words
  if (!text) return

  const richText = { type: 'doc', content: selection.content().content.toJSON() } as TLRichText
  const shapes = content.shapes.map(one =>
    one.id === shape.id && one.type === 'text' ? { ...one, props: { ...one.props, richText } } : one,
  )
  const id = crypto.randomUUID()
  copies.set(id, { content: { ...content, shapes }, text })
  if (copies.size > COPIES_LIMIT) copies.delete(copies.keys().next().value!)

  if (!clipboardData.getData('text/plain')) clipboardData.setData('text/plain', text)
  if (!clipboardData.getData('text/html')) clipboardData.setData('text/html', selectedHtml())
  clipboardData.setData(CANVAS_TEXT_CLIPBOARD_TYPE, id)
  event.preventDefault()
}

function selectedHtml(): string {
  const selection = getSelection()
  if (!selection || selection.rangeCount === 0) return ''
  const box = document.createElement('div')
  box.append(selection.getRangeAt(0).cloneContents())
  return box.innerHTML
}

function isPlainPasteShortcut(event: KeyboardEvent): boolean {
  const { altKey, key, repeat, shiftKey } = event
  return key.toLowerCase() === 'v' && shiftKey && !altKey && !repeat && hasCommand(event)
}

/** Some desktops send no paste event for this shortcut. Then the text is read from the clipboard a moment later. */
function followPlainPaste(editor: Editor): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const isFree = () => editor.getEditingShapeId() === null && editor.getIsFocused()

  const press = (event: KeyboardEvent) => {
    const { target } = event
    if (!isPlainPasteShortcut(event) || !isFree() || !(target instanceof HTMLElement)) return
    const isField =
      target.isContentEditable || target.closest('input, textarea, [role="textbox"], .map-container')
    if (isField || !editor.getContainer().contains(target) || !navigator.clipboard?.readText) return
    plainPastes.add(editor)
    clearTimeout(timer)
    timer = setTimeout(() => {
      plainPastes.delete(editor)
      navigator.clipboard.readText().then(
        text => {
          if (text.trim() && isFree()) pastePlainText(editor, text)
        },
        error => console.warn('Could not paste canvas plain text', error),
      )
    }, PASTE_DELAY_MS)
  }
  const paste = () => {
    clearTimeout(timer)
    // Whoever handles this event still has to know.
    setTimeout(() => plainPastes.delete(editor))
  }
  document.addEventListener('keydown', press, true)
  document.addEventListener('paste', paste, true)
  return () => {
    document.removeEventListener('keydown', press, true)
    document.removeEventListener('paste', paste, true)
    clearTimeout(timer)
    plainPastes.delete(editor)
  }
}
