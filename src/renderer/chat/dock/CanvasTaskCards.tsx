import { useStoreValue } from '../../base/value-store.ts'
import { cn } from '../../controls/cn.ts'
import { artifactToFilePart } from '../messages/message-files.ts'
import { ArtifactPreview } from '../view/ArtifactPreview.tsx'
import type { CanvasTask, CanvasTasks } from './canvas-tasks.ts'

const STATUS_LABELS: Record<CanvasTask['status'], string> = {
  error: 'Failed',
  running: 'Running',
  success: 'Completed',
}

const STATUS_DOTS: Record<CanvasTask['status'], string> = {
  error: 'bg-destructive',
  running: 'animate-pulse bg-warning',
  success: 'bg-success',
}

/** What a canvas has asked for beside the conversation, above it. */
export function CanvasTaskCards({ conversationId, tasks }: { conversationId: string; tasks: CanvasTasks }) {
  const all = useStoreValue(tasks.shown)
  const own = all.filter(task => task.conversationId === conversationId)
  if (own.length === 0) return null
  return (
    <section
      aria-label="Canvas task progress"
      className="flex max-h-48 shrink-0 flex-col gap-1.5 overflow-y-auto border-b p-2"
    >
      {own.map(task => (
        <CanvasTaskCard key={task.id} task={task} />
      ))}
    </section>
  )
}

function CanvasTaskCard({ task: { artifacts = [], detail, prompt, result, status } }: { task: CanvasTask }) {
  const label = STATUS_LABELS[status]
  return (
    <article aria-label={`${prompt}, ${label}`} className="rounded-lg border px-2.5 py-2 text-sm">
      <div className="flex items-center gap-2">
        <span aria-hidden className={cn('size-2 shrink-0 rounded-full', STATUS_DOTS[status])} />
        <span className="min-w-0 flex-1 truncate" title={prompt}>
          {prompt}
        </span>
        <span className="text-muted-foreground text-xs" role="status">
          {label}
        </span>
      </div>
      {detail && detail !== label && <p className="truncate text-muted-foreground text-xs">{detail}</p>}
      {status !== 'running' && (
        <>
          {result && <p className="mt-1 line-clamp-3 text-muted-foreground text-xs">{result}</p>}
          <div className="mt-1 flex gap-1 *:max-h-16 empty:hidden">
            {artifacts.map(artifact => (
              <ArtifactPreview key={artifact.id} file={artifactToFilePart(artifact)} />
            ))}
          </div>
        </>
      )}
    </article>
  )
}
