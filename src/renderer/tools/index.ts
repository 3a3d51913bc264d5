/** Carries out what agents ask for in the workspace. */
export type { ToolCallOrigin } from './call-origin.ts'
export { createGroupToolExecutor, type GroupToolCallOrigin } from './group-executor.ts'
export { type LiveResourceReader, registerLiveResourceReader } from './live-readers.ts'
export { registerSurfaceToolExecutor, type SurfaceToolRegistration } from './surface-executors.ts'
export * from './tool-executor.ts'
export { createWorkspaceToolExecutor, isWorkspaceToolName } from './workspace-executor.ts'
