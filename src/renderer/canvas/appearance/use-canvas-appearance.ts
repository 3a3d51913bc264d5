import { useMemo } from 'react'
import { type Editor, useEditor, useValue } from 'tldraw'
import {
  appearanceOf,
  type BackgroundThemeId,
  type CanvasAppearance,
  type PatternMode,
  withAppearance,
} from './canvas-appearance.ts'

function changeAppearance(editor: Editor, change: Partial<CanvasAppearance>): void {
  const { meta } = editor.getDocumentSettings()
  const before = appearanceOf(meta)
  const { backgroundTheme, patternMode } = { ...before, ...change }
  if (backgroundTheme === before.backgroundTheme && patternMode === before.patternMode) return
  editor.updateDocumentSettings({ meta: withAppearance(meta, change) })
}

/** The ground of the canvas around it. A change is saved like any other, but isn't undone with the drawing. */
export function useCanvasAppearance() {
  const editor = useEditor()
  const { backgroundTheme, patternMode } = useValue(
    'canvas appearance',
    () => appearanceOf(editor.getDocumentSettings().meta),
    [editor],
  )
  return useMemo(
    () => ({
      backgroundTheme,
      patternMode,
      setBackgroundTheme: (id: BackgroundThemeId) => changeAppearance(editor, { backgroundTheme: id }),
      setPatternMode: (mode: PatternMode) => changeAppearance(editor, { patternMode: mode }),
    }),
    [backgroundTheme, editor, patternMode],
  )
}
