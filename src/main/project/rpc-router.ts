import { appRouter } from './routers/app.ts'

/** The root router: one key a router, one file a router under `routers/`. */
export const rpcHandler = {
  app: appRouter,
}

/** What pages infer their client from; they import this type and nothing else of the main process. */
export type RpcRouter = typeof rpcHandler
