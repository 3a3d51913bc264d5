import {
  ArrowBindingUtil,
  type BindingOnShapeDeleteOptions,
  BindingUtil,
  type TLArrowBinding,
  type TLBinding,
  type TLShape,
} from 'tldraw'

/** A card takes the arrows and edges that lead to it along when it is deleted. */

type FlowEdgeBinding = Extract<TLBinding, { type: 'flow-edge' }>

function isFlowNode({ meta, type }: TLShape): boolean {
  return type === 'flow-node' || type === 'context-node' || (type === 'geo' && meta.corvanaFlowchart === true)
}

class CanvasArrowBindingUtil extends ArrowBindingUtil {
  override onBeforeDeleteToShape(options: BindingOnShapeDeleteOptions<TLArrowBinding>): void {
    const { binding, shape } = options
    if (shape.type === 'flow-node') this.editor.deleteShape(binding.fromId)
  }
}

class FlowEdgeBindingUtil extends BindingUtil<FlowEdgeBinding> {
  static override type = 'flow-edge' as const
  static override props = {}

  override getDefaultProps(): object {
    return {}
  }

  override onBeforeDeleteToShape({ binding, shape }: BindingOnShapeDeleteOptions<FlowEdgeBinding>): void {
    const edge = this.editor.getShape(binding.fromId)
    if (isFlowNode(shape) && edge?.type === 'flow-edge') this.editor.deleteShape(edge.id)
  }
}

export const CANVAS_BINDING_UTILS = [CanvasArrowBindingUtil, FlowEdgeBindingUtil]
