import { expect, test } from 'vitest'
import { type RendererAnalyticsEvent, RendererAnalyticsEventSchema } from '../../shared/analytics-events.ts'
import { provideAnalyticsCollector, trackContentEdited, trackModelSelected } from './analytics.ts'

test('a file that is edited without a Task is counted without its path', () => {
  const sent: RendererAnalyticsEvent[] = []
  provideAnalyticsCollector(event => sent.push(event))
  trackContentEdited('document', 'preview:/home/ada/Secret plan.md', { origin: 'user' })
  trackModelSelected('codex', 'maker/model')
  expect(JSON.stringify(sent.map(({ properties }) => properties))).not.toMatch(/ada|Secret/)
  for (const event of sent) expect(RendererAnalyticsEventSchema.safeParse(event).success).toBe(true)
  const withPath = { ...sent[0]!, properties: { ...sent[0]!.properties, object_id: '/home/ada/x.md' } }
  expect(RendererAnalyticsEventSchema.safeParse(withPath).success).toBe(false)
})
