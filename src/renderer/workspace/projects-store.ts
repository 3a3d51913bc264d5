import { useEffect } from 'react'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
import { onWindowEvent } from '../base/window-events.ts'

/** The known projects, newest first. Undefined until they were read, null when that failed. */
type Projects = readonly ProjectRecord[] | null | undefined

const store = new ValueStore<Projects>(undefined)
let started = false

export async function reloadProjects(): Promise<void> {
  try {
    store.set(await ipc.client.canvasStorage.listProjects())
  } catch (error) {
    console.warn('Failed to load saved projects.', error)
    // An older list is better than none.
    if (!store.get()) store.set(null)
  }
}

/** With the first reader, and from then on for as long as the page lives. */
function start(): void {
  if (started) return
  started = true
  onWindowEvent('corvana:home-projects-change', change => store.set(change.projects))
  void reloadProjects()
}

export function useProjects(): Projects {
  useEffect(start, [])
  return useStoreValue(store)
}
