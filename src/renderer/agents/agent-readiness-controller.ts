import { type AgentDriverId, needsProgram, type RuntimeReadiness } from '../../shared/agent-drivers.ts'
import { typingPause } from '../base/typing-pause.ts'
import { type ReadableStore, ValueStore } from '../base/value-store.ts'

const LOGIN_POLL_MS = 1500

/** What a check last found for each agent, for every view of the window, until the page is loaded anew. */
const DRIVER_READINESS_CACHE = new Map<AgentDriverId, RuntimeReadiness>()

/** What is known of an agent without asking. */
export function driverReadiness(driverId: AgentDriverId): RuntimeReadiness {
  if (!needsProgram(driverId)) return { driverId, state: 'ready' }
  return DRIVER_READINESS_CACHE.get(driverId) ?? { driverId, state: 'checking' }
}

/** Those of the views that are live. */
const liveControllers = new Set<AgentReadinessController>()

/** After a change that the agent doesn't tell of by itself, such as a new key, every view that shows it looks again. */
export function recheckAgent(driverId: AgentDriverId): void {
  DRIVER_READINESS_CACHE.delete(driverId)
  for (const controller of liveControllers) {
    if (controller.driverId === driverId) void controller.refresh()
  }
}

/** The calls to the agent runtime, which tests replace. */
export type ReadinessRequests = Record<
  'checkRuntime' | 'loginRuntime',
  (input: { driverId: AgentDriverId }) => Promise<RuntimeReadiness>
> & { cancelRuntimeLogin(input: { driverId: AgentDriverId }): Promise<void> }

interface View {
  result: RuntimeReadiness
  dialogOpen: boolean
}

/**
 * Follows one view's agent: whether it can run, its sign-in, and the set-up window. Answers arrive in any order; each
 * check, sign-in and cancel begins a new generation, and only the latest one's answer counts.
 */
export class AgentReadinessController {
  #driverId: AgentDriverId
  #enabled = false
  readonly #view: ValueStore<View>
  #lastApplied: RuntimeReadiness | undefined
  #generation = 0
  /** The agent whose sign-in request is on its way. */
  #signingIn: AgentDriverId | undefined
  #poll: ReturnType<typeof setInterval> | undefined
  readonly #requests: ReadinessRequests
  onBecameReady: () => unknown = () => {}

  constructor(driverId: AgentDriverId, requests: ReadinessRequests) {
    this.#driverId = driverId
    this.#requests = requests
    this.#view = new ValueStore({ result: driverReadiness(driverId), dialogOpen: false })
  }

  get driverId(): AgentDriverId {
    return this.#driverId
  }

  get view(): ReadableStore<View> {
    return this.#view
  }

  /** The view shows this agent from now on. Answers how to leave it. */
  show(driverId: AgentDriverId, enabled: boolean, checkWhenEnabled: boolean): () => void {
    this.#driverId = driverId
    this.#enabled = enabled
    this.#change({ dialogOpen: false, ...(enabled && { result: driverReadiness(driverId) }) })
    const refreshUnlessReady = (interactive: boolean) => {
      if (driverReadiness(driverId).state !== 'ready') void this.refresh(interactive)
    }
    const focused = () => refreshUnlessReady(false)
    if (enabled) {
      liveControllers.add(this)
      refreshUnlessReady(checkWhenEnabled)
      window.addEventListener('focus', focused)
    }
    return () => {
      liveControllers.delete(this)
      this.#enabled = false
      this.#generation += 1
      this.#followLogin()
      window.removeEventListener('focus', focused)
    }
  }

  readonly setDialogOpen = (dialogOpen: boolean): void => this.#change({ dialogOpen })

  /** An interactive check shows that it runs, and opens the set-up window when something is missing. */
  readonly refresh = async (interactive = false): Promise<RuntimeReadiness> => {
    const driverId = this.#driverId
    if (!needsProgram(driverId)) {
      const result = driverReadiness(driverId)
      this.#change({ result, dialogOpen: false })
      return result
    }
    if (this.#signingIn === driverId) return { driverId, state: 'loggingIn' }
    const isCurrent = this.#begin(driverId)
    if (interactive && !DRIVER_READINESS_CACHE.has(driverId) && isCurrent()) {
      this.#change({ result: { driverId, state: 'checking' } })
    }
    let answer: RuntimeReadiness
    try {
      answer = await this.#requests.checkRuntime({ driverId })
      const last = this.#lastApplied
      const becameReady = answer.state === 'ready' && last?.driverId === driverId && last.state !== 'ready'
      if (becameReady) await this.onBecameReady()
    } catch {
      answer = { driverId, state: 'checkFailed' }
    }
    if (isCurrent()) {
      DRIVER_READINESS_CACHE.set(driverId, answer)
      this.#lastApplied = answer
      const isReady = answer.state === 'ready'
      this.#change({ result: answer, ...(isReady && { dialogOpen: false }) })
      if (interactive && !isReady) void this.#openDialog()
    }
    return answer
  }

  /** Nobody has asked for it but by going to a chat, or sending a message. */
  async #openDialog(): Promise<void> {
    const driverId = this.#driverId
    await typingPause()
    const isWanted = this.#enabled && driverId === this.#driverId && this.#view.get().result.state !== 'ready'
    if (isWanted) this.#change({ dialogOpen: true })
  }

  /** Starts the agent's own sign-in; the checks that follow find out how it ended. */
  readonly login = async (): Promise<void> => {
    const driverId = this.#driverId
    if (!needsProgram(driverId) || this.#signingIn === driverId) return
    DRIVER_READINESS_CACHE.delete(driverId)
    this.#signingIn = driverId
    const isCurrent = this.#begin(driverId)
    this.#change({ result: { driverId, state: 'loggingIn' }, dialogOpen: true })
    const result = await this.#requests.loginRuntime({ driverId }).catch(
      (): RuntimeReadiness => ({
        driverId,
        state: 'checkFailed',
        detail: 'Could not start login. Please try again.',
      }),
    )
    if (this.#signingIn === driverId) this.#signingIn = undefined
    if (isCurrent()) this.#change({ result })
  }

  readonly cancel = async (): Promise<void> => {
    const driverId = this.#driverId
    if (!needsProgram(driverId)) return
    this.#generation += 1
    this.#signingIn = undefined
    try {
      await this.#requests.cancelRuntimeLogin({ driverId })
    } catch {
      const detail = 'Could not cancel login. Please try again.'
      this.#change({ result: { driverId, state: 'checkFailed', detail } })
      return
    }
    await this.refresh()
  }

  /** Whether this agent may run now. For the view's own one the set-up window opens when it may not. */
  readonly ensure = async (driverId: AgentDriverId): Promise<boolean> => {
    if (!needsProgram(driverId)) return true
    if (driverId === this.#driverId) {
      const { state } = await this.refresh(true)
      return state === 'ready' && driverId === this.#driverId
    }
    try {
      return (await this.#requests.checkRuntime({ driverId })).state === 'ready'
    } catch {
      return false
    }
  }

  /** Answers whether the request that begins now is still the one whose answer counts. */
  #begin(driverId: AgentDriverId): () => boolean {
    this.#generation += 1
    const generation = this.#generation
    return () => generation === this.#generation && this.#enabled && driverId === this.#driverId
  }

  #change(view: Partial<View>): void {
    this.#view.set({ ...this.#view.get(), ...view })
    this.#followLogin()
  }

  /** The sign-in happens in the browser, so only asking tells when it is over. */
  #followLogin(): void {
    const { driverId, state } = this.#view.get().result
    const follows = this.#enabled && state === 'loggingIn' && driverId === this.#driverId
    if (follows) this.#poll ??= setInterval(() => void this.refresh(), LOGIN_POLL_MS)
    else {
      clearInterval(this.#poll)
      this.#poll = undefined
    }
  }
}
