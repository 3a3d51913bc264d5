import {
  DefaultColorStyle,
  DefaultDashStyle,
  DefaultFillStyle,
  DefaultFontStyle,
  DefaultSizeStyle,
  type Editor,
  type TLShape,
  type TldrawOptions,
  tipTapDefaultExtensions,
} from 'tldraw'
import { withFillImages } from './fills/copied-fills.ts'
import { KeepFirstLetters } from './first-letters.ts'
import { PastedTables } from './pasted-tables.ts'
import { canvasPlainTextPaste } from './text-clipboard.ts'

export const CANVAS_EDITOR_OPTIONS: Partial<TldrawOptions> = {
  actionShortcutsLocation: 'menu',
  // What a screen reader calls it.
  branding: 'Canvas',
  // Shapes are drawn anew once the camera rests. One slow frame, by itself 64 ms, would count as rest, and make the next slow.
  cameraMovingTimeoutMs: 250,
  createTextOnCanvasDoubleClick: false,
  // Nothing here leads to a second page.
  maxPages: 1,
  maxShapesPerPage: 10_000,
  selectLockedShapes: false,
  onBeforeCopyToClipboard: withFillImages,
  onClipboardPasteRaw: canvasPlainTextPaste,
  snapThreshold: 8,
  // Whoever types before the kit has selected a text means to replace it, too.
  text: {
    tipTapConfig: {
      autofocus: 'all',
      extensions: [...tipTapDefaultExtensions, KeepFirstLetters, PastedTables],
    },
  },
}

export const CANVAS_USER_PREFERENCES = { isSnapMode: true, locale: 'en' }

export function applyDefaultNextShapeStyles(editor: Editor): void {
  editor
    .setStyleForNextShapes(DefaultFontStyle, 'sans')
    .setStyleForNextShapes(DefaultColorStyle, 'blue')
    .setStyleForNextShapes(DefaultDashStyle, 'solid')
    .setStyleForNextShapes(DefaultFillStyle, 'semi')
    .setStyleForNextShapes(DefaultSizeStyle, 's')
}

/** A hidden layer hides what is in it, except what is to be shown all the same. */
export function canvasShapeVisibility({ meta }: TLShape): 'hidden' | 'inherit' | 'visible' {
  if (meta.corvanaForceShow === true) return 'visible'
  return meta.corvanaHidden === true ? 'hidden' : 'inherit'
}
