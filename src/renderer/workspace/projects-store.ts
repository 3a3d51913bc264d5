import { useSyncExternalStore } from 'react'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { onWindowEvent } from '../base/window-events.ts'

/** The known projects, newest first. Undefined until they were read, null when that failed. */
type Projects = readonly ProjectRecord[] | null | undefined

let projects: Projects
let started = false
const subscribers = new Set<() => void>()

function setProjects(next: Projects): void {
  projects = next
  for (const subscriber of subscribers) subscriber()
}

export async function reloadProjects(): Promise<void> {
  try {
    setProjects(await ipc.client.canvasStorage.listProjects())
  } catch (error) {
    console.warn('Failed to load saved projects.', error)
    // An older list is better than none.
    if (!projects) setProjects(null)
  }
}

function subscribe(subscriber: () => void): () => void {
  subscribers.add(subscriber)
  if (!started) {
    started = true
    onWindowEvent('corvana:home-projects-change', change => setProjects(change.projects))
    void reloadProjects()
  }
  return () => subscribers.delete(subscriber)
}

export function useProjects(): Projects {
  return useSyncExternalStore(subscribe, () => projects)
}
