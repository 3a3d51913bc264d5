import { describe, expect, test } from 'vitest'
import { buildRunAccessPolicy } from './run-access-policy.ts'
import { authorizeToolCall, validateToolResult } from './tool-gateway.ts'

const policy = buildRunAccessPolicy('full', { promptProfile: 'agent-tab', toolSurface: 'workspace' })
const call = { policy, surface: 'workspace', toolName: 'task_update' } as const
const argumentsValue = { taskId: 'a', title: 'b' }

describe('authorisation', () => {
  test('passes a call that fits, and names what is wrong with any other', async () => {
    expect(await authorizeToolCall({ ...call, argumentsValue })).toEqual({
      type: 'authorized',
      argumentsValue,
    })
    expect(await authorizeToolCall({ ...call, argumentsValue, surface: 'none' })).toEqual({
      type: 'rejected',
      code: 'TOOL_NOT_AVAILABLE',
      reason: 'Current none Agent has no registered tool: task_update',
    })
    expect(await authorizeToolCall({ ...call, argumentsValue: { taskId: 'a' } })).toEqual({
      type: 'rejected',
      code: 'INVALID_ARGUMENT',
      reason:
        'Tool arguments do not match the schema: value: Instance does not have required property "title".',
    })
    const denied = {
      ...policy,
      businessTools: { authorize: () => ({ type: 'deny', reason: 'No.' }) as const },
    }
    expect(await authorizeToolCall({ ...call, argumentsValue, policy: denied })).toEqual({
      type: 'rejected',
      code: 'POLICY_DENIED',
      reason: 'No.',
    })
  })

  test('tells eight issues and how many more there are', async () => {
    const unknown = Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`x${index}`, 1]))
    const decision = await authorizeToolCall({ ...call, argumentsValue: { ...argumentsValue, ...unknown } })
    const reason = decision.type === 'rejected' ? decision.reason : ''
    expect(reason.split('; ')).toHaveLength(9)
    expect(reason).toMatch(/x7: [^;]+; 1 additional validation issues omitted\.$/)
  })
})

test('a flow node never starts with workspace tools', () => {
  const promptProfile = 'flow-node-text'
  expect(() => buildRunAccessPolicy('full', { promptProfile, toolSurface: 'canvas' })).toThrow(
    'Flow node runs must not expose business tools.',
  )
  expect(buildRunAccessPolicy('full', { promptProfile, toolSurface: 'none' }).nativeRuntime).toBe(
    'no-native-environment-tools',
  )
  expect(() => buildRunAccessPolicy('ask', { promptProfile: 'canvas', toolSurface: 'canvas' })).toThrow(
    'Agent access mode is not implemented: ask',
  )
})

test('a result that is not what the tool promises becomes a failure; a failure passes', () => {
  const run = { surface: 'workspace', toolName: 'task_delete' } as const
  const good = { success: true, data: { id: 'a' }, message: '' } as const
  const failed = { success: false, message: 'Gone.' } as const
  expect(validateToolResult({ ...run, result: good })).toBe(good)
  expect(validateToolResult({ ...run, result: failed })).toBe(failed)
  expect(validateToolResult({ ...run, result: { ...good, data: { id: 1 } } })).toEqual({
    success: false,
    message:
      'Corvana returned an invalid result for task_delete: data.id: Instance type "number" is invalid. Expected "string".',
  })
})
