import {
  ArrowBindingUtil,
  type BindingOnCreateOptions,
  type BindingOnShapeDeleteOptions,
  BindingUtil,
  type TLArrowBinding,
} from 'tldraw'
import { type FlowEdgeBinding, followFlowEdgeBindings } from './flow/flow-edges.ts'
import { isFlowConnectable } from './flow/flow-handles.ts'

/** A card takes the arrows and edges that lead to it along when it is deleted. */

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

  override onAfterCreate({ binding }: BindingOnCreateOptions<FlowEdgeBinding>): void {
    followFlowEdgeBindings(this.editor, binding)
  }

  override onBeforeDeleteToShape({ binding, shape }: BindingOnShapeDeleteOptions<FlowEdgeBinding>): void {
    const edge = this.editor.getShape(binding.fromId)
    if (isFlowConnectable(shape) && edge?.type === 'flow-edge') this.editor.deleteShape(edge.id)
  }
}

export const CANVAS_BINDING_UTILS = [CanvasArrowBindingUtil, FlowEdgeBindingUtil]
