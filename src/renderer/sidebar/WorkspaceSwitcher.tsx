import { useNavigate } from '@tanstack/react-router'
import { CheckIcon, ChevronsUpDownIcon, PlusIcon, SettingsIcon, XIcon } from 'lucide-react'
import { type SyntheticEvent, useState } from 'react'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { logFailure } from '../base/log-failure.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { toast } from '../controls/toast.tsx'
import { InlineRenameInput } from '../surface/InlineRenameInput.tsx'
import { removeProject, switchProject, workspaceName } from '../workspace/open-project.ts'
import { renameProjectTitle, splitPathForDisplay } from '../workspace/project-client.ts'
import { useProjects } from '../workspace/projects-store.ts'
import type { OpenWorkspace } from '../workspace/workspace-store.ts'
import { RemoveWorkspaceDialog } from './RemoveWorkspaceDialog.tsx'
import { sidebarMutedClass, sidebarRowClass } from './sidebar-row.ts'

/** The open workspace's name, the way to another one, and the way to the settings. */
export function WorkspaceSwitcher({ workspace }: { workspace: OpenWorkspace }) {
  const projects = useProjects()
  const navigate = useNavigate()
  const [isOpen, setOpen] = useState(false)
  const [isRenaming, setRenaming] = useState(false)
  const [removing, setRemoving] = useState<ProjectRecord>()
  const current = projects?.find(project => project.id === workspace.projectId)
  const title = current?.title || workspaceName(workspace)

  function rename(text: string) {
    setRenaming(false)
    if (!current || text === '' || text === current.title) return
    renameProjectTitle(current.id, text).catch(error => {
      console.warn('Failed to rename the workspace.', error)
      toast.error('Could not rename this workspace. Please try again.')
    })
  }

  if (isRenaming && current) {
    return (
      <div className={cn(sidebarRowClass, 'h-9 ring-1 ring-border')}>
        <InlineRenameInput
          ariaLabel="重命名项目"
          commitEmpty
          maxLength={200}
          value={current.title}
          onCancel={() => setRenaming(false)}
          onCommit={rename}
        />
      </div>
    )
  }
  return (
    <div className="flex items-center gap-1">
      {/* Not modal: the second press of a double click has to reach the button. */}
      <DropdownMenu modal={false} open={isOpen} onOpenChange={setOpen}>
        <DropdownMenuTrigger asChild>
          <button
            type="button"
            aria-label={`切换工作区：${title}`}
            className={cn(sidebarRowClass, 'h-9 data-[state=open]:bg-sidebar-foreground/5')}
            title={workspace.rootPath}
            onDoubleClick={() => {
              setOpen(false)
              setRenaming(true)
            }}
          >
            <span
              aria-hidden
              // As text it would be one of the words on the button.
              data-initial={[...title][0]}
              className="flex size-5 shrink-0 items-center justify-center rounded-md bg-sidebar-primary font-semibold text-2xs text-sidebar-primary-foreground uppercase before:content-[attr(data-initial)]"
            />
            <span className="min-w-0 flex-1 truncate">{title}</span>
            <ChevronsUpDownIcon aria-hidden className={cn(sidebarMutedClass, 'size-3.5')} />
          </button>
        </DropdownMenuTrigger>
        <DropdownMenuContent
          align="start"
          className="w-[calc(var(--radix-dropdown-menu-trigger-width)+2.25rem)] max-w-[calc(100vw-1rem)]"
          side="top"
        >
          <MenuHeader
            path={workspace.rootPath}
            title={title}
            onOpenSettings={() => {
              setOpen(false)
              const opened = navigate({ to: '/settings', search: { category: 'workspace' } })
              logFailure('Failed to open workspace settings.', opened)
            }}
          />
          <DropdownMenuSeparator />
          <DropdownMenuGroup aria-label="工作区列表" className="max-h-80 overflow-y-auto">
            {projects?.map(project => (
              <WorkspaceItem
                key={project.id}
                isCurrent={project === current}
                project={project}
                onRemove={() => {
                  setOpen(false)
                  setRemoving(project)
                }}
              />
            ))}
            {!projects?.length && <DropdownMenuItem disabled>No saved workspaces</DropdownMenuItem>}
          </DropdownMenuGroup>
          <DropdownMenuSeparator />
          <DropdownMenuItem
            onSelect={() =>
              logFailure('Failed to open the new workspace window.', window.browser.openNewWorkspaceDialog())
            }
          >
            <PlusIcon />
            New workspace
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Button
        aria-label="打开设置"
        className="text-(--dez-shell-label-color)"
        size="icon-lg"
        title="Settings"
        variant="ghost"
        onClick={() => logFailure('Failed to open settings.', navigate({ to: '/settings' }))}
      >
        <SettingsIcon />
      </Button>
      <RemoveWorkspaceDialog
        open={removing !== undefined}
        onConfirm={() => removing && void removeProject(removing)}
        onOpenChange={open => !open && setRemoving(undefined)}
      />
    </div>
  )
}

function MenuHeader({
  onOpenSettings,
  path,
  title,
}: {
  onOpenSettings: () => void
  path: string
  title: string
}) {
  const { leading, trailing } = splitPathForDisplay(path)
  return (
    <div className="flex items-center gap-2 py-1.5 pr-1 pl-2">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{title}</p>
        <p className="flex min-w-0 text-muted-foreground text-xs" title={path}>
          <span className="truncate">{leading}</span>
          <span className="shrink-0">{trailing}</span>
        </p>
      </div>
      {/* An item, so that the arrow keys reach it. */}
      <DropdownMenuItem
        aria-label="打开当前工作区设置"
        className="size-7 shrink-0 justify-center p-0"
        title="Workspace settings"
        onSelect={onOpenSettings}
      >
        <SettingsIcon />
      </DropdownMenuItem>
    </div>
  )
}

function WorkspaceItem({
  isCurrent,
  onRemove,
  project,
}: {
  isCurrent: boolean
  onRemove: () => void
  project: ProjectRecord
}) {
  const keepFromItem = (event: SyntheticEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <DropdownMenuItem
      className={cn('group/item', isCurrent && 'font-medium')}
      title={project.workspacePath || project.title}
      onKeyDown={event => {
        if (event.key === 'Delete' && !isCurrent) onRemove()
      }}
      onSelect={() => void switchProject(project)}
    >
      <span className="min-w-0 flex-1 truncate">{project.title}</span>
      {isCurrent ? (
        <CheckIcon aria-label="Current workspace" />
      ) : (
        <button
          type="button"
          aria-label={`删除项目 ${project.title}`}
          className="-my-1 flex size-6 items-center justify-center rounded-sm opacity-0 hover:bg-foreground/10 focus-visible:opacity-100 group-hover/item:opacity-100"
          tabIndex={-1}
          onClick={keepFromItem}
          onPointerDown={event => {
            keepFromItem(event)
            onRemove()
          }}
          onPointerUp={keepFromItem}
        >
          <XIcon />
        </button>
      )}
    </DropdownMenuItem>
  )
}
