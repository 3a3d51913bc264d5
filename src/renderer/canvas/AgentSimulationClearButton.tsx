import { type Editor, useEditor, useValue } from 'tldraw'
import { Button } from '../controls/button.tsx'
import { consumeCanvasPointer } from './interaction.ts'
import { shapesAsMade } from './page-shapes.ts'

/** Shapes and pictures of a demonstration that came with the canvas. */
const isSimulated = ({ meta }: { meta: object }) =>
  (meta as Record<string, unknown>).corvanaAgentCollaborationSimulation === true

const simulatedShapes = (editor: Editor) =>
  shapesAsMade(editor)
    .filter(isSimulated)
    .map(({ id }) => id)

export function clearAgentCollaborationSimulation(editor: Editor): void {
  const shapes = simulatedShapes(editor)
  const assets = editor
    .getAssets()
    .filter(isSimulated)
    .map(({ id }) => id)
  if (shapes.length > 0) editor.markHistoryStoppingPoint('clear agent collaboration simulation')
  const clear = () => {
    editor.deleteShapes(shapes)
    // The kit's own way of deleting them can't be undone.
    editor.store.remove(assets)
  }
  editor.run(clear, { ignoreShapeLock: true })
}

/** Offered as long as there is something of the demonstration on the page. */
export function AgentSimulationClearButton() {
  const editor = useEditor()
  const hasSimulationShapes = useValue('has simulation shapes', () => simulatedShapes(editor).length > 0, [
    editor,
  ])
  if (!hasSimulationShapes) return null
  return (
    <Button
      className="pointer-events-auto absolute right-4 bottom-4"
      data-testid="canvas-agent-simulation.clear-button"
      size="sm"
      variant="secondary"
      onClick={() => clearAgentCollaborationSimulation(editor)}
      onPointerDown={event => consumeCanvasPointer(editor, event)}
    >
      清除协作演示
    </Button>
  )
}
