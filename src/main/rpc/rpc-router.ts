/*
 * Gathers the routers of the separate features into one object, whose keys are the first part of
 * the path by which a page calls a procedure. The server side hands that object to the RPC
 * handler, while pages take only its type, so a key that is added or renamed here changes what
 * both ends see. Loading the module also has a side effect: it connects the project services to
 * the agent runtime.
 */
import { agentRuntime } from '../agent/runtime.ts'
import { projectServices } from '../project/project-services.ts'
import { agentRouter } from './routers/agent.ts'
import { appRouter } from './routers/app.ts'
import { authRouter } from './routers/auth.ts'
import { backgroundEffectsRouter } from './routers/background-effects.ts'
import { browserRouter } from './routers/browser.ts'
import { canvasStorageRouter } from './routers/canvas-storage.ts'
import { cloudRouter } from './routers/cloud.ts'
import { conversationsRouter } from './routers/conversations.ts'
import { groupNamingRouter } from './routers/group-naming.ts'
import { linkPreviewRouter } from './routers/link-preview.ts'
import { officeRouter } from './routers/office.ts'
import { onboardingRouter } from './routers/onboarding.ts'
import { shellRouter } from './routers/shell.ts'
import { telemetryRouter } from './routers/telemetry.ts'
import { themeRouter } from './routers/theme.ts'
import { updaterRouter } from './routers/updater.ts'
import { windowRouter } from './routers/window.ts'
import { workspaceRouter } from './routers/workspace.ts'

// Runs once, when this module is first loaded. The arrow function calls releaseSessions on
// agentRuntime itself, so the method keeps its `this`, which it would lose if it were assigned
// bare.
projectServices.releaseAgentSessions = request => agentRuntime.releaseSessions(request)

/** The root router: one key a router, one file a router under `routers/`. */
export const rpcHandler = {
  agent: agentRouter,
  telemetry: telemetryRouter,
  theme: themeRouter,
  updater: updaterRouter,
  window: windowRouter,
  app: appRouter,
  auth: authRouter,
  cloud: cloudRouter,
  backgroundEffects: backgroundEffectsRouter,
  browser: browserRouter,
  shell: shellRouter,
  onboarding: onboardingRouter,
  groupNaming: groupNamingRouter,
  linkPreview: linkPreviewRouter,
  office: officeRouter,
  canvasStorage: canvasStorageRouter,
  workspace: workspaceRouter,
  conversations: conversationsRouter,
}

/** What pages infer their client from; they import this type and nothing else of the main process. */
export type RpcRouter = typeof rpcHandler
