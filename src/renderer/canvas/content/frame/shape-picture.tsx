import type { ReactElement } from 'react'
import type { Editor, SvgExportContext } from 'tldraw'
import { getScaledShapeSize } from '../../../../shared/canvas/shape-scale.ts'
import { getScaledContentStyle } from './EmbeddedSurface.tsx'
import type { ScaledCanvasShape } from './resize-scaled-shape.ts'

/** How a shape looks in pictures of the canvas. The kit would draw its surface a second time, editor and all. */

const PADDING = 48
const LINE_HEIGHT = 24
const TITLE_SIZE = 28
const TEXT_SIZE = 15
const MARKDOWN_MARKS = /^\s*(?:#+|[-*>]|\d+\.) |[*_`]{1,2}(?=\S)|(?<=\S)[*_`]{1,2}/g

export function shapePicture(
  editor: Editor,
  shape: ScaledCanvasShape,
  lines: readonly string[],
  { scale }: Pick<SvgExportContext, 'scale'>,
): ReactElement {
  const { h, w } = getScaledShapeSize(shape)
  // In a small picture nobody could tell the difference, and copying every style takes long.
  const copy = scale < 1 ? undefined : copyOfSurface(editor, shape)
  if (!copy) return <SmallPicture lines={lines} shape={shape} />
  return (
    <foreignObject className="tl-export-embed-styles" height={h} width={w}>
      <div
        style={{ height: h, position: 'relative', width: w }}
        ref={element => element?.replaceChildren(copy)}
      />
    </foreignObject>
  )
}

/** Nothing while the surface isn't there: it is in full screen, or nobody has looked at it yet. */
function copyOfSurface(editor: Editor, { id }: ScaledCanvasShape): Node | undefined {
  const box = editor.getContainer().querySelector(`[data-shape-id="${CSS.escape(id)}"]`)
  const surface = box?.querySelector('.tl-html-container')
  if (!surface?.textContent?.trim()) return undefined
  const copy = surface.cloneNode(true) as Element
  // The kit leaves out what an element has in common with the one around it. These look otherwise without any style.
  for (const heading of copy.querySelectorAll<HTMLElement>('h1, h2, h3, h4, h5, h6')) {
    heading.style.fontSize = 'inherit'
  }
  for (const header of copy.querySelectorAll<HTMLElement>('[data-corvana-multi-table] th')) {
    header.style.fontWeight = 'inherit'
  }
  for (const button of copy.querySelectorAll('button')) {
    const box = document.createElement('div')
    for (const { name, value } of button.attributes) box.setAttribute(name, value)
    box.append(...button.childNodes)
    button.replaceWith(box)
  }
  return copy
}

function SmallPicture({ lines, shape }: { lines: readonly string[]; shape: ScaledCanvasShape }) {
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
