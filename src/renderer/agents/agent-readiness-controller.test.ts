import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentDriverId, RuntimeReadiness, RuntimeReadinessState } from '../../shared/agent-drivers.ts'
import type { AgentReadinessController, ReadinessRequests } from './agent-readiness-controller.ts'

vi.mock('../base/typing-pause.ts', () => ({ typingPause: async () => undefined }))

/** The runtime, whose answers the test gives when it likes. */
class Runtime implements ReadinessRequests {
  readonly asked: string[] = []
  readonly waiting: { resolve(answer: RuntimeReadiness): void; reject(error: Error): void }[] = []

  checkRuntime = ({ driverId }: { driverId: AgentDriverId }) => this.#ask(`check ${driverId}`)
  loginRuntime = ({ driverId }: { driverId: AgentDriverId }) => this.#ask(`login ${driverId}`)
  cancelRuntimeLogin = async ({ driverId }: { driverId: AgentDriverId }) => {
    this.asked.push(`cancel ${driverId}`)
  }

  #ask(question: string): Promise<RuntimeReadiness> {
    this.asked.push(question)
    return new Promise((resolve, reject) => this.waiting.push({ resolve, reject }))
  }

  async answer(state: RuntimeReadinessState, driverId: AgentDriverId = 'codex') {
    this.waiting.shift()?.resolve({ driverId, state })
    await vi.advanceTimersByTimeAsync(0)
  }
}

let runtime: Runtime
let create: (driverId: AgentDriverId) => AgentReadinessController
let recheckAgent: (driverId: AgentDriverId) => void

beforeEach(async () => {
  vi.useFakeTimers()
  // What earlier checks found is kept for the life of the page.
  vi.resetModules()
  const module = await import('./agent-readiness-controller.ts')
  runtime = new Runtime()
  create = driverId => new module.AgentReadinessController(driverId, runtime)
  recheckAgent = module.recheckAgent
})
afterEach(() => {
  vi.useRealTimers()
})

const shown = (controller: AgentReadinessController) => {
  const { dialogOpen, result } = controller.view.get()
  return `${result.driverId} ${result.state}${dialogOpen ? ', dialog' : ''}`
}

test('a sign-in is followed until the agent is ready, which the view hears of once', async () => {
  const controller = create('codex')
  controller.onBecameReady = vi.fn()
  controller.show('codex', true, true)
  expect(shown(controller)).toBe('codex checking')
  await runtime.answer('loginRequired')
  expect(shown(controller)).toBe('codex loginRequired, dialog')

  void controller.login()
  expect(shown(controller)).toBe('codex loggingIn, dialog')
  await vi.advanceTimersByTimeAsync(1500)
  expect(runtime.asked).toEqual(['check codex', 'login codex'])
  await runtime.answer('loggingIn')
  await vi.advanceTimersByTimeAsync(1500)
  await runtime.answer('ready')
  expect(shown(controller)).toBe('codex ready')
  expect(controller.onBecameReady).toHaveBeenCalledOnce()

  await vi.advanceTimersByTimeAsync(10_000)
  window.dispatchEvent(new Event('focus'))
  expect(runtime.asked).toEqual(['check codex', 'login codex', 'check codex'])
})

test('answers for an agent that is no longer shown are dropped', async () => {
  const controller = create('codex')
  const leave = controller.show('codex', true, true)
  leave()
  controller.show('claude-code', true, true)
  await runtime.answer('notInstalled')
  expect(shown(controller)).toBe('claude-code checking')
  await runtime.answer('ready', 'claude-code')
  expect(shown(controller)).toBe('claude-code ready')
  expect(shown(create('codex'))).toBe('codex checking')
})

test('a cancelled sign-in stays cancelled when its answer comes late', async () => {
  const controller = create('codex')
  controller.show('codex', true, false)
  await runtime.answer('loginRequired')
  expect(shown(controller)).toBe('codex loginRequired')
  void controller.login()
  void controller.cancel()
  await runtime.answer('loggingIn')
  await runtime.answer('loginRequired')
  expect(shown(controller)).toBe('codex loginRequired, dialog')
  expect(runtime.asked.slice(-2)).toEqual(['cancel codex', 'check codex'])
})

test('sending asks again, and a failed check refuses it', async () => {
  const controller = create('codex')
  controller.show('codex', true, true)
  await runtime.answer('ready')
  const allowed = controller.ensure('codex')
  runtime.waiting.shift()?.reject(new Error('The port is closed.'))
  expect(await allowed).toBe(false)
  expect(shown(controller)).toBe('codex checkFailed, dialog')
  const other = controller.ensure('claude-code')
  await runtime.answer('ready', 'claude-code')
  expect(await other).toBe(true)
  expect(shown(controller)).toBe('codex checkFailed, dialog')
})

test('a view looks again when the key of its agent has changed', async () => {
  const controller = create('claude-code')
  controller.onBecameReady = vi.fn()
  const leave = controller.show('claude-code', true, false)
  create('codex').show('codex', false, false)
  await runtime.answer('notInstalled', 'claude-code')
  recheckAgent('claude-code')
  await runtime.answer('ready', 'claude-code')
  expect(shown(controller)).toBe('claude-code ready')
  expect(controller.onBecameReady).toHaveBeenCalledOnce()
  leave()
  recheckAgent('claude-code')
  expect(runtime.asked).toEqual(['check claude-code', 'check claude-code'])
})

test('the managed agent needs no check', async () => {
  const controller = create('pi')
  controller.show('pi', true, true)
  await controller.login()
  await controller.cancel()
  expect([await controller.ensure('pi'), shown(controller), runtime.asked]).toEqual([true, 'pi ready', []])
})
