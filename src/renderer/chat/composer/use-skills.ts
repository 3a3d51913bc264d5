import { useCallback, useEffect, useRef, useState } from 'react'
import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import { useWorkspace } from '../../workspace/workspace-store.ts'
import { type SkillList, skillLists } from '../messages/skills.ts'

const NONE: SkillList = { commands: [], errorText: null }

export interface Skills extends SkillList {
  /** Looks for them, or again. They show as soon as the agent has answered. */
  load: () => void
}

/** The skills of the agent that the message will go to. `isReady`: it can be asked. */
export function useSkills(driverId: AgentDriverId, isReady: boolean): Skills {
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  const key = `${driverId}:${workspacePath}`
  const [loaded, setLoaded] = useState<{ key: string; list: SkillList }>()
  const current = useRef(key)
  useEffect(() => {
    current.current = key
  }, [key])
  const load = useCallback(() => {
    if (!isReady) return
    void skillLists.load(driverId, workspacePath).then(list => {
      // The user may have turned to another agent since.
      if (current.current === key) setLoaded({ key, list })
    })
  }, [driverId, isReady, key, workspacePath])
  return { ...(loaded?.key === key ? loaded.list : NONE), load }
}
