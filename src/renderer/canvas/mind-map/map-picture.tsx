/*
 * Makes an SVG picture of a mind map by measuring a copy of it. The copy is cleared of selection
 * and input field, put unseen into the page without its transform, and read element by element.
 * Lines are drawn first, then boxes, then words, since later SVG elements cover earlier ones.
 * Everything is measured in one synchronous go, after which the copy is removed.
 */
import type { ReactElement } from 'react'
import type { Editor } from 'tldraw'

/**
 * A map in a picture of the canvas, as its lines, boxes and words. The kit would copy every style of every topic, which
 * holds the page up for seconds once there are hundreds.
 */
export function mapPicture(editor: Editor, surface: Element): ReactElement {
  // A deep copy, so that the changes below never touch the map on the canvas.
  const copy = surface.cloneNode(true) as HTMLElement
  copy.removeAttribute('data-selected')
  for (const selected of copy.querySelectorAll('me-tpc.selected')) selected.classList.remove('selected')
  copy.querySelector('#input-box')?.remove()
  for (const toggle of copy.querySelectorAll('[data-mind-action="toggle-collapse"]:empty')) {
    // Its sign is part of its background.
    const isFolded = toggle.hasAttribute('data-folded')
    toggle.removeAttribute('data-folded')
    // The sign becomes real text, which the words pass can then draw. A folded branch on the left
    // gets '‹', another folded one '›', an open one '–'.
    toggle.textContent = isFolded ? (toggle.closest('.lhs') ? '‹' : '›') : '–'
  }
  const frame = copy.querySelector<HTMLElement>('.canvas-mind-map__frame')!
  // Taken off for measuring and given to the group instead, so it applies once. At scale 0.5 a box
  // of 200 is measured as 200 and then shown as 100.
  const { transform } = frame.style
  frame.style.transform = ''
  // Laid out anew, whatever the zoom of the canvas and the rotation of the shape.
  const stage = document.createElement('div')
  stage.className = 'tldraw-svg-export'
  // Unseen by opacity, because with `display: none` all boxes would be measured as empty.
  stage.style.cssText = 'position:absolute;top:0;left:0;opacity:0;pointer-events:none'
  stage.append(copy)
  // Only in the document does the copy have a layout and computed styles, and in the container it
  // gets the editor's.
  editor.getContainer().append(stage)
  // The helpers are called as functions, not used as components, so they have finished measuring
  // before `finally` removes the stage.
  try {
    const { height, width } = frame.getBoundingClientRect()
    return (
      <g style={{ transform }}>
        <rect fill="#fff" height={height} rx={8} stroke="#e5e5e5" width={width} />
        {drawnLines(frame)}
        {drawnBoxes(frame)}
        {drawnWords(frame)}
      </g>
    )
  } finally {
    stage.remove()
  }
}

/** Where something lies in the frame. */
function placeIn(frame: Element, { height, left, top, width }: DOMRect) {
  // Both boxes are relative to the viewport, so their difference holds wherever the stage lies:
  // 100 in a frame at 40 gives 60.
  const origin = frame.getBoundingClientRect()
  return { height, width, x: left - origin.left, y: top - origin.top }
}

function drawnLines(frame: Element): ReactElement[] {
  const drawn: ReactElement[] = []
  for (const path of frame.querySelectorAll<SVGPathElement>('svg path')) {
    // The numbers of a path count from the corner of its own svg, so it is moved by that svg's
    // place.
    const { width, x, y } = placeIn(frame, path.ownerSVGElement!.getBoundingClientRect())
    if (width === 0) continue
    // Colour and width can come from style sheets, which the picture does not have, so the
    // computed values are written into it.
    const { stroke, strokeDasharray, strokeWidth } = getComputedStyle(path)
    drawn.push(
      <path
        key={drawn.length}
        d={path.getAttribute('d')!}
        fill="none"
        style={{ stroke, strokeDasharray, strokeWidth }}
        transform={`translate(${x} ${y})`}
      />,
    )
  }
  return drawn
}

function drawnBoxes(frame: Element): ReactElement[] {
  const drawn: ReactElement[] = []
  // Document order puts a parent before its children, so its background lies beneath theirs.
  for (const element of frame.querySelectorAll<HTMLElement>('*')) {
    const { height, width, x, y } = placeIn(frame, element.getBoundingClientRect())
    // Elements inside an svg are no HTMLElement and are left to the pass for lines.
    if (!(element instanceof HTMLElement) || width === 0 || height === 0) continue
    const { backgroundColor, borderRadius, borderTopColor, borderTopWidth } = getComputedStyle(element)
    // The upper border stands for all four. SVG centres a stroke on the edge, so the rectangle is
    // made smaller by one border and moved in by half: 100 wide with a border of 2 becomes 98,
    // starting 1 further in.
    const border = Number.parseFloat(borderTopWidth)
    if (element instanceof HTMLImageElement)
      drawn.push(
        <foreignObject
          key={drawn.length}
          className="tl-export-embed-styles"
          height={height}
          width={width}
          x={x}
          y={y}
        >
          <img alt="" src={element.src} style={{ height, objectFit: 'contain', width }} />
        </foreignObject>,
      )
    else if (backgroundColor !== NOTHING || (border > 0 && borderTopColor !== NOTHING))
      drawn.push(
        <rect
          key={drawn.length}
          fill={backgroundColor}
          height={height - border}
          rx={Math.min(Number.parseFloat(borderRadius), height / 2)}
          stroke={borderTopColor}
          strokeWidth={border}
          width={width - border}
          x={x + border / 2}
          y={y + border / 2}
        />,
      )
  }
  return drawn
}

/**
 * How computed styles spell a fully transparent colour.
 */
const NOTHING = 'rgba(0, 0, 0, 0)'

function drawnWords(frame: Element): ReactElement[] {
  const texts = document.createTreeWalker(frame, NodeFilter.SHOW_TEXT)
  const drawn: ReactElement[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const { color, fontFamily, fontSize, fontStyle, fontWeight } = getComputedStyle(text.parentElement!)
    for (const { box, words } of linesOf(text)) {
      // Only the left edge and the middle of the line's height are used, so a box need not span
      // the whole line.
      const { height, x, y } = placeIn(frame, box)
      drawn.push(
        <text
          key={drawn.length}
          dominantBaseline="central"
          fill={color}
          style={{ fontFamily, fontSize, fontStyle, fontWeight, whiteSpace: 'pre' }}
          x={x}
          y={y + height / 2}
        >
          {words}
        </text>,
      )
    }
  }
  return drawn
}

/** A text as it is broken into lines on the page. */
function linesOf(text: Text): { box: DOMRect; words: string }[] {
  const range = document.createRange()
  range.selectNodeContents(text)
  const boxes = range.getClientRects()
  // A text without a box, such as one that is not displayed, yields nothing. With one box it is a
  // single line, which spares measuring each letter.
  if (boxes.length <= 1) return [...boxes].map(box => ({ box, words: text.data }))
  const lines: { box: DOMRect; words: string }[] = []
  let start = 0
  // Goes by code points, so an emoji of two units stays whole, and adding its length keeps the
  // offsets right.
  for (const letter of text.data) {
    range.setStart(text, start)
    start += letter.length
    range.setEnd(text, start)
    const box = range.getBoundingClientRect()
    const line = lines.at(-1)
    // A letter begins a new line once its top is half its height or more away from the line's
    // first letter: at height 20, tops of 100 and 103 belong together, 100 and 124 do not. Letters
    // without width, such as collapsed spaces, stay on the line before them.
    if (line && (box.width === 0 || Math.abs(line.box.top - box.top) < box.height / 2)) line.words += letter
    else lines.push({ box, words: letter })
  }
  return lines
}
