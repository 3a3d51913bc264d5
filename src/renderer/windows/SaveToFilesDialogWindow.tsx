/*
 * Turns a draft or a session asset into a file under a chosen name, either in a project folder or
 * at a place outside the project. The request supplies the suggested name, and useSaveLocation
 * supplies the folder tree and the current choice. Both ways of saving go through `run`, which
 * shares one busy state and one error line. LocationSection shows the folders and can create a new
 * one inside the chosen folder.
 */
import { FolderPlusIcon } from 'lucide-react'
import { type KeyboardEvent, useMemo, useState } from 'react'
import { errorMessage } from '../../shared/error-message.ts'
import { taskKindForFileType } from '../../shared/tasks/task-kinds.ts'
import type { SaveToFilesRequest } from '../../shared/window-records.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { trackContentActionFailed } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { collectUsageData } from '../base/usage-data.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../controls/dialog.tsx'
import { Input } from '../controls/input.tsx'
import { InputGroup, InputGroupText } from '../controls/input-group.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { InlineRenameInput } from '../surface/InlineRenameInput.tsx'
import { FileTreeRows, FileTreeSkeleton, type TreeRow, treeKeyAction, visibleRows } from './FileTreeRows.tsx'
import { findEntry, useSaveLocation } from './save-location.ts'
import { saveNameOf } from './save-name.ts'
import {
  closing,
  unanswered,
  useEarlyKeys,
  useHeightReport,
  useTransparentPage,
  useWindowRequest,
  windowDialogClass,
} from './window-page.ts'

const { browser } = window

// Runs once when the module is loaded, not with each request.
collectUsageData()

/** Asks under which name and where a draft becomes a file. */
export function SaveToFilesDialogWindow() {
  useTransparentPage()
  useEarlyKeys()
  const taken = useWindowRequest(browser.onSaveToFilesDialogOpen, browser.getSaveToFilesDialogRequest)
  // The key gives each new request a dialog with fresh state.
  return taken ? <SaveToFilesDialog key={taken.key} request={taken.request} /> : null
}

function SaveToFilesDialog({ request }: { request: SaveToFilesRequest }) {
  const { fileType, projectId, tabId } = request
  // The extension is shown beside the input and isn't part of the editable name.
  const initial = useMemo(() => saveNameOf(request), [request])
  const [name, setName] = useState(initial.name)
  const [error, setError] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  // The hook gets setError, so a message it sets takes the place of the guidance in the
  // description.
  const location = useSaveLocation(setError)
  const heightRef = useHeightReport(browser.resizeSaveToFilesDialog)
  const { root } = location
  // It may have gone since it was chosen.
  const folder = findEntry(root, location.folder)?.path
  // A name made only of spaces doesn't count.
  const isNamed = name.trim() !== ''
  const canSave = isNamed && folder !== undefined && !isSaving

  // Cancel and the dialog's own wish to close both end here, and neither has an effect while a
  // save is running.
  function close() {
    if (!isSaving) unanswered(closing(browser.closeSaveToFilesDialog()))
  }

  // Clears the old error, runs the work and shows a failure in the description. The busy state
  // ends either way, so the user can try again after a failure.
  async function run(work: () => Promise<void>, fallback: string) {
    setSaving(true)
    setError(undefined)
    try {
      await closing(work())
    } catch (failure) {
      setError(errorMessage(failure, fallback))
    } finally {
      setSaving(false)
    }
  }

  function save() {
    // Enter in the name field calls this directly, past the disabled Save button, so the check has
    // to be repeated here.
    if (!canSave) return
    const target = { directoryPath: folder, name, projectId, tabId }
    void run(async () => {
      // A session asset is promoted without a file type, while a draft needs one. The window is
      // told of completion only after the file exists, because it is given the resulting path.
      const { filePath } =
        fileType === 'session-asset'
          ? await ipc.client.workspace.promoteWorkspaceSessionAsset(target)
          : await ipc.client.workspace.promoteWorkspaceDraft({ ...target, fileType })
      await browser.completeSaveToFilesDialog({ filePath })
    }, "Couldn't save this draft to Files. Please try again.")
  }

  // Needs a name but no project folder. The early return also narrows `fileType` to the kinds of
  // draft for the code below.
  function saveElsewhere() {
    if (fileType === 'session-asset') return
    void run(async () => {
      try {
        await browser.saveDraftOutsideProject({ name })
      } catch (failure) {
        // The event uses the spelling multi_table, and other kinds go through unchanged.
        const kind = taskKindForFileType(fileType)
        trackContentActionFailed('export', kind === 'multi-table' ? 'multi_table' : kind, failure)
        // Thrown on so that `run` still shows the failure to the user.
        throw failure
      }
    }, "Couldn't save this draft. Please try again.")
  }

  const guidance = folder
    ? 'Give this draft a name and choose where it belongs in your project.'
    : 'Choose a folder to save into.'
  // Tooltip of the disabled Save button. If both folder and name are missing, the folder is asked
  // for first.
  const obstacle = folder ? 'Enter a file name.' : 'Choose a folder in Location first.'
  return (
    <Dialog open onOpenChange={open => !open && close()}>
      <DialogContent
        ref={heightRef}
        showOverlay={false}
        className={cn(windowDialogClass, 'h-fit max-h-none min-h-full')}
      >
        <DialogHeader>
          <DialogTitle>Save to Files</DialogTitle>
          <DialogDescription
            role={error ? 'alert' : undefined}
            className={error ? 'text-destructive' : undefined}
          >
            {error ?? guidance}
          </DialogDescription>
        </DialogHeader>
        <InputGroup>
          <Input
            autoFocus
            aria-invalid={error !== undefined}
            aria-label="File name"
            placeholder="File name"
            value={name}
            onChange={event => setName(event.target.value)}
            // Whoever wants another name just types it. One that he has begun stays when he comes back from another window.
            onFocus={event => {
              if (name === initial.name) event.target.select()
            }}
            onKeyDown={event => {
              // During text composition, Enter confirms the composed characters and must not save.
              if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
              event.preventDefault()
              save()
            }}
          />
          {initial.extension && <InputGroupText className="pr-2">{initial.extension}</InputGroupText>}
        </InputGroup>
        <LocationSection folder={folder} isSaving={isSaving} location={location} root={root} />
        <DialogFooter className="mt-auto">
          {fileType !== 'session-asset' && (
            <Button
              className="mr-auto px-0"
              disabled={isSaving || !isNamed}
              variant="link"
              onClick={saveElsewhere}
            >
              Save to Another Location
            </Button>
          )}
          <Button disabled={isSaving} variant="outline" onClick={close}>
            Cancel
          </Button>
          {/* A button that can't be pressed shows no tooltip of its own. */}
          <span title={canSave || isSaving ? undefined : obstacle}>
            <Button aria-label="Save" disabled={!canSave} onClick={save}>
              {isSaving && <Spinner aria-hidden />}
              {isSaving ? 'Saving' : 'Save'}
            </Button>
          </span>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * File names can't contain a NUL character, so this path can't collide with a real folder's.
 */
const NEW_FOLDER_PATH = '\0new'

/**
 * Shows the project's folders and the field for naming a new one. While naming, a temporary row
 * holding the input is placed directly below the chosen folder. It lives only in `shownRows`, and
 * `rows` stays the list of real folders.
 */
function LocationSection({
  folder,
  isSaving,
  location,
  root,
}: {
  folder: string | undefined
  isSaving: boolean
  location: ReturnType<typeof useSaveLocation>
  root: WorkspaceTreeEntry | undefined
}) {
  const [isNaming, setNaming] = useState(false)
  const [isCreating, setCreating] = useState(false)
  const [nameError, setNameError] = useState<string>()

  function endNaming() {
    setNaming(false)
    setNameError(undefined)
  }

  // createFolder reports failure through its result: undefined means success and ends the naming,
  // while a message is shown at the field, which stays open for another try.
  async function create(name: string) {
    setCreating(true)
    const failure = await location.createFolder(name)
    setCreating(false)
    if (failure === undefined) endNaming()
    else setNameError(failure)
  }

  // The root is passed as a row of its own, so it can be chosen too. Files are filtered out
  // afterwards. The memo sees a change in `opened` only if the set is a new object.
  const rows = useMemo(() => {
    if (!root) return []
    const found = visibleRows([root], path => location.opened.has(path)).filter(
      ({ entry }) => entry.kind === 'directory',
    )
    return found
  }, [location.opened, root])
  const activeIndex = rows.findIndex(({ entry }) => entry.path === folder)
  // With the chosen folder at index 2 and level 1, the field goes to index 3 at level 2. Since it
  // comes after the chosen row, `activeIndex` holds for both lists.
  const shownRows: readonly TreeRow[] = isNaming
    ? rows.toSpliced(activeIndex + 1, 0, {
        entry: { kind: 'directory', name: '', path: NEW_FOLDER_PATH },
        field: (
          <InlineRenameInput
            ariaLabel="Folder name"
            cancelOnEmptyBlur
            error={nameError}
            pending={isCreating}
            placeholder="Folder name"
            value=""
            onCancel={endNaming}
            onCommit={name => void create(name)}
            onDraft={() => setNameError(undefined)}
          />
        ),
        isOpen: false,
        level: (rows[activeIndex]?.level ?? 0) + 1,
      })
    : rows

  function handleKey(event: KeyboardEvent) {
    const action = treeKeyAction(event.key, rows, activeIndex)
    // Returning before preventDefault leaves the keys to the name field while the user is typing
    // there.
    if (!action || isNaming) return
    event.preventDefault()
    if ('toggle' in action) location.toggle(action.toggle)
    else location.choose(rows[action.goTo]?.entry.path)
  }

  return (
    <section aria-label="Location" className="flex flex-col gap-1.5">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Location</h3>
        <Button
          disabled={isSaving || folder === undefined || isNaming}
          size="sm"
          variant="ghost"
          onClick={() => {
            if (folder === undefined) return
            // Opened first, so that the folder's subfolders are visible below the new field.
            location.open(folder)
            setNaming(true)
          }}
        >
          <FolderPlusIcon />
          New Folder
        </Button>
      </div>
      <div className="h-60 overflow-hidden rounded-lg border">
        {root ? (
          <FileTreeRows
            aria-label="Project folders"
            activeIndex={activeIndex}
            className="h-full py-1"
            rows={shownRows}
            selected={new Set(folder === undefined ? [] : [folder])}
            onKeyDown={handleKey}
            onRowClick={(_, index) => location.choose(shownRows[index]?.entry.path)}
            onToggle={location.toggle}
          />
        ) : (
          <FileTreeSkeleton />
        )}
      </div>
    </section>
  )
}
