/*
 * Collects as text what the nodes leading into a card have to offer. The edges on the current page
 * that end at the card are followed back to their sources, and the texts share one budget of
 * characters in the order of the page's shapes. Context containers are summarized shape by shape;
 * flow nodes give their stored output.
 */
import type { Editor, TLShape, TLShapeId } from 'tldraw'
import { contextNodeContents } from '../content/context/context-node-contents.ts'
import { type FlowNodeShape, flowNodeContentType, flowNodeOutputType } from './flow-node.ts'
import { flowRunsOf } from './flow-runs.ts'

/** What the nodes that lead into a card give it. */
export interface UpstreamContextEntry {
  label: string
  nodeId: string
  outputType: 'image' | 'text'
  text: string
}

const UPSTREAM_CONTEXT_BUDGET = 12_000
const CUT = '\n…'

export function collectUpstreamContext({ id }: Pick<TLShape, 'id'>, editor: Editor): UpstreamContextEntry[] {
  let budget = UPSTREAM_CONTEXT_BUDGET
  return editor.getCurrentPageShapes().flatMap(edge => {
    if (edge.type !== 'flow-edge' || edge.props.target !== id) return []
    const source = editor.getShape(edge.props.source as TLShapeId)
    if (source?.type !== 'context-node' && source?.type !== 'flow-node') return []
    const whole = upstreamTextOf(source, editor)
    if (whole === '' || budget === 0) return []
    const isCut = whole.length > budget
    // The mark counts towards the budget. After a text of 9,000 characters 3,000 are left, so one
    // of 5,000 is cut to 2,998 plus the 2 of the mark, and later sources are left out.
    const text = isCut ? whole.slice(0, Math.max(0, budget - CUT.length)) + CUT : whole
    budget = isCut ? 0 : budget - whole.length
    return source.type === 'context-node'
      ? { label: 'Context', nodeId: source.id, outputType: 'text' as const, text }
      : { label: source.props.label, nodeId: source.id, outputType: flowNodeOutputType(source.props), text }
  })
}

export function upstreamTextOf(source: TLShape, editor: Editor): string {
  if (source.type === 'context-node') return summarizeContextNode(source, editor).trim()
  // A card that is still running gives nothing, so its previous output isn't passed on as if it
  // were current.
  if (source.type !== 'flow-node' || flowRunsOf(editor).isRunning(source.id)) return ''
  return ownOutputOf(source)
}

function ownOutputOf({ props }: FlowNodeShape): string {
  if (flowNodeContentType(props) === 'file') return ''
  // The tree goes before the text. With || a tree of blanks only also falls through to the text.
  return props.componentTreeJson?.trim() || props.outputText?.trim() || ''
}

/** What lies in a context container, one paragraph a shape. */
export function summarizeContextNode(node: Pick<TLShape, 'id'>, editor: Editor): string {
  return contextNodeContents(editor, node)
    .map(shape => {
      const text = writtenIn(shape, editor)
      // The layer is called by its trimmed name, else by its text, else by its type.
      const given = typeof shape.meta.name === 'string' ? shape.meta.name.trim() : ''
      return [
        `Layer: ${given || text || shape.type}`,
        `Type: ${shape.type}`,
        `ID: ${shape.id}`,
        `Size: ${sizeText(shape, editor)}`,
        ...(text ? [`Content: ${text}`] : []),
      ].join('\n')
    })
    .join('\n\n')
}

export function writtenIn(shape: TLShape, editor: Editor): string {
  // Line breaks become spaces too, so the content keeps to one line of the summary.
  return (editor.getShapeUtil(shape).getText(shape) ?? '').replace(/\s+/g, ' ').trim()
}

export function sizeText(shape: TLShape, editor: Editor): string {
  const bounds = editor.getShapePageBounds(shape)
  return bounds ? `${Math.round(bounds.w)} × ${Math.round(bounds.h)}` : 'Unknown size'
}
