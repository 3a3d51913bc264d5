/*
 * Draws one flowchart node for React Flow: a labelled box in the style of its kind, with a handle
 * on the left where edges arrive and one on the right where they leave. Kind and label are read
 * through kindOf and labelOf, so unusable values still give a process box or an empty label.
 */
import { Handle, type NodeProps, Position } from '@xyflow/react'
import { FLOWCHART_NODE_STYLES, kindOf, labelOf } from './flowchart.ts'

const HANDLE = { border: 0, boxShadow: '0 0 0 2px #fff', height: 12, minHeight: 0, minWidth: 0, width: 12 }

export function FlowchartNodeView({ data, selected }: NodeProps) {
  const kind = kindOf(data)
  const label = labelOf(data)
  const { border, fill, h, radius, w } = FLOWCHART_NODE_STYLES[kind]
  const handle = { ...HANDLE, background: border }
  return (
    <fieldset
      aria-label={label}
      className="canvas-flowchart__node"
      data-flowchart-node={kind}
      style={{ height: h, width: w }}
    >
      <Handle position={Position.Left} style={handle} type="target" />
      <div
        className="canvas-flowchart__label"
        style={{
          background: fill,
          borderColor: border,
          borderRadius: radius,
          boxShadow: selected ? `0 0 0 3px ${border}33` : undefined,
        }}
      >
        {label}
      </div>
      <Handle position={Position.Right} style={handle} type="source" />
    </fieldset>
  )
}
