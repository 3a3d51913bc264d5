import { useEffect } from 'react'
import { useStoreValue } from '../base/value-store.ts'
import type { ResourceSession, ResourceState } from './resource-session.ts'
import type { SurfaceProps } from './surface-props.ts'

/** Keeps a session open as long as its surface is there, and up to date while that is looked at. */
export function useResource(
  session: ResourceSession,
  { active, tab }: Pick<SurfaceProps, 'active' | 'tab'>,
): ResourceState {
  useEffect(() => session.connect(), [session])
  useEffect(() => session.followTab(tab), [session, tab])
  const { filePath } = tab
  // biome-ignore lint/correctness/useExhaustiveDependencies: what got a file, or another one, is followed there
  useEffect(() => (active ? session.followOthers() : undefined), [active, filePath, session])
  return useStoreValue(session.state)
}
