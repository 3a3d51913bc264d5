import type { PromptProfile, RunPermissionMode } from '../../../shared/agent-tools/agent-run.ts'
import type { ToolSurface } from '../../../shared/agent-tools/tool-surfaces.ts'

export type ToolAuthorization = { type: 'allow' } | { type: 'ask' | 'deny'; reason: string }

/** What one run may do: with the workspace's tools, and with the agent's own (shell, files). */
export interface RunAccessPolicy {
  readonly mode: RunPermissionMode
  readonly businessTools: {
    authorize(toolName: string, argumentsValue: unknown): ToolAuthorization | Promise<ToolAuthorization>
  }
  readonly nativeRuntime: 'full-access' | 'no-native-environment-tools'
}

export interface RunAccessOptions {
  promptProfile: PromptProfile
  toolSurface: ToolSurface
}

export function isFlowNodeProfile(profile: PromptProfile): boolean {
  return profile === 'flow-node-component' || profile === 'flow-node-text'
}

export function buildRunAccessPolicy(mode: string, options: RunAccessOptions): RunAccessPolicy {
  if (mode !== 'full') throw new Error(`Agent access mode is not implemented: ${mode}`)
  if (!isFlowNodeProfile(options.promptProfile)) {
    return Object.freeze({
      mode,
      businessTools: { authorize: () => ({ type: 'allow' }) as const },
      nativeRuntime: 'full-access',
    })
  }
  if (options.toolSurface !== 'none') throw new Error('Flow node runs must not expose business tools.')
  return Object.freeze({
    mode,
    businessTools: {
      authorize: () =>
        ({ type: 'deny', reason: 'This run does not expose Corvana business tools.' }) as const,
    },
    nativeRuntime: 'no-native-environment-tools',
  })
}
