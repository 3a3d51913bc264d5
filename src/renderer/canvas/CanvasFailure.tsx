import { Button } from '../controls/button.tsx'
import { FailurePlace } from '../surface/FailurePlace.tsx'
import { useCanvasTask } from './canvas-task.tsx'

/**
 * Stands in place of an editor that has failed. The drawing outlives it, so a new editor can show it again. The kit's own
 * message offers to erase everything that the application has stored in the page.
 */
export function CanvasFailure() {
  const { startAgain } = useCanvasTask()
  return (
    <FailurePlace className="absolute inset-0 bg-background text-foreground">
      <p className="font-medium">The canvas has stopped working.</p>
      <p className="-mt-2 text-muted-foreground">Everything that you have drawn is kept.</p>
      <Button variant="outline" onClick={startAgain}>
        Show it again
      </Button>
    </FailurePlace>
  )
}
