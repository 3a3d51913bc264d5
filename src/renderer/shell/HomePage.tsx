/*
 * Shows the recent projects with a search over them, and the buttons to create a project or open a
 * folder. Opening a recent project, opening a folder and retrying the startup all go through
 * `run`, which keeps track of what is busy and turns an error into a message with its own retry.
 * The project itself is opened by `onWorkspaceReady`, which the parent supplies.
 */
import { FolderIcon, FolderOpenIcon, PlusIcon, SearchIcon } from 'lucide-react'
import { useState } from 'react'
import { normalizeGlobalSearchText } from '../../shared/file-search.ts'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { Alert, AlertDescription } from '../controls/alert.tsx'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import { Input } from '../controls/input.tsx'
import { Skeleton } from '../controls/skeleton.tsx'
import { Spinner } from '../controls/spinner.tsx'
import type { WorkspaceOpenRequest } from '../workspace/open-project.ts'
import {
  projectUnavailableMessage,
  projectUnavailableReason,
  splitPathForDisplay,
} from '../workspace/project-client.ts'
import { reloadProjects, useProjects } from '../workspace/projects-store.ts'
import { NewProjectDialog } from './NewProjectDialog.tsx'

export interface HomePageProps {
  /**
   * Has to reject when the project can't be opened, since that is how `run` learns of a failure.
   */
  onWorkspaceReady: (request: WorkspaceOpenRequest) => Promise<void>
  /** Why the project of the last run is not open. */
  startupErrorMessage?: string
  onRetryStartup: () => Promise<void>
}

function errorText(error: unknown): string {
  // An `Error` with an empty message gets the general text too, so the alert is not left blank.
  return (error instanceof Error && error.message) || 'Unable to open project.'
}

/** What the window shows while no project is open: the known ones, and the ways to another. */
export function HomePage({ onRetryStartup, onWorkspaceReady, startupErrorMessage }: HomePageProps) {
  // `undefined` shows the skeleton, `null` the notice that the projects could not be read, and an
  // empty list neither search nor rows.
  const projects = useProjects()
  const [query, setQuery] = useState('')
  // The dialog for a new project calls `onWorkspaceReady` directly and not through `run`, so
  // `busy` and `failure` don't reflect it.
  const [creating, setCreating] = useState(false)
  /** The project, or the button, that is at work. */
  const [busy, setBusy] = useState<string>()
  // `retry` holds the work that failed, so the button repeats that work and not whatever was
  // clicked last.
  const [failure, setFailure] = useState<{ message: string; retry: () => void }>()
  const retryStartup = () => void run('startup', onRetryStartup)
  // A failure on this page takes precedence over the startup message. As `run` clears the failure
  // first, the startup message can show again while the work goes on.
  const shown = failure ?? (startupErrorMessage && { message: startupErrorMessage, retry: retryStartup })

  // The id is a project's id, or "startup" or "folder", and is compared with `busy` to mark the
  // row or button at work. Errors from the work end here as state, which lets callers drop the
  // promise with `void`.
  async function run(id: string, work: () => Promise<void>, explain = errorText) {
    setBusy(id)
    setFailure(undefined)
    try {
      await work()
    } catch (error) {
      // Passes on the same `explain`, so a second failure is worded like the first.
      setFailure({ message: explain(error), retry: () => void run(id, work, explain) })
    } finally {
      // Runs after success and failure alike. Otherwise the alert's Retry button would stay
      // disabled.
      setBusy(undefined)
    }
  }

  // Doesn't ask for `available`: a row marked as missing can still be tried, and a failure is then
  // explained with the project's title.
  function openRecent({ id, title, workspacePath }: ProjectRecord) {
    if (!workspacePath) return
    void run(
      id,
      () => onWorkspaceReady({ projectId: id, rootPath: workspacePath }),
      error => projectUnavailableMessage(title, projectUnavailableReason(error)),
    )
  }

  function openFolder() {
    // Lives outside the work, so a retry finds the folder already chosen and doesn't ask again.
    // Each click on the button starts with a fresh `null` and does ask.
    let rootPath: string | null = null
    void run('folder', async () => {
      // Trying again means the same folder.
      rootPath ??= await ipc.client.workspace.chooseWorkspaceFolder()
      // Without a folder the work ends quietly, with no failure shown.
      if (rootPath !== null) await onWorkspaceReady({ rootPath })
    })
  }

  // Normalized like the titles and paths below, so that both sides compare alike. An empty search
  // keeps every project.
  const search = normalizeGlobalSearchText(query).trim()
  // Title and path are searched as one text, and the line break keeps the end of one from running
  // into the start of the other. `found` stays undefined until there is a list.
  const found = projects?.filter(({ title, workspacePath = '' }) =>
    normalizeGlobalSearchText(`${title}\n${workspacePath}`).includes(search),
  )

  return (
    <section aria-label="Home" className="flex min-h-0 flex-1 flex-col">
      <div className="draglayer h-(--workspace-header-height) shrink-0" />
      <div className="flex min-h-0 flex-1 justify-center overflow-y-auto px-8">
        {/* From a fixed line: centred, it would jump with every letter of a search. */}
        <div className="mt-[min(14vh,8rem)] flex h-fit w-full max-w-lg flex-col pb-8">
          <BrandLogo aria-hidden className="mb-4 h-7 self-start" />
          <h1 className="font-semibold text-2xl">Open a project</h1>
          <p className="mt-1 text-muted-foreground">
            A project is a folder of yours. Corvana keeps its own data in it and leaves your files as they
            are.
          </p>
          {shown && (
            <Alert className="mt-4 flex items-center gap-3" variant="destructive">
              <AlertDescription className="min-w-0 flex-1">{shown.message}</AlertDescription>
              <Button disabled={busy !== undefined} size="sm" variant="outline" onClick={shown.retry}>
                Retry
              </Button>
            </Alert>
          )}
          <div className="mt-5 flex gap-2">
            <Button size="lg" onClick={() => setCreating(true)}>
              <PlusIcon />
              New project
            </Button>
            <Button disabled={busy === 'folder'} size="lg" variant="outline" onClick={openFolder}>
              <FolderOpenIcon />
              Open project
            </Button>
          </div>

          {projects === null && (
            <div className="mt-6 flex items-center gap-3 text-muted-foreground">
              Your recent projects could not be read.
              <Button size="sm" variant="outline" onClick={() => void reloadProjects()}>
                Retry
              </Button>
            </div>
          )}
          {projects === undefined && <Skeleton className="mt-6 h-40" />}
          {projects && projects.length > 0 && (
            <>
              <div className="relative mt-6">
                <SearchIcon className="pointer-events-none absolute top-1.5 left-2 size-4 text-muted-foreground" />
                <Input
                  aria-label="Search projects"
                  className="pl-8"
                  placeholder="Search projects"
                  type="search"
                  value={query}
                  onChange={event => setQuery(event.target.value)}
                />
              </div>
              <ul aria-label="Recent projects" className="-mx-2 mt-2 flex flex-col gap-px">
                {found?.map(project => (
                  <li key={project.id}>
                    <ProjectRow
                      isOpening={busy === project.id}
                      project={project}
                      onOpen={() => openRecent(project)}
                    />
                  </li>
                ))}
              </ul>
              {found?.length === 0 && (
                <p className="px-2 py-3 text-muted-foreground">No project matches “{query.trim()}”.</p>
              )}
            </>
          )}
        </div>
      </div>
      <NewProjectDialog open={creating} onCreated={onWorkspaceReady} onOpenChange={setCreating} />
    </section>
  )
}

/**
 * One recent project as a button across the full width. The spinner takes the folder's place while
 * this project opens, and the note at the end tells why its folder can't be used.
 */
function ProjectRow({
  isOpening,
  onOpen,
  project,
}: {
  isOpening: boolean
  onOpen: () => void
  project: ProjectRecord
}) {
  const { available, title, unavailableReason, workspacePath = '' } = project
  // Only the leading part is cut short when space runs out, so the end of a long path stays
  // readable.
  const { leading, trailing } = splitPathForDisplay(workspacePath)
  // Shown only when `available` is exactly `false`; a project without that value gets no note.
  const missing = unavailableReason ? 'No permission' : 'Folder not found'
  return (
    <button
      type="button"
      className="focus-ring-inset flex w-full min-w-0 items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent"
      title={workspacePath}
      onClick={onOpen}
    >
      {isOpening ? <Spinner /> : <FolderIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />}
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{title}</span>
        <span className="flex min-w-0 text-muted-foreground text-xs">
          <span className="truncate">{leading}</span>
          <span className="shrink-0">{trailing}</span>
        </span>
      </span>
      {available === false && <span className="shrink-0 text-destructive text-xs">{missing}</span>}
    </button>
  )
}
