import { type Editor, renderPlaintextFromRichText, type TLNoteShape } from 'tldraw'
import { NOTE_BACKGROUND_COLOR_KEY, NOTE_TEXT_COLOR_KEY } from '../../../shared/canvas/shape-style.ts'

/** A new note has the colours of the one before it. Other shapes keep theirs, so the kit's own memory is no help. */

const COLOR_KEYS = [NOTE_BACKGROUND_COLOR_KEY, NOTE_TEXT_COLOR_KEY]
const lastColored = new WeakMap<Editor, TLNoteShape>()

export function rememberNoteColors(editor: Editor, note: TLNoteShape): void {
  lastColored.set(editor, note)
}

const freeColorsOf = ({ meta }: TLNoteShape) =>
  Object.fromEntries(COLOR_KEYS.filter(key => key in meta).map(key => [key, meta[key]]))

/** What is pasted or duplicated has its own colours already. */
export function withNextNoteColors(editor: Editor, note: TLNoteShape): TLNoteShape {
  if (editor.isIn('note.pointing')) {
    const last = lastColored.get(editor)
    if (!last) return note
    const { color, labelColor } = last.props
    return {
      ...note,
      meta: { ...note.meta, ...freeColorsOf(last) },
      props: { ...note.props, color, labelColor },
    }
  }
  // Made beside another one, with Tab or its handles: the kit has copied what the props tell.
  const beside = editor.getOnlySelectedShape()
  if (beside?.type !== 'note' || beside.props.color !== note.props.color) return note
  const isEmpty = renderPlaintextFromRichText(editor, note.props.richText) === ''
  return isEmpty ? { ...note, meta: { ...freeColorsOf(beside), ...note.meta } } : note
}
