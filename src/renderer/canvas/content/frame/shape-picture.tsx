import type { ReactElement } from 'react'
import type { Editor, SvgExportContext, TLShape } from 'tldraw'
import { getScaledShapeSize } from '../../../../shared/canvas/shape-scale.ts'
import { getScaledContentStyle } from './EmbeddedSurface.tsx'
import type { ScaledCanvasShape } from './resize-scaled-shape.ts'

type PicturedShape = ScaledCanvasShape | TLShape<'react-flow'>

/** How a shape looks in pictures of the canvas. The kit would draw its surface a second time, editor and all. */

const PADDING = 48
const LINE_HEIGHT = 24
const TITLE_SIZE = 28
const TEXT_SIZE = 15
const MARKDOWN_MARKS = /^\s*(?:#+|[-*>]|\d+\.) |[*_`]{1,2}(?=\S)|(?<=\S)[*_`]{1,2}/g

/** Shapes that a picture takes from the page, by what stands there once they are drawn. */
const SURFACES: Partial<Record<TLShape['type'], string>> = {
  blocknote: '.canvas-document__page > *',
  'mind-elixir': 'me-root, .canvas-mind-map__empty',
  'multi-table': '.canvas-table > *',
  'react-flow': '.react-flow__renderer, .canvas-flowchart__empty',
}

/** In a small picture nobody could read a text, and copying every style takes long. */
export const isTakenFromPage = ({ type }: TLShape, scale: number): boolean =>
  type in SURFACES && (scale >= 1 || type === 'mind-elixir' || type === 'react-flow')

/** Nothing while it isn't there: it is in full screen, or nobody has looked at it yet. */
export function surfaceOf(editor: Editor, { id, type }: TLShape): Element | undefined {
  const box = editor.getContainer().querySelector(`[data-shape-id="${CSS.escape(id)}"]`)
  const surface = box?.querySelector('.tl-html-container')
  return surface?.querySelector(SURFACES[type]!) ? surface : undefined
}

export function shapePicture(
  editor: Editor,
  shape: PicturedShape,
  lines: readonly string[],
  { scale }: Pick<SvgExportContext, 'scale'>,
): ReactElement {
  const { h, w } = getScaledShapeSize(shape)
  const surface = isTakenFromPage(shape, scale) ? surfaceOf(editor, shape) : undefined
  if (!surface) return <SmallPicture lines={lines} shape={shape} />
  return (
    <foreignObject className="tl-export-embed-styles" height={h} width={w}>
      <div
        style={{ height: h, position: 'relative', width: w }}
        ref={element => element?.replaceChildren(surface.cloneNode(true))}
      />
    </foreignObject>
  )
}

function SmallPicture({ lines, shape }: { lines: readonly string[]; shape: PicturedShape }) {
  const { h, w } = shape.props
  const { transform } = getScaledContentStyle(shape)
  const count = Math.floor((h - 2 * PADDING) / LINE_HEIGHT)
  const letters = Math.floor((w - 2 * PADDING) / (TEXT_SIZE / 2))
  return (
    <g style={{ transform }}>
      <rect fill="#fff" height={h} rx={8} stroke="#dedede" width={w} />
      {lines.slice(0, count).map((line, index) => (
        <text
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
          key={index}
          fill="#171717"
          fontFamily="sans-serif"
          fontSize={index === 0 ? TITLE_SIZE : TEXT_SIZE}
          fontWeight={index === 0 ? 700 : 400}
          x={PADDING}
          y={PADDING + TITLE_SIZE / 2 + index * LINE_HEIGHT + (index > 0 ? TEXT_SIZE : 0)}
        >
          {line.replace(MARKDOWN_MARKS, '').slice(0, letters)}
        </text>
      ))}
    </g>
  )
}
