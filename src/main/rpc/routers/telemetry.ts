/*
 * Lets the page read and switch the collection of usage data, renew the install id and report
 * events.
 */
import { z } from 'zod'
import { RendererAnalyticsEventSchema } from '../../../shared/analytics-events.ts'
import { resetInstallId } from '../../analytics/telemetry-identity.ts'
import { productAnalytics, setCollectionEnabled } from '../../analytics/usage-data.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

export const telemetryRouter = {
  getState: rpcProcedureBuilder.handler(() => productAnalytics.getState()),

  setEnabled: rpcProcedureBuilder
    .input(z.object({ enabled: z.boolean() }))
    .handler(async ({ input: { enabled } }) => {
      await setCollectionEnabled(enabled)
      return enabled
    }),

  resetInstallId: rpcProcedureBuilder.handler(async () => {
    // The new id is made first and then given to the running analytics, so that both agree.
    productAnalytics.setInstallId(await resetInstallId())
    return true
  }),

  track: rpcProcedureBuilder.input(RendererAnalyticsEventSchema).handler(({ input }) => {
    // Stands before the choice below, so throttled events count as activity too.
    productAnalytics.noteActivity()
    // Some events of the union have no such field; those, and an empty key, are tracked
    // unthrottled.
    const key = 'throttle_key' in input ? input.throttle_key : undefined
    if (key) productAnalytics.trackThrottled(key, input.event, input.properties)
    else productAnalytics.track(input.event, input.properties)
  }),
}
