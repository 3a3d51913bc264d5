/*
 * Shows an HTML file of the workspace in a sandboxed frame under a title and a menu. An effect
 * asks over IPC for a preview address, and that address brings in the frame in place of the
 * placeholder. The frame's load event then unlocks copying as an image, and messages from the page
 * inside set the height. A change of path, workspace, first height or reload count puts all of
 * this back to the start.
 */
import { EllipsisIcon } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { Button } from '../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { toast } from '../controls/toast.tsx'
import { useWorkspace } from '../workspace/workspace-store.ts'
import type { VisualizationReference } from './visualization-reference.ts'

/**
 * Both the first height of a normal frame and the least a page can ask for. A wide frame starts at
 * 600 but may still shrink to 560 once its page reports a size.
 */
const MIN_HEIGHT = 560
const WIDE_HEIGHT = 600
/** Taller frames scroll inside. It is also the tallest picture that can be copied. */
const MAX_HEIGHT = 16_384

/** A page that an agent wrote, in a frame that runs its scripts and lets nothing out. */
export function VisualizationArtboard({ reference }: { reference: VisualizationReference }) {
  const { path, wide } = reference
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  // An empty last segment falls through to the fixed word, whereas an empty title in the reference
  // is kept, as ?? replaces only null and undefined.
  const title = reference.title ?? (lastPathSegment(path) || 'Visualization')
  const [url, setUrl] = useState<string>()
  const [hasFailed, setFailed] = useState(false)
  const [isLoaded, setLoaded] = useState(false)
  const firstHeight = wide ? WIDE_HEIGHT : MIN_HEIGHT
  const [height, setHeight] = useState(firstHeight)
  // The number itself means nothing. Raising it makes the effect below run again.
  const [reload, setReload] = useState(0)
  const frame = useRef<HTMLIFrameElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a reload asks again
  useEffect(() => {
    // Clearing the address takes the frame away, so the page loads anew even if the next answer
    // brings the same address.
    setUrl(undefined)
    setFailed(false)
    setLoaded(false)
    setHeight(firstHeight)
    if (workspacePath === undefined) return
    // An answer that arrives after the path or workspace has changed, or after unmounting, belongs
    // to an earlier request and is dropped.
    let isCurrent = true
    ipc.client.workspace.getVisualizationPreview({ filePath: path, workspacePath }).then(
      preview => isCurrent && setUrl(preview.url),
      () => isCurrent && setFailed(true),
    )
    return () => {
      isCurrent = false
    }
  }, [firstHeight, path, reload, workspacePath])

  useEffect(() => {
    const takeSize = ({ data, source }: MessageEvent) => {
      // The window hears messages from all its frames, and there may be several artboards, so each
      // takes only what its own frame sends. The first test keeps a null source from matching a
      // frame whose window is null.
      if (!source || source !== frame.current?.contentWindow) return
      // The data comes from the page in the frame and can have any shape. Number.isFinite converts
      // nothing, so a height given as a string is refused along with NaN and infinity.
      if (data?.type !== 'corvana-visualization-size' || !Number.isFinite(data.height)) return
      // The upper limit is not applied here: a report of 20000 is stored as it is, the frame is
      // drawn 16384 high, and copying as an image is refused because the stored height is too
      // large. A report of 300 becomes 560.
      setHeight(Math.max(MIN_HEIGHT, Math.ceil(data.height)))
    }
    window.addEventListener('message', takeSize)
    // Listening once is enough, since the handler looks up the frame anew for each message and so
    // finds one that was mounted later.
    return () => window.removeEventListener('message', takeSize)
  }, [])

  const copyImage = () => {
    if (height > MAX_HEIGHT) {
      toast.error('This visualization is too tall to copy as one image.')
      return
    }
    // The menu item is enabled only after the load event, so the frame and its address exist by
    // now. The width is the one the frame has on screen at this moment.
    const size = { height: Math.round(height), width: Math.round(frame.current!.clientWidth) }
    tell(
      ipc.client.workspace.copyVisualizationPreviewImage({ size, url: url! }),
      'Image copied.',
      'Unable to copy image.',
    )
  }
  const copyCode = () =>
    tell(
      ipc.client.workspace.copyVisualizationPreviewCode({ url: url! }),
      'Code copied.',
      'Unable to copy code.',
    )
  const openTask = async () => {
    try {
      // The answer is not used. Asking again shows whether the file can still be previewed before
      // a task is opened for it.
      await ipc.client.workspace.getVisualizationPreview({ filePath: path, workspacePath: workspacePath! })
    } catch {
      toast.error('Unable to open visualization in a new task.')
      return
    }
    sendWindowEvent('corvana:workspace-open-file-in-new-task', {
      file: { name: lastPathSegment(path) || title, path },
      inheritSourcePlacement: true,
    })
  }

  return (
    <span className="chat-artboard" data-visualization-preview="">
      <span className="flex items-center justify-between gap-2 pb-1">
        <span className="truncate text-muted-foreground text-xs">{title}</span>
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button aria-label={`More options for ${title}`} size="icon-xs" variant="ghost">
              <EllipsisIcon />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem disabled={!isLoaded} onSelect={copyImage}>
              Copy as image
            </DropdownMenuItem>
            <DropdownMenuItem disabled={!url} onSelect={copyCode}>
              Copy as code
            </DropdownMenuItem>
            <DropdownMenuItem disabled={!url} onSelect={() => void openTask()}>
              Open in new task
            </DropdownMenuItem>
            <DropdownMenuItem
              disabled={workspacePath === undefined || !(isLoaded || hasFailed)}
              onSelect={() => setReload(count => count + 1)}
            >
              Reload preview
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </span>
      {url ? (
        <iframe
          ref={frame}
          data-visualization-artboard=""
          referrerPolicy="no-referrer"
          allow="focus-without-user-activation 'none'"
          sandbox="allow-scripts"
          src={url}
          style={{ height: Math.min(MAX_HEIGHT, height) }}
          title={title}
          onLoad={() => setLoaded(true)}
        />
      ) : (
        <span
          className="flex min-h-24 items-center justify-center rounded-lg border p-4 text-center text-muted-foreground"
          role={hasFailed ? 'alert' : undefined}
          // What follows stays in its place when the page comes.
          style={{ height: hasFailed ? undefined : height }}
        >
          {placeholderOf(workspacePath, hasFailed)}
        </span>
      )}
    </span>
  )
}

/**
 * The missing workspace comes first because no request is made without one, so neither loading nor
 * failure would be true.
 */
function placeholderOf(workspacePath: string | undefined, hasFailed: boolean): string {
  if (workspacePath === undefined) return 'Open the original workspace to preview this visualization.'
  return hasFailed
    ? 'Preview unavailable. The HTML file may be missing, too large, or outside this workspace.'
    : 'Loading preview…'
}

/**
 * Both outcomes are handled in one call, so a rejection ends in a toast and callers need not await
 * anything.
 */
function tell(work: Promise<unknown>, success: string, failure: string): void {
  work.then(
    () => toast.success(success),
    () => toast.error(failure),
  )
}
