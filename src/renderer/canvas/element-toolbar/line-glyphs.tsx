/*
 * Draws two kinds of decorative SVG preview: an arrowhead at one end of a short line, and a line
 * with a given course, dash and width. Both are pure functions of their props and hidden from
 * screen readers.
 */
import {
  type Arrowhead,
  type LinePath,
  STROKE_WIDTH_BY_SIZE,
  type StrokeSize,
} from '../style/style-options.ts'

/** Small pictures of lines and their ends. */

export function ArrowheadGlyph({ isStart, value }: { isStart: boolean; value: string }) {
  // The line runs from x 7 to x 33. A head at the start sits at 7 and extends to the right, one at
  // the end sits at 33 and extends to the left.
  return (
    <svg aria-hidden className="canvas-line-glyph" viewBox="0 0 40 24">
      <title>Arrowhead preview</title>
      <path d="M7 12H33" />
      <Head direction={isStart ? 1 : -1} value={value} x={isStart ? 7 : 33} />
    </svg>
  )
}

/** At `x`, pointing away from the line. */
function Head({ direction: d, value, x }: { direction: -1 | 1; value: Arrowhead | string; x: number }) {
  // Seven units from the tip towards the middle of the line: 14 for the start, 26 for the end.
  const back = x + 7 * d
  switch (value) {
    case 'arrow':
      return <path d={`M${back} 7L${x} 12L${back} 17`} />
    case 'triangle':
      return <path d={`M${x} 12L${back} 6V18Z`} data-filled />
    case 'dot':
      return <circle cx={x} cy={12} data-filled r={4} />
    case 'diamond':
      return <path d={`M${x} 12L${x + 5 * d} 7L${x + 10 * d} 12L${x + 5 * d} 17Z`} data-filled />
    case 'bar':
    case 'pipe':
      return <path d={`M${x} 6V18`} />
    case 'square':
      return <rect data-filled height={8} width={8} x={x - 4} y={8} />
    // A value without a picture leaves the bare line.
    default:
      return null
  }
}

const PATHS: Record<LinePath, string> = {
  curve: 'M4 17C14 4 26 20 40 7',
  elbow: 'M4 17H20V7H40',
  straight: 'M4 16L40 8',
}
/**
 * 'solid' has no entry, so the attribute is left out and the line is unbroken.
 */
const DASHES: Record<string, string> = { dashed: '8 5', dotted: '1 5' }

export function LineStyleGlyph({
  dash = 'solid',
  path = 'straight',
  size = 'm',
}: {
  dash?: string
  path?: LinePath
  size?: StrokeSize
}) {
  return (
    <svg aria-hidden className="canvas-line-glyph" viewBox="0 0 44 24">
      <title>Line style preview</title>
      <path d={PATHS[path]} strokeDasharray={DASHES[dash]} strokeWidth={STROKE_WIDTH_BY_SIZE[size]} />
    </svg>
  )
}
