import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import { type IncomingAsset, type IncomingAssetResult, storeIncomingAsset } from '../../files/asset-intake.ts'
import { readCurrentWorkspaceRoot } from '../../project/current-workspace.ts'
import { projectServices } from '../../project/project-services.ts'
import { projectStore } from '../../project/project-store.ts'
import { runScratchDirectory } from '../../project/scratch-directory.ts'

/** What the agent runtime needs of the rest of the main process. Start-up and tests replace single members. */
export interface AgentServices {
  /** The folder that is open now, as the page names it. */
  currentWorkspacePath(): Promise<string | undefined>
  /** Where an asset's content lies, or undefined when the project has no such asset. */
  resolveAsset(
    workspacePath: string,
    assetRef: string,
  ): Promise<{ filePath: string; mediaType?: string } | undefined>
  storeAsset(asset: IncomingAsset): Promise<Pick<IncomingAssetResult, 'descriptor'>>
  /** The folder for an agent's intermediate files; the call creates nothing. */
  scratchDirectory(workspacePath: string): string
  /** Where the application's own files lie, `prompts/` among them. */
  application: { path: string; isPackaged: boolean }
  track(event: string, properties: Record<string, unknown>): void
  /** Names the agents that are ready in every later analytics event. */
  setConfiguredDrivers(driverIds: AgentDriverId[]): void
}

export const agentServices: AgentServices = {
  currentWorkspacePath: readCurrentWorkspaceRoot,
  async resolveAsset(workspacePath, assetRef) {
    const asset = await projectStore().resolveWorkspaceAsset(workspacePath, assetRef)
    return asset ? { filePath: asset.filePath, mediaType: asset.mimeType } : undefined
  },
  storeAsset: storeIncomingAsset,
  scratchDirectory: runScratchDirectory,
  application: { path: process.cwd(), isPackaged: false },
  track: (event, properties) => projectServices.analytics.track(event, properties),
  setConfiguredDrivers: driverIds => projectServices.analytics.setConfiguredDrivers(driverIds),
}
