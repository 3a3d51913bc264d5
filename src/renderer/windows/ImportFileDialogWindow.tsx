/*
 * Lets the user pick files of the open project, or files from elsewhere on disk, and hands the
 * choice out through `browser`. The window component draws nothing until a request arrives, then
 * mounts the dialog under that request's key. The dialog reads the project's file index, narrows
 * it by the search and by what can be opened, and builds the tree from the rest. Project files
 * leave as paths and files from elsewhere as File objects, both through completeImportFileDialog
 * under a different kind.
 */
import { SearchIcon } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { errorMessage } from '../../shared/error-message.ts'
import { buildFileTreeFromPaths, searchWorkspaceFiles } from '../../shared/file-search.ts'
import { canOpenFile } from '../../shared/file-types.ts'
import type { ImportFileDialogRequest } from '../../shared/window-records.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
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
import { InputGroup, InputGroupAddon } from '../controls/input-group.tsx'
import { FileTreeSkeleton } from './FileTreeRows.tsx'
import { ReadOnlyFileTree } from './ReadOnlyFileTree.tsx'
import {
  closing,
  unanswered,
  useHeightReport,
  useTransparentPage,
  useWindowRequest,
  windowDialogClass,
} from './window-page.ts'

const { browser } = window

/** Offers the files of the open project to open as Tasks. */
export function ImportFileDialogWindow() {
  useTransparentPage()
  // A request with a new key mounts a fresh dialog, so no query, selection or error carries over
  // from the one before.
  const taken = useWindowRequest(browser.onImportFileDialogOpen, browser.getImportFileDialogRequest)
  return taken ? <ImportFileDialog key={taken.key} request={taken.request} /> : null
}

/**
 * Serves both Cancel and the dialog's own wish to close. The Dialog is drawn with a fixed `open`,
 * so dismissing it is left to the window.
 */
function close() {
  unanswered(closing(browser.closeImportFileDialog()))
}

interface ProjectFiles {
  entries: WorkspaceTreeEntry[]
  rootPath: string
}

/**
 * One shared object, so `entries` keeps its identity between renders while nothing has been read,
 * and the memos that depend on it aren't recomputed.
 */
const NO_FILES: ProjectFiles = { entries: [], rootPath: '' }

async function readProjectFiles(): Promise<ProjectFiles> {
  const { rootPath } = await ipc.client.workspace.getCurrentWorkspace()
  // Ends in the effect's rejection handler, which shows a text of its own, so this message doesn't
  // reach the dialog.
  if (rootPath === null) throw new Error('No project is open.')
  return { entries: await ipc.client.workspace.readWorkspaceFileSearchIndex({ rootPath }), rootPath }
}

function ImportFileDialog({ request }: { request: ImportFileDialogRequest }) {
  // Undefined means a read is due or running, 'unreadable' means it failed, and an object means it
  // succeeded, even with no entries.
  const [files, setFiles] = useState<ProjectFiles | 'unreadable'>()
  const [error, setError] = useState<string>()
  const [query, setQuery] = useState('')
  // Holds whatever rows the tree reports, including folders and files that a later search hides.
  // Import uses `filePaths` instead.
  const [selection, setSelection] = useState<string[]>([])
  const chooser = useRef<HTMLInputElement>(null)
  const heightRef = useHeightReport(browser.resizeImportFileDialog)

  useEffect(() => {
    // Setting `files` reruns this effect, and this line stops it from reading again. Only going
    // back to undefined starts another read.
    if (files !== undefined) return
    let isCurrent = true
    readProjectFiles().then(
      read => isCurrent && setFiles(read),
      () => {
        if (!isCurrent) return
        setFiles('unreadable')
        setError("Unable to read this project's files.")
      },
    )
    // A read that settles after the dialog is gone or the effect has been rerun must not write its
    // result into the state.
    return () => {
      isCurrent = false
    }
  }, [files])

  // Clearing `files` is what triggers the new read. It also brings the skeleton back in place of
  // the Retry button.
  function readAgain() {
    setError(undefined)
    setFiles(undefined)
  }

  const { entries, rootPath } = files === 'unreadable' || files === undefined ? NO_FILES : files
  const matches = useMemo(
    () =>
      searchWorkspaceFiles(entries, query).filter(entry => canOpenFile({ ...entry, fileName: entry.name })),
    [entries, query],
  )
  const tree = useMemo(() => buildFileTreeFromPaths(matches, rootPath), [matches, rootPath])
  // Keeps only the selected paths that are still offered. With two files selected and a search
  // that matches one, Import sends one, while `selection` still holds both, so the other counts
  // again once the search offers it. Folder rows drop out here unless their path is itself among
  // the matches.
  const filePaths = useMemo(() => {
    const offered = new Set(matches.map(entry => entry.path))
    return selection.filter(path => offered.has(path))
  }, [matches, selection])

  async function importFromElsewhere(input: HTMLInputElement) {
    // Copied into an array first, because clearing the input's value also empties its file list.
    const chosen = [...(input.files ?? [])]
    // The same files can then be chosen again.
    input.value = ''
    // Nothing was chosen, so the dialog stays as it is.
    if (chosen.length === 0) return
    try {
      // Awaited inside the try so that a rejection shows up in the dialog's description.
      await browser.completeImportFileDialog({ files: chosen, kind: 'external' })
    } catch (error) {
      setError(errorMessage(error, 'Unable to read the chosen files.'))
    }
  }

  // Completes the description: a group titled "Reports" gives "open in Reports", and a missing or
  // empty title gives "open as Tasks".
  const place = request.groupTitle ? `in ${request.groupTitle}` : 'as Tasks'

  // An error takes the place of the description and is announced as an alert. While the trimmed
  // query isn't empty the tree opens its folders, so that matches deep inside are visible. The
  // hidden file input is there only to be clicked by the link button.
  return (
    <Dialog open onOpenChange={open => !open && close()}>
      <DialogContent
        ref={heightRef}
        showOverlay={false}
        className={cn(windowDialogClass, 'h-fit max-h-none min-h-full')}
      >
        <DialogHeader>
          <DialogTitle>Import file</DialogTitle>
          <DialogDescription
            role={error ? 'alert' : undefined}
            className={error ? 'text-destructive' : undefined}
          >
            {error ?? `Choose files from your project to open ${place}.`}
          </DialogDescription>
        </DialogHeader>
        <InputGroup>
          <InputGroupAddon>
            <SearchIcon aria-hidden />
          </InputGroupAddon>
          <Input
            autoFocus
            type="search"
            aria-label="Search this project's files"
            placeholder="Search files"
            value={query}
            onChange={event => setQuery(event.target.value)}
          />
        </InputGroup>
        <section aria-label="File" className="flex flex-col gap-1.5">
          <h3 className="font-medium">File</h3>
          <div className="h-60 overflow-hidden rounded-lg border">
            {files === undefined ? (
              <FileTreeSkeleton />
            ) : files === 'unreadable' ? (
              // Nobody knows whether there are any: the project's folder may lie on a drive that is away.
              <div className="flex h-full items-center justify-center">
                <Button variant="outline" onClick={readAgain}>
                  Retry
                </Button>
              </div>
            ) : matches.length === 0 ? (
              <p className="flex h-full items-center justify-center text-muted-foreground">
                {query === '' ? 'This project has no files that can open as a Task.' : 'No matching files.'}
              </p>
            ) : (
              <ReadOnlyFileTree
                aria-label="Project files"
                className="h-full py-1"
                expandAll={query.trim() !== ''}
                root={tree}
                selection={selection}
                onSelectionChange={setSelection}
              />
            )}
          </div>
        </section>
        <DialogFooter className="mt-auto">
          <input
            ref={chooser}
            hidden
            multiple
            aria-label="Files from another location"
            type="file"
            onChange={event => void importFromElsewhere(event.currentTarget)}
          />
          <Button className="mr-auto px-0" variant="link" onClick={() => chooser.current?.click()}>
            Import from Another Location
          </Button>
          <Button variant="outline" onClick={close}>
            Cancel
          </Button>
          <Button
            disabled={filePaths.length === 0}
            onClick={() =>
              unanswered(closing(browser.completeImportFileDialog({ filePaths, kind: 'workspace-file' })))
            }
          >
            Import
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
