/*
 * Holds the folder tree of a save dialog: what has been read, which folders are open and which one
 * is chosen. The root is read once on mount, and opening a folder reads its children and merges
 * them into the tree through withChildren. createFolder checks the name against the tree, makes
 * the folder, reads its parent again and then moves the choice.
 */
import { useEffect, useState } from 'react'
import { NAME_EXISTS_MESSAGE, nameCompareKey, validateEntryName } from '../../shared/entry-names.ts'
import { errorMessage } from '../../shared/error-message.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'

/**
 * Copies the nodes on the way to the folder and returns the others as they are, so React sees a
 * new root while untouched branches keep their identity.
 */
function withChildren(
  entry: WorkspaceTreeEntry,
  folder: string,
  children: WorkspaceTreeEntry[],
): WorkspaceTreeEntry {
  if (entry.path === folder) {
    // What was read below folders that are still there stays.
    const known = new Map(entry.children?.map(child => [child.path, child]))
    return { ...entry, children: children.map(child => known.get(child.path) ?? child) }
  }
  // The prefix test just saves work. "/a/no" also passes for "/a/notes", but the equality test
  // above decides where children are replaced.
  if (!entry.children || !folder.startsWith(entry.path)) return entry
  return { ...entry, children: entry.children.map(child => withChildren(child, folder, children)) }
}

export function findEntry(
  entry: WorkspaceTreeEntry | undefined,
  path: string | undefined,
): WorkspaceTreeEntry | undefined {
  // Without a path the answer is undefined, even when there is an entry.
  if (!entry || path === undefined || entry.path === path) return path === undefined ? undefined : entry
  for (const child of entry.children ?? []) {
    // A sibling with a shared prefix may be searched in vain; the loop then goes on to the next
    // child.
    const found = path.startsWith(child.path) ? findEntry(child, path) : undefined
    if (found) return found
  }
  return undefined
}

/** The folders of the open project, read as they are opened, and the one that was chosen to save into. */
export function useSaveLocation(onFailure: (message: string) => void) {
  const [root, setRoot] = useState<WorkspaceTreeEntry>()
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  const [folder, setFolder] = useState<string>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the project is read once for each dialog
  useEffect(() => {
    // Cleared on unmount, so that a late answer neither sets state nor reports a failure.
    let isCurrent = true
    const read = async () => {
      const { rootPath } = await ipc.client.workspace.getCurrentWorkspace()
      // This text isn't shown: it sends the read down the failure path, which reports its own
      // message.
      if (rootPath === null) throw new Error('No project is open.')
      return ipc.client.workspace.readWorkspaceTree({ rootPath })
    }
    read().then(
      tree => {
        if (!isCurrent) return
        setRoot(tree)
        setOpened(new Set([tree.path]))
      },
      () => isCurrent && onFailure("Couldn't read the project folders."),
    )
    return () => {
      isCurrent = false
    }
  }, [])

  async function readFolder(directoryPath: string): Promise<void> {
    if (!root) return
    const { children } = await ipc.client.workspace.readWorkspaceDirectory({
      directoryPath,
      rootPath: root.path,
    })
    // Merges into the newest tree, not the one from when the read began, so two folders read at
    // once don't undo each other.
    setRoot(current => current && withChildren(current, directoryPath, children))
  }

  function toggle(path: string): void {
    const isOpening = !opened.has(path)
    setOpened(current => {
      const next = new Set(current)
      // delete answers whether the path was there: an open folder is closed, a closed one is
      // added.
      if (!next.delete(path)) next.add(path)
      return next
    })
    // Another program may have changed it since it was read.
    if (isOpening) readFolder(path).catch(() => onFailure("Couldn't read the project folders."))
  }

  /** Makes a folder in the chosen one and chooses it. Answers what stands in the way. */
  async function createFolder(typed: string): Promise<string | undefined> {
    if (!root || folder === undefined) return undefined
    let name: string
    try {
      name = validateEntryName(typed)
    } catch (error) {
      return errorMessage(error, 'That name is invalid.')
    }
    // Compares with the children as last read, using nameCompareKey on both sides so that names it
    // treats as equal clash.
    const siblings = findEntry(root, folder)?.children ?? []
    if (siblings.some(sibling => nameCompareKey(sibling.name) === nameCompareKey(name))) {
      return NAME_EXISTS_MESSAGE
    }
    try {
      const created = await ipc.client.workspace.createWorkspaceEntry({
        directoryPath: folder,
        kind: 'directory',
        name,
        rootPath: root.path,
      })
      // The parent is read first, so that the new folder is in the tree by the time it is chosen.
      await readFolder(folder)
      setFolder(created.status === 'conflict' ? undefined : created.path)
      return undefined
    } catch (error) {
      return errorMessage(error, "Couldn't create that folder.")
    }
  }

  return {
    createFolder,
    folder,
    opened,
    root,
    toggle,
    choose: setFolder,
    // toggle would close a folder that is already open.
    open(path: string) {
      if (!opened.has(path)) toggle(path)
    },
  }
}
