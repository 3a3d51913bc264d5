import { useRef } from 'react'
import { useEditor, useQuickReactor } from 'tldraw'
import {
  backgroundSwatchStyle,
  backgroundThemeOf,
  type PatternMode,
  patternStyle,
} from './canvas-appearance.ts'
import { useCanvasAppearance } from './use-canvas-appearance.ts'

export function CanvasBackground() {
  const { backgroundTheme, patternMode } = useCanvasAppearance()
  const theme = backgroundThemeOf(backgroundTheme)
  return (
    <>
      <div className="tl-background" style={backgroundSwatchStyle(theme)} />
      {patternMode !== 'none' && (
        <Pattern color={patternMode === 'dots' ? theme.dotColor : theme.gridColor} mode={patternMode} />
      )}
    </>
  )
}

/** Follows the camera past React: it moves with every frame. */
function Pattern({ color, mode }: { color: string; mode: Exclude<PatternMode, 'none'> }) {
  const editor = useEditor()
  const ref = useRef<HTMLDivElement>(null)
  useQuickReactor('canvas pattern', () => {
    const place = { camera: editor.getCamera(), gridSize: editor.getDocumentSettings().gridSize }
    const { style } = ref.current!
    for (const [name, value] of Object.entries(patternStyle(color, mode, place))) {
      if (style.getPropertyValue(name) !== value) style.setProperty(name, value)
    }
  }, [color, editor, mode])
  return <div ref={ref} aria-hidden className="tl-grid canvas-uniform-grid" />
}
