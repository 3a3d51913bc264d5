/*
 * Lets a note have its own background, text colour, size, weight, line height, alignment and
 * letter spacing, read from its shape data. What the kit has a display value for goes through the
 * function given to configure, which leaves out whatever the note doesn't set. Weight and letter
 * spacing are also put around the drawn note, as CSS variables on the canvas and as a group style
 * in an export. When the text style changes, the note is sized again.
 */
import type { CSSProperties } from 'react'
import {
  type Editor,
  isEqual,
  NoteShapeUtil,
  type NoteShapeUtilDisplayValues,
  type SvgExportContext,
  type TLNoteShape,
} from 'tldraw'
import {
  NOTE_BACKGROUND_COLOR_KEY,
  NOTE_TEXT_STYLE_KEY,
  readNoteTextStyle,
  readText,
} from '../../../shared/canvas/shape-style.ts'
import { canvasFontFaces } from '../canvas-fonts.ts'
import { paletteOf } from '../style/editor-palette.ts'
import { noteTextColor } from '../style/text-style.ts'
import { loadsSomething } from '../web/web-addresses.ts'

const ALIGNMENTS = { end: 'end', middle: 'center', start: 'start' } as const

/** The kit's notes have few colours and sizes. These have any. */
function noteDisplayValues(editor: Editor, given: TLNoteShape): Partial<NoteShapeUtilDisplayValues> {
  // The note tool asks for one that isn't made yet, and has little of a shape.
  const note = { ...given, meta: given.meta ?? {} }
  const { fontSize, fontWeight, lineHeight, textAlign } = readNoteTextStyle(note)
  // No colour, or one that would load something, becomes undefined and is filtered out at the end,
  // so it never gets into the drawn styles.
  const plain = (color = '') => (color === '' || loadsSomething(color) ? undefined : color)
  const textColor = noteTextColor(paletteOf(editor), note)
  const values: Partial<NoteShapeUtilDisplayValues> = {
    labelColor: textColor === note.props.labelColor ? undefined : plain(textColor),
    labelFontSize: fontSize,
    labelFontWeight: fontWeight,
    labelHorizontalAlign: textAlign && ALIGNMENTS[textAlign],
    labelLineHeight: lineHeight,
    noteBackgroundColor: plain(readText(note.meta, NOTE_BACKGROUND_COLOR_KEY)),
  }
  // Keys without a value are removed altogether, so that the kit gets only what this note really
  // sets.
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
}

const ConfiguredNoteShapeUtil = NoteShapeUtil.configure({ getCustomDisplayValues: noteDisplayValues })

export class NoteTextStyleShapeUtil extends ConfiguredNoteShapeUtil {
  override getFontFaces(note: TLNoteShape) {
    return canvasFontFaces(super.getFontFaces(note), readNoteTextStyle(note).fontWeight)
  }

  override component(note: TLNoteShape) {
    const { fontWeight, letterSpacing } = readNoteTextStyle(note)
    const style = {
      '--corvana-note-font-weight': fontWeight ?? 'normal',
      '--corvana-note-letter-spacing': `${letterSpacing ?? 0}px`,
    }
    return (
      <div className="corvana-note-text-style contents" style={style as CSSProperties}>
        {super.component(note)}
      </div>
    )
  }

  override toSvg(note: TLNoteShape, context: SvgExportContext) {
    const { fontWeight, letterSpacing } = readNoteTextStyle(note)
    return <g style={{ fontWeight, letterSpacing }}>{super.toSvg(note, context)}</g>
  }

  override onBeforeUpdate(before: TLNoteShape, after: TLNoteShape) {
    const changed = super.onBeforeUpdate(before, after)
    // What the kit itself changes comes first. The styles are compared by content, since an equal
    // style in a new object must not start another measurement.
    if (changed || isEqual(before.meta[NOTE_TEXT_STYLE_KEY], after.meta[NOTE_TEXT_STYLE_KEY])) return changed
    // Larger text needs a higher note, which the kit only works out for a new one.
    return super.onBeforeCreate(after)
  }
}
