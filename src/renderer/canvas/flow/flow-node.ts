import type { TLShape } from 'tldraw'
import { AGENT_DRIVERS, PROGRAM_AGENT_IDS } from '../../../shared/agent-drivers.ts'
import type { CanvasShapeProps } from '../../../shared/canvas/shape-props.ts'
import { type ComponentTree, parseComponentTree } from '../../../shared/design-system/component-tree.ts'

/** What a card says of itself. A stored one may come from anywhere: what it doesn't say right is read as usual. */

export type FlowNodeShape = Extract<TLShape, { type: 'flow-node' }>
export type ContextNodeShape = Extract<TLShape, { type: 'context-node' }>
export type FlowNodeProps = CanvasShapeProps['flow-node']

export const FLOW_NODE_WIDTH = 300
export const FLOW_NODE_HEIGHT = 300
export const FLOW_NODE_COLLAPSED_HEIGHT = 56

export const FLOW_NODE_KINDS = {
  default: { accent: '#7c3aed', label: 'Step' },
  input: { accent: '#0f766e', label: 'Input' },
  output: { accent: '#c2410c', label: 'Output' },
} as const

export const FLOW_NODE_CONTENT_LABELS = { file: 'File', prompt: 'Text' } as const

export const FLOW_NODE_MODELS = PROGRAM_AGENT_IDS.map(driverId => ({
  driverId,
  name: AGENT_DRIVERS[driverId].name,
}))

/** Some cards were stored with it as their request. */
export const PROMPT_PLACEHOLDER = 'Enter text…'

/** Of a card that builds interfaces without a design system of the project: it takes the theme's own colours. */
export const STANDALONE_COMPONENT = 'standalone-component'

export const flowNodeKind = ({ kind }: FlowNodeProps): keyof typeof FLOW_NODE_KINDS =>
  Object.hasOwn(FLOW_NODE_KINDS, kind) ? (kind as keyof typeof FLOW_NODE_KINDS) : 'default'

export function flowNodeContentType({ contentType }: FlowNodeProps): 'file' | 'output' | 'prompt' {
  if (contentType === 'file' || contentType === 'image') return 'file'
  return contentType === 'output' ? 'output' : 'prompt'
}

/** Such a card is answered with an interface. */
export const isComponentNode = (props: FlowNodeProps): boolean =>
  flowNodeContentType(props) !== 'file' && Boolean(props.designSystemTabId)

export const flowNodeModel = ({ model }: FlowNodeProps) =>
  FLOW_NODE_MODELS.find(({ name }) => name === model) ?? FLOW_NODE_MODELS[0]!

export const flowNodePrompt = ({ prompt = '' }: FlowNodeProps): string =>
  prompt === PROMPT_PLACEHOLDER ? '' : prompt

export const flowNodeTitle = ({ label }: FlowNodeProps): string =>
  label.trim() || FLOW_NODE_CONTENT_LABELS.prompt

export const contextNodeName = ({ name }: Pick<ContextNodeShape['props'], 'name'>): string =>
  name?.trim() || 'Context'

export function flowNodeTree({ componentTreeJson }: FlowNodeProps): ComponentTree | undefined {
  return componentTreeJson ? parseComponentTree(componentTreeJson) : undefined
}

const isImageUrl = (url: string | undefined): url is string => url?.startsWith('data:image/') === true

export function flowNodeImage({ outputImageDataUrl }: FlowNodeProps): string | undefined {
  return isImageUrl(outputImageDataUrl) ? outputImageDataUrl : undefined
}

export function hasFlowNodeOutput(props: FlowNodeProps): boolean {
  return Boolean(props.outputText?.trim() || flowNodeImage(props) || flowNodeTree(props))
}

export function flowNodeOutputType(props: FlowNodeProps): 'image' | 'text' {
  const contentType = flowNodeContentType(props)
  if (contentType === 'output') return props.outputType === 'image' ? 'image' : 'text'
  return contentType === 'file' && props.fileKind === 'image' ? 'image' : 'text'
}

/** A stored card may name any address. What it brings along itself is shown, and nothing is loaded. */
export function flowNodeFile({ fileDataUrl = '', fileKind, fileName }: FlowNodeProps) {
  if (fileKind === 'image' && isImageUrl(fileDataUrl))
    return { kind: 'image', name: fileName, url: fileDataUrl }
  return fileKind === 'pdf' && fileDataUrl.startsWith('data:') ? { kind: 'pdf', name: fileName } : undefined
}

/** The size that folding gives, or gives back. */
export function foldedProps({ collapsed, expandedHeight, h }: FlowNodeProps): Partial<FlowNodeProps> {
  if (!collapsed) {
    return { collapsed: true, expandedHeight: Math.max(h, FLOW_NODE_HEIGHT), h: FLOW_NODE_COLLAPSED_HEIGHT }
  }
  const isKnown = Number.isFinite(expandedHeight) && expandedHeight! >= FLOW_NODE_COLLAPSED_HEIGHT
  const height = isKnown ? expandedHeight! : Math.max(h, FLOW_NODE_HEIGHT)
  return { collapsed: false, expandedHeight: height, h: height }
}
