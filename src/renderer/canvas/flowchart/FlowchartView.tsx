import {
  Background,
  Controls,
  type Edge,
  type EdgeChangeset,
  type Node,
  type NodeChangeset,
  ReactFlow,
} from '@xyflow/react'
import '@xyflow/react/dist/style.css'
import { type CSSProperties, type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { type Editor, HTMLContainer, type TLShape, useValue } from 'tldraw'
import type { CanvasShapeProps } from '../../../shared/canvas/shape-props.ts'
import { keepWheel, keptFromCanvas } from '../content/index.ts'
import { useShapeInUse } from '../use-shape-in-use.ts'
import { FlowchartNodeView } from './FlowchartNodeView.tsx'
import {
  connect,
  drawnEdges,
  drawnNodes,
  EDGE_LOOK,
  fittedView,
  MAX_ZOOM,
  MIN_ZOOM,
  readableEdges,
  readableNodes,
  withoutSelected,
} from './flowchart.ts'
import './flowchart.css'

const NODE_TYPES = { flowchart: FlowchartNodeView }
const CONNECTION_LINE = { stroke: '#2563eb', strokeWidth: 2 }

interface FlowchartViewProps {
  editor: Editor
  shape: TLShape<'react-flow'>
}

type FlowchartChange = Partial<Pick<CanvasShapeProps['react-flow'], 'edges' | 'nodes'>>

export function FlowchartView(props: FlowchartViewProps) {
  const isInUse = useShapeInUse(props.editor, props.shape.id)
  return (
    <HTMLContainer inert={!isInUse} style={{ pointerEvents: isInUse ? 'all' : 'none' }}>
      <LiveFlowchart {...props} />
    </HTMLContainer>
  )
}

/** What is drawn of a chart at once, and how long the next part may take. */
const FIRST_PART = 200
const MAX_PART_MS = 700

/** How long the page has worked since it was last asked. A window that is covered only waits for its frames. */
function watchWork() {
  let worked = 0
  const add = (tasks: PerformanceEntryList) => {
    for (const { duration } of tasks) worked += duration
  }
  const observer = new PerformanceObserver(list => add(list.getEntries()))
  observer.observe({ type: 'longtask' })
  return {
    end: () => observer.disconnect(),
    take: () => {
      add(observer.takeRecords())
      const sum = worked
      worked = 0
      return sum
    },
  }
}

/**
 * How many nodes and edges to draw: twice as many each time. A stranger's chart may have so many that the window would
 * stand still, which shows before all are there: then none are.
 */
function useDrawnCount(all: number): number | undefined {
  const [drawn, setDrawn] = useState<number | undefined>(FIRST_PART)
  const work = useRef<ReturnType<typeof watchWork>>(undefined)
  useEffect(() => () => work.current?.end(), [])
  useEffect(() => {
    if (drawn === undefined || drawn >= all) return
    // The kit measures what it has drawn, and draws the edges after that.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        const isSlow = work.current && work.current.take() > MAX_PART_MS
        // The first part comes with all that the canvas begins with.
        work.current ??= watchWork()
        setDrawn(isSlow ? undefined : drawn * 2)
      })
    })
    return () => cancelAnimationFrame(frame)
  }, [all, drawn])
  return drawn
}

function LiveFlowchart({ editor, shape }: FlowchartViewProps) {
  const { edges: storedEdges, h, nodes: storedNodes, w } = shape.props
  const nodes = useMemo(() => drawnNodes(storedNodes), [storedNodes])
  const edges = useMemo(() => drawnEdges(storedEdges), [storedEdges])
  const [view, setView] = useState(() => fittedView(nodes, { h, w }))
  const drawn = useDrawnCount(Math.max(nodes.length, edges.length))
  const drawnNow = useMemo(
    () => ({ edges: edges.slice(0, drawn), nodes: nodes.slice(0, drawn) }),
    [drawn, edges, nodes],
  )
  const zoom = useValue('zoom', () => editor.getZoomLevel(), [editor])
  const frameRef = useRef<HTMLDivElement>(null)
  useEffect(() => (frameRef.current ? keepWheel(frameRef.current) : undefined), [])

  /** What is stored now: the kit may report several changes before this is drawn again. */
  const latest = () => {
    const { edges, nodes } = (editor.getShape(shape.id) as typeof shape).props
    return { edges: readableEdges(edges), nodes: readableNodes(nodes) }
  }
  const update = (props: { edges?: Edge[]; nodes?: Node[] }) => {
    // The kit sets fields to nothing, which can't be stored.
    const change = JSON.parse(JSON.stringify(props)) as FlowchartChange
    editor.updateShape({ id: shape.id, props: change, type: 'react-flow' })
  }
  const edit = (props: Parameters<typeof update>[0]) => {
    editor.markHistoryStoppingPoint('flowchart')
    update(props)
  }
  const changeNodes = (changes: NodeChangeset) => {
    const { nodes: before } = latest()
    const changed = changes.applyTo(before)
    if (JSON.stringify(changed) === JSON.stringify(before)) return
    const types = new Set(changes.toArray().map(({ type }) => type))
    if (types.has('position')) update({ nodes: changed })
    else if (types.has('select')) editor.run(() => update({ nodes: changed }), { history: 'ignore' })
    // How large the nodes are drawn is no edit.
    else editor.store.mergeRemoteChanges(() => update({ nodes: changed }))
  }
  const changeEdges = (changes: EdgeChangeset) => {
    const { edges: before } = latest()
    const changed = changes.applyTo(before)
    if (JSON.stringify(changed) === JSON.stringify(before)) return
    editor.run(() => update({ edges: changed }), { history: 'ignore' })
  }
  const pressKey = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey) return
    event.stopPropagation()
    if (event.key !== 'Delete' && event.key !== 'Backspace') return
    const before = latest()
    const left = withoutSelected(before.nodes, before.edges)
    if (left.nodes.length < before.nodes.length || left.edges.length < before.edges.length) edit(left)
  }
  if (drawn === undefined) {
    return (
      <p
        className="canvas-flowchart canvas-flowchart__empty grid place-items-center"
        style={{ height: h, width: w }}
      >
        This flowchart can't be shown.
      </p>
    )
  }
  return (
    <div
      ref={frameRef}
      aria-label="流程图"
      className="canvas-flowchart"
      role="application"
      style={{ height: h, width: w }}
      {...keptFromCanvas(editor)}
      onKeyDown={pressKey}
      onKeyDownCapture={event => editor.markEventAsHandled(event)}
    >
      {/* The kit reckons with the pixels of the screen, so it gets them, whatever the canvas's zoom. */}
      <div
        style={
          {
            // Zoomed out, buttons of their full size would cover the nodes.
            '--flowchart-buttons-zoom': Math.min(1, zoom),
            height: h * zoom,
            transform: `scale(${1 / zoom})`,
            transformOrigin: 'top left',
            width: w * zoom,
          } as CSSProperties
        }
      >
        <ReactFlow
          {...drawnNow}
          connectionLineStyle={CONNECTION_LINE}
          defaultEdgeOptions={EDGE_LOOK}
          // It would listen on the whole page.
          deleteKeyCode={null}
          maxZoom={MAX_ZOOM * zoom}
          minZoom={MIN_ZOOM * zoom}
          nodeTypes={NODE_TYPES}
          // Or the edges of a selected node would cover the handles that they lead to.
          zIndexMode="manual"
          viewport={{ x: view.x * zoom, y: view.y * zoom, zoom: view.zoom * zoom }}
          onConnect={connection => {
            const { edges: before } = latest()
            const connected = connect(before, connection)
            if (connected.length > before.length) edit({ edges: connected })
          }}
          onEdgesChange={changeEdges}
          onNodeDragStart={() => editor.markHistoryStoppingPoint('move flowchart node')}
          onNodesChange={changeNodes}
          onViewportChange={next => setView({ x: next.x / zoom, y: next.y / zoom, zoom: next.zoom / zoom })}
        >
          <Background />
          <Controls />
        </ReactFlow>
      </div>
    </div>
  )
}
