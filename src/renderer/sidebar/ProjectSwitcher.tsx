/*
 * Shows the open project's name on a button whose menu leads to a saved project, a new one or a
 * folder on disk. The saved projects come from `useProjects`, and the one whose id matches the
 * workspace gives the name and gets the check mark. Each choice is handed to the functions of
 * `open-project.ts`. The only state kept here is whether the dialog for a new project is open.
 */
import { CheckIcon, ChevronsUpDownIcon, FolderOpenIcon, PlusIcon } from 'lucide-react'
import { useState } from 'react'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { toast } from '../controls/toast.tsx'
import { NewProjectDialog } from '../shell/NewProjectDialog.tsx'
import {
  chooseAndOpenWorkspace,
  openAndShowWorkspace,
  switchProject,
  workspaceName,
} from '../shell/open-project.ts'
import { useProjects } from '../shell/projects-store.ts'
import type { OpenWorkspace } from '../shell/workspace-store.ts'
import { sidebarRowClass } from './sidebar-row.ts'

/** The open project's name, and the way to another one. */
export function ProjectSwitcher({ workspace }: { workspace: OpenWorkspace }) {
  // Can be undefined, hence the optional chaining below. The menu then shows the same disabled
  // line as for an empty list.
  const projects = useProjects()
  // The dialog stands beside the menu and not in its content, so it doesn't go away with the menu
  // that opened it.
  const [creating, setCreating] = useState(false)
  // The menu later compares its entries with this very object. That works because both come from
  // the same array.
  const current = projects?.find(project => project.id === workspace.projectId)
  // `||` lets an empty title fall back to the workspace's name too, where `??` would keep it. The
  // badge spreads the title into code points before taking the first, so an emoji at the start
  // isn't cut in half.
  const title = current?.title || workspaceName(workspace)

  // The menu doesn't wait for the promise, so a failure has to be caught here to reach the user.
  // The toast is described by the error's message only if an Error was thrown.
  function openFolder() {
    chooseAndOpenWorkspace().catch(error => {
      toast.error('The folder could not be opened', { description: error instanceof Error && error.message })
    })
  }

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <button
            type="button"
            aria-label={`切换工作区：${title}`}
            className={cn(sidebarRowClass, 'data-[state=open]:bg-sidebar-foreground/5')}
            title={workspace.rootPath}
          >
            <span
              aria-hidden
              className="flex size-5 shrink-0 items-center justify-center rounded-md bg-sidebar-primary font-semibold text-2xs text-sidebar-primary-foreground uppercase"
            >
              {[...title][0]}
            </span>
            <span className="min-w-0 flex-1 truncate">{title}</span>
            <ChevronsUpDownIcon aria-hidden className="size-3.5 text-muted-foreground" />
          </button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="w-64" side="top">
          <DropdownMenuLabel>Projects</DropdownMenuLabel>
          <div className="scrollbar-thin max-h-80 overflow-y-auto">
            {projects?.map(project => (
              <ProjectItem key={project.id} isCurrent={project === current} project={project} />
            ))}
            {!projects?.length && <DropdownMenuItem disabled>No saved workspaces</DropdownMenuItem>}
          </div>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => setCreating(true)}>
            <PlusIcon />
            New project
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={openFolder}>
            <FolderOpenIcon />
            Open project…
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <NewProjectDialog open={creating} onCreated={openAndShowWorkspace} onOpenChange={setCreating} />
    </>
  )
}

/**
 * The tooltip gives the path, which tells projects with the same title apart, or the title when
 * there is no path. The entry of the current project can be chosen like the others and calls
 * `switchProject` too.
 */
function ProjectItem({ isCurrent, project }: { isCurrent: boolean; project: ProjectRecord }) {
  return (
    <DropdownMenuItem
      title={project.workspacePath || project.title}
      onSelect={() => void switchProject(project)}
    >
      <span className="min-w-0 flex-1 truncate">{project.title}</span>
      {isCurrent && <CheckIcon aria-label="Current project" />}
    </DropdownMenuItem>
  )
}
