import { provideAnalyticsCollector } from './analytics.ts'
import { ipc } from './ipc.ts'

/** Has the main process count what this window reports. What doesn't fit its list is refused there. */
export function collectUsageData(): void {
  provideAnalyticsCollector(event => ipc.client.telemetry.track(event))
}
