/*
 * Shows the open workspace, with ways to rename and remove it, and lists the other known
 * workspaces with a button to switch to each usable one. The open folder comes from the workspace
 * store and the project records from the projects store; the page joins the two by project id.
 * Removal state lives in a hook at page level, because its error and dialog are drawn outside the
 * card that asks for it, while the rename state belongs to the card itself.
 */
import { useNavigate } from '@tanstack/react-router'
import { ArrowRightIcon, PencilIcon, PlusIcon, Trash2Icon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { errorMessage } from '../../shared/error-message.ts'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'
import { RemoveWorkspaceDialog } from '../sidebar/RemoveWorkspaceDialog.tsx'
import { InlineRenameInput } from '../surface/InlineRenameInput.tsx'
import { switchProject, workspaceName } from '../workspace/open-project.ts'
import {
  projectUnavailableMessage,
  projectUnavailableReason,
  renameProjectTitle,
} from '../workspace/project-client.ts'
import { reloadProjects, useProjects } from '../workspace/projects-store.ts'
import { removeWorkspaceAndContinue, replacementWorkspaces } from '../workspace/remove-workspace.ts'
import { returnToWorkspace, showCanvas } from '../workspace/workspace-route.ts'
import { type OpenWorkspace, useWorkspace } from '../workspace/workspace-store.ts'
import { SettingsHeader, SettingsSection } from './SettingsRow.tsx'

/**
 * The click handler doesn't wait for the call, so a rejection is caught here: it is logged and the
 * user gets a toast.
 */
function openNewWorkspaceDialog() {
  window.browser.openNewWorkspaceDialog().catch(error => {
    console.warn('Failed to open the new workspace window.', error)
    toast.error('Could not open the window for a new workspace. Please try again.')
  })
}

/** The open workspace and the others that Corvana knows. */
export function WorkspaceSettingsPage() {
  const projects = useProjects()
  // The comparison looks at id and path alone, so other changes to the open workspace count as no
  // change for this page.
  const workspace = useWorkspace(selectOpen, isSameFolder)
  // Stays undefined while the list is loading, when no workspace is open, and when the open one
  // isn't in the list. The card then shows the folder without rename or removal.
  const project = projects?.find(({ id }) => id === workspace?.projectId)
  const removal = useRemoval(project, replacementWorkspaces(projects ?? [], project?.id))
  // A folder may have gone since the list was read.
  useEffect(() => void reloadProjects(), [])
  // Undefined means not known yet, while a null workspace means that none is open. The two must
  // stay apart, since null leads to the “No workspace selected” text below.
  const isLoading = projects === undefined || workspace === undefined
  return (
    <>
      <SettingsHeader title="Workspace">
        <Button variant="outline" onClick={openNewWorkspaceDialog}>
          <PlusIcon />
          New workspace
        </Button>
      </SettingsHeader>
      <SettingsSection heading="Current workspace">
        {isLoading && <p className="px-4 py-3.5 text-muted-foreground">Loading workspace…</p>}
        {!isLoading && workspace && (
          <CurrentWorkspaceCard
            key={workspace.projectId}
            isRemoving={removal.isRunning}
            project={project}
            workspace={workspace}
            onRequestRemove={removal.ask}
          />
        )}
        {!isLoading && !workspace && (
          <div className="px-4 py-3.5">
            <p className="font-medium">No workspace selected</p>
            <p className="text-muted-foreground text-xs">
              Open a workspace from the app to see its settings.
            </p>
          </div>
        )}
      </SettingsSection>
      <p aria-live="polite" className="-mt-5 mb-5 px-1 text-destructive empty:hidden">
        {removal.error}
      </p>
      <OtherWorkspacesList currentProjectId={workspace?.projectId} projects={projects ?? []} />
      {removal.dialog}
    </>
  )
}

/**
 * The part of the open workspace that this page reads. Whoever reads another field here must
 * extend isSameFolder too, or changes to that field may go unnoticed.
 */
type Folder = Pick<OpenWorkspace, 'projectId' | 'rootPath'>
const selectOpen = (workspace: Folder | null | undefined) => workspace
/**
 * The first test covers null against null and undefined against undefined. Null against undefined
 * is a difference, so the step from loading to “none open” is seen. The same project at another
 * path is a difference as well.
 */
const isSameFolder = (a: Folder | null | undefined, b: Folder | null | undefined) =>
  a === b || (a?.projectId !== undefined && a.projectId === b?.projectId && a.rootPath === b.rootPath)

/** Removing the open workspace, with the question before it and the way on after it. */
function useRemoval(project: ProjectRecord | undefined, replacements: readonly ProjectRecord[]) {
  const navigate = useNavigate()
  const [isOpen, setOpen] = useState(false)
  const [isRunning, setRunning] = useState(false)
  const [error, setError] = useState<string>()
  // Used for the text of the question alone. The removal gets the whole list, so that it can go on
  // to a later candidate when the first can't be opened.
  const [next] = replacements
  // The text stays while the dialog fades out.
  const [detail, setDetail] = useState('')

  async function remove() {
    // Does nothing without a project that has a folder path, or while a removal is already
    // running.
    if (!project?.workspacePath || isRunning) return
    setRunning(true)
    setError(undefined)
    try {
      const removal = await removeWorkspaceAndContinue({
        projectId: project.id,
        replacements,
        rootPath: project.workspacePath,
      })
      // Ends quietly, with no error and no navigation. The finally block still runs on this and
      // the other early return, so the Remove button is enabled again.
      if (removal.kind === 'unsaved') return
      // There is no workspace to continue in, so the user is taken to the flow that creates one.
      if (removal.kind === 'create-workspace') {
        await navigate({ to: '/onboarding', search: { entry: 'create-workspace' } })
        return
      }
      // Explains the first skipped workspace and no others: if B and C were skipped and D was
      // opened, the toast names D in its title and B in its description.
      const [skipped] = removal.skipped
      if (skipped) {
        const reason = projectUnavailableReason(skipped.error)
        toast.warning(`Continued in “${removal.project.title}”.`, {
          description: projectUnavailableMessage(skipped.project.title, reason),
        })
      }
      showCanvas(removal.workspace.search)
      await returnToWorkspace()
    } catch (failure) {
      console.warn('Failed to remove the workspace.', failure)
      // Shown on the page under the card, and cleared when the user asks again or a new removal
      // starts.
      setError(errorMessage(failure, 'Could not remove this workspace. Please try again.'))
    } finally {
      setRunning(false)
    }
  }

  return {
    error,
    isRunning,
    // Fixes the text at the moment of the click. If the list changes while the dialog is open, the
    // wording stays, whereas the removal uses the replacements of the latest render.
    ask() {
      setError(undefined)
      setDetail(
        next
          ? `Corvana will continue in ${next.title}. The folder and its Corvana data stay on disk, and adding the folder again brings this workspace back.`
          : 'No other workspace is available, so Corvana will continue in the workspace creation flow. The folder and its Corvana data stay on disk.',
      )
      setOpen(true)
    },
    dialog: (
      <RemoveWorkspaceDialog
        deleting={isRunning}
        detail={detail}
        open={isOpen}
        onConfirm={() => void remove()}
        onOpenChange={setOpen}
      />
    ),
  }
}

/**
 * The removal belongs to the page, so the card gets only its running flag and the callback that
 * opens the question.
 */
interface CurrentWorkspaceCardProps {
  isRemoving: boolean
  onRequestRemove: () => void
  /** Absent when the list of projects can't be read. */
  project: ProjectRecord | undefined
  workspace: Folder
}

/**
 * The page keys this card by project id. Switching to another workspace therefore mounts a new
 * card, and a rename begun for the old one isn't carried over.
 */
function CurrentWorkspaceCard({
  isRemoving,
  onRequestRemove,
  project,
  workspace,
}: CurrentWorkspaceCardProps) {
  const rename = useWorkspaceRename(project)
  // An empty title falls back to the workspace's own name, just like a missing project; that is
  // why this is || and not ??.
  const title = project?.title || workspaceName(workspace)
  return (
    <div className="group/row flex min-h-14 items-center gap-6 px-4 py-2.5">
      <div className="min-w-0 flex-1">
        <div className="flex font-medium">
          {rename.isRenaming ? (
            <InlineRenameInput
              ariaLabel="Workspace name"
              cancelOnEmptyBlur
              commitEmpty
              error={rename.error}
              maxLength={200}
              pending={rename.isSaving}
              value={title}
              onCancel={rename.cancel}
              onCommit={rename.commit}
            />
          ) : (
            <WorkspaceNameButton title={title} onBeginRename={project && rename.begin} />
          )}
        </div>
        <p className="truncate text-muted-foreground text-xs" title={workspace.rootPath}>
          {workspace.rootPath}
        </p>
        <p aria-live="polite" className="text-destructive text-xs empty:hidden">
          {rename.error}
        </p>
      </div>
      {project && (
        <Button
          className="text-destructive hover:text-destructive"
          disabled={isRemoving}
          variant="outline"
          onClick={onRequestRemove}
        >
          <Trash2Icon />
          Remove
        </Button>
      )}
    </div>
  )
}

function WorkspaceNameButton({ onBeginRename, title }: { onBeginRename?: () => void; title: string }) {
  // Without a project record there is no id to rename by, so the name is plain text rather than a
  // button.
  if (!onBeginRename) return <span className="truncate">{title}</span>
  return (
    <button
      type="button"
      aria-label={`Rename ${title}`}
      className="group/name focus-ring flex min-w-0 items-center gap-1.5 rounded-sm"
      title="Rename workspace"
      onClick={onBeginRename}
    >
      <span className="truncate">{title}</span>
      <PencilIcon
        aria-hidden
        className="size-3.5 shrink-0 text-muted-foreground opacity-0 group-focus-visible/name:opacity-100 group-hover/row:opacity-100"
      />
    </button>
  )
}

/**
 * Holds the state of renaming in place. begin opens the input and cancel closes it; commit closes
 * it after success but leaves it open with an error after a failure, so the user can try again.
 */
function useWorkspaceRename(project: ProjectRecord | undefined) {
  const [isRenaming, setRenaming] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const [error, setError] = useState<string>()

  // Clears the error along with the input, so that an old failure doesn't show up the next time
  // renaming begins.
  function end() {
    setError(undefined)
    setRenaming(false)
  }

  return {
    error,
    isRenaming,
    isSaving,
    begin: () => setRenaming(true),
    cancel: end,
    async commit(title: string) {
      // A second commit while the first is being saved is ignored, so one edit doesn't send two
      // requests.
      if (!project || isSaving) return
      // An empty title counts as leaving the name alone, the same as an unchanged one: “Atlas”
      // committed over “Atlas” closes the input without a request.
      if (title === '' || title === project.title) {
        end()
        return
      }
      setSaving(true)
      setError(undefined)
      try {
        await renameProjectTitle(project.id, title)
        // Reached only when the rename went through; a rejection jumps past it and the input stays
        // open.
        end()
      } catch (failure) {
        console.warn('Failed to rename the workspace.', failure)
        setError(errorMessage(failure, 'Could not rename this workspace. Please try again.'))
      } finally {
        setSaving(false)
      }
    },
  }
}

function OtherWorkspacesList({
  currentProjectId,
  projects,
}: {
  currentProjectId: string | undefined
  projects: readonly ProjectRecord[]
}) {
  // With no open workspace the id is undefined and matches no project, so the whole list is shown.
  const others = projects.filter(({ id }) => id !== currentProjectId)
  return (
    <SettingsSection heading="Other workspaces">
      {others.length === 0 && <p className="px-4 py-3.5 text-muted-foreground">No other workspaces yet.</p>}
      {others.map(project => (
        <OtherWorkspaceRow key={project.id} project={project} />
      ))}
    </SettingsSection>
  )
}

/**
 * A row offers either the switch button or a short reason why there is none. The longer
 * explanation appears as a tooltip, and only for a folder that may not be read.
 */
function OtherWorkspaceRow({ project }: { project: ProjectRecord }) {
  const { available, title, unavailableReason, workspacePath } = project
  // An empty path gets the substitute text as well as a missing one.
  const path = workspacePath || 'Workspace folder unavailable'
  const isForbidden = unavailableReason === 'permission-denied'
  // Only an explicit false marks a project as unavailable. A record without that flag can be
  // switched to as long as it has a path; without a path it can't, whatever the flag says.
  return (
    <div className="flex min-h-14 items-center gap-6 px-4 py-2.5">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium" title={title}>
          {title}
        </p>
        <p className="truncate text-muted-foreground text-xs" title={path}>
          {path}
        </p>
      </div>
      {available === false || !workspacePath ? (
        <span
          className="text-muted-foreground text-xs"
          title={isForbidden ? projectUnavailableMessage(title, 'permission-denied') : undefined}
        >
          {isForbidden ? 'No access' : 'Unavailable'}
        </span>
      ) : (
        <Button
          aria-label={`Switch to ${title}`}
          size="icon"
          title={`Switch to ${title}`}
          variant="ghost"
          onClick={() => void switchProject(project)}
        >
          <ArrowRightIcon />
        </Button>
      )}
    </div>
  )
}
