/*
 * Builds the props that a new shape starts with. A table holds one function for each custom shape
 * type, and defaultShapeProps calls the one asked for, so that two shapes don't share a nested
 * document or list. Text props have a function of their own, while those for geometric shapes are
 * a constant of plain values. What is built here has to pass the validators in shape-props.ts.
 */
import { toRichText } from '@tldraw/tlschema'
import { createDefaultMultiTableDocument } from '../multi-table/default-document.ts'
import { createPrefixedId } from '../multi-table/prefixed-id.ts'
import type { CanvasGeoProps, CanvasShapeProps, CanvasShapeType, CanvasTextProps } from './shape-props.ts'

/** What a new shape of each type holds. Every call answers records of its own. */
const DEFAULTS: { readonly [Type in CanvasShapeType]: () => CanvasShapeProps[Type] } = {
  // The heading stands in the document and again in the markdown, so a change of the starting text
  // has to be made in both.
  blocknote: () => ({
    document: [
      { type: 'heading', props: { level: 1 }, content: 'Untitled' },
      { type: 'paragraph', content: [] },
    ],
    h: 760,
    markdown: '# Untitled\n',
    scaleX: 1,
    scaleY: 1,
    w: 570,
  }),
  'context-node': () => ({ h: 360, name: 'Context', w: 520 }),
  'dom-component': () => ({
    css: SKELETON_CSS,
    h: 720,
    html: '\n<main class="skeleton" aria-busy="true"></main>\n',
    scaleX: 1,
    scaleY: 1,
    title: 'UI Component',
    w: 1280,
  }),
  'flow-edge': () => ({
    h: 1,
    source: 'shape:source',
    sourceHandle: 'right',
    target: 'shape:target',
    targetHandle: 'left',
    w: 1,
  }),
  'flow-node': () => ({
    collapsed: false,
    componentError: '',
    componentOutputJson: '{}',
    componentRawOutput: '',
    componentTreeJson: '',
    contentType: 'prompt',
    designSystemTabId: '',
    expandedHeight: 300,
    fileDataUrl: '',
    fileKind: '',
    fileName: '',
    h: 300,
    kind: 'default',
    label: 'Step',
    model: 'Codex',
    outputImageDataUrl: '',
    outputText: '',
    outputType: 'text',
    prompt: '',
    running: false,
    w: 300,
  }),
  'mind-elixir': () => ({ data: newMindMapData(), h: 420, scaleX: 1, scaleY: 1, w: 640 }),
  'multi-table': () => ({
    document: JSON.parse(JSON.stringify(createDefaultMultiTableDocument())),
    h: 320,
    scaleX: 1,
    scaleY: 1,
    w: 920,
  }),
  'react-flow': () => ({ edges: flowchartEdges(), h: 480, nodes: flowchartNodes(), w: 720 }),
  todo: () => ({ checked: false, h: 124, text: '', w: 260 }),
}

/**
 * The table's type demands an entry for each custom type, so a type added to CANVAS_SHAPE_PROPS
 * doesn't compile until it has defaults here. Call this only once the module has loaded: the
 * entries use constants that are declared further down, which can't be read before then.
 */
export function defaultShapeProps<Type extends CanvasShapeType>(type: Type): CanvasShapeProps[Type] {
  return DEFAULTS[type]()
}

/**
 * Each call makes a new ID for the root. The root carries id, topic and children, the fields that
 * mindMapTreeOf reads, so a new map can be edited as a tree at once.
 */
export function newMindMapData(topic = 'Central topic') {
  return { nodeData: { id: createPrefixedId('topic'), topic, children: [] } }
}

/** What a new geometric shape has beside the kit's own defaults. */
export const GEO_DEFAULTS = {
  color: 'blue',
  cornerRadius: 0,
  dash: 'solid',
  fill: 'semi',
  fillGradientEnd: '#8B5CF6',
  fillGradientStart: '#2563EB',
  fillType: 'color',
  strokeAlign: 'center',
  strokeColor: 'transparent',
  strokeJoin: 'miter',
  strokeWidth: 0,
} as const satisfies Partial<CanvasGeoProps>

/**
 * A function rather than a constant, because the rich text is an object that shapes would
 * otherwise share. The optional fontSize, h and strokeAlign are left unset. The width can't start
 * at 0, which its validator refuses.
 */
export function defaultTextProps(): CanvasTextProps {
  return {
    autoSize: true,
    color: 'black',
    font: 'draw',
    fontWeight: '400',
    letterSpacing: 0,
    lineHeight: 1.35,
    richText: toRichText(''),
    scale: 1,
    size: 'm',
    strokeColor: 'transparent',
    strokeWidth: 0,
    textAlign: 'start',
    verticalAlign: 'start',
    w: 8,
  }
}

/** Shimmers until a page has been designed. */
const SKELETON_CSS = `
body {
  margin: 0;
  width: 100vw;
  height: 100vh;
  overflow: hidden;
  background: #f8fafc;
}
.skeleton {
  position: relative;
  width: 100vw;
  height: 100vh;
  overflow: hidden;
  background:
    linear-gradient(135deg, rgba(255, 255, 255, 0.78), transparent 42%),
    linear-gradient(90deg, #e5e7eb 0%, #f1f5f9 52%, #e2e8f0 100%);
}
.skeleton::after {
  content: '';
  position: absolute;
  inset: 0;
  transform: translateX(-100%);
  background: linear-gradient(90deg, transparent, rgba(255, 255, 255, 0.74), transparent);
  animation: shimmer 1.15s infinite;
}
@keyframes shimmer {
  to {
    transform: translateX(100%);
  }
}
`

/**
 * The start of a flowchart: four steps from left to right. The short records are widened to the
 * nested form with position and data, and the arrays are made anew on each call.
 */
const flowchartNodes = () =>
  [
    { id: 'flow-node-start', kind: 'start', label: '开始', x: 40, y: 182 },
    { id: 'flow-node-intake', kind: 'process', label: '收集信息', x: 220, y: 180 },
    { id: 'flow-node-review', kind: 'decision', label: '是否完成？', x: 426, y: 154 },
    { id: 'flow-node-end', kind: 'end', label: '完成', x: 596, y: 182 },
  ].map(({ id, kind, label, x, y }) => ({
    id,
    type: 'flowchart',
    position: { x, y },
    data: { kind, label },
  }))

/**
 * Joins the four nodes in a row with three edges. Source and target repeat the node IDs above, so
 * renaming a node means changing its edges as well.
 */
const flowchartEdges = () =>
  [
    { id: 'flow-edge-start-intake', source: 'flow-node-start', target: 'flow-node-intake' },
    { id: 'flow-edge-intake-review', source: 'flow-node-intake', target: 'flow-node-review' },
    { id: 'flow-edge-review-complete', source: 'flow-node-review', target: 'flow-node-end' },
  ].map(edge => ({ ...edge, type: 'smoothstep', markerEnd: { type: 'arrowclosed' } }))
