import { useEffect } from 'react'
import { ipc } from '../base/ipc.ts'
import { type ReadableStore, useStoreValue, ValueStore } from '../base/value-store.ts'
import {
  type CloudClient,
  type CreditAccount,
  type CreditOrder,
  type CreditProduct,
  creditsErrorText,
  isPurchaseCredited,
  readPendingCreditPurchase,
  writePendingCreditPurchase,
} from './credit-records.ts'
import { getLoginUser, noticeEndedSession, subscribeLoginSession } from './login-session.ts'

const REFRESH_MS = 30_000
const ORDER_CHECK_MS = 3_000
/** Whoever pays later than that comes back to the window, which checks once more. */
const ORDER_CHECKS_END_MS = 10 * 60_000

export interface CreditsSnapshot {
  readonly account?: CreditAccount
  readonly products: readonly CreditProduct[]
  /** The purchase that was begun last, as far as it has come. */
  readonly order?: CreditOrder
  /** Set while the purchase is being followed. */
  readonly purchaseId?: string
  readonly error?: string
  /** The payment provider's page is being opened. */
  readonly isBusy: boolean
  readonly isLoading: boolean
}

const NOTHING: CreditsSnapshot = { isBusy: false, isLoading: false, products: [] }

interface Session {
  readonly getUserId: () => string | undefined
  readonly subscribe: (listener: () => void) => () => void
  /** Asks whether somebody is still signed in. */
  readonly check: () => void
}

/** One panel on screen. Only some show what can be bought. */
interface Watcher {
  readonly wantsProducts: boolean
}

/** The signed-in user's credits, for all panels of the window. It asks the cloud only while one can be seen. */
export class CreditsStore {
  readonly #cloud: CloudClient
  readonly #session: Session
  readonly #snapshot = new ValueStore(NOTHING)
  readonly #watchers = new Set<Watcher>()
  #userId: string | undefined
  /** Raised for every other user: an answer for the last one no longer counts. */
  #generation = 0
  #isRefreshing = false
  #refreshAgain = false
  #isChecking = false
  #checkTimer: ReturnType<typeof setInterval> | undefined
  #stop = () => {}

  constructor(cloud: CloudClient, session: Session) {
    this.#cloud = cloud
    this.#session = session
  }

  get snapshot(): ReadableStore<CreditsSnapshot> {
    return this.#snapshot
  }

  /** Keeps the credits up to date until the answered function is called. */
  watch(wantsProducts: boolean): () => void {
    const watcher = { wantsProducts }
    this.#watchers.add(watcher)
    if (this.#watchers.size === 1) this.#start()
    void this.refresh()
    return () => {
      if (this.#watchers.delete(watcher) && this.#watchers.size === 0) this.#stop()
    }
  }

  #start(): void {
    const takeUser = () => {
      const userId = this.#session.getUserId()
      if (userId === this.#userId) return
      this.#userId = userId
      this.#generation += 1
      this.#isRefreshing = false
      this.#refreshAgain = false
      this.#isChecking = false
      this.#snapshot.set({ ...NOTHING, purchaseId: userId && readPendingCreditPurchase(userId) })
      this.#followOrder()
      void this.refresh()
    }
    const checkAll = () => {
      void this.refresh()
      void this.#checkOrder()
    }
    const stopListening = this.#session.subscribe(takeUser)
    const timer = setInterval(() => void this.refresh(), REFRESH_MS)
    window.addEventListener('focus', checkAll)
    this.#stop = () => {
      stopListening()
      clearInterval(timer)
      clearInterval(this.#checkTimer)
      window.removeEventListener('focus', checkAll)
    }
    takeUser()
    this.#followOrder()
  }

  #change(changes: Partial<CreditsSnapshot>): void {
    this.#snapshot.set({ ...this.#snapshot.get(), ...changes })
  }

  /** Asked again while it runs, it runs once more afterwards. */
  readonly refresh = async (): Promise<void> => {
    if (this.#userId === undefined || this.#watchers.size === 0) return
    if (this.#isRefreshing) {
      this.#refreshAgain = true
      return
    }
    const generation = this.#generation
    const isCurrent = () => generation === this.#generation
    this.#isRefreshing = true
    this.#change({ isLoading: true })
    try {
      const account = await this.#cloud.account()
      if (!isCurrent() || account.userId !== this.#userId) return
      this.#change({ account })
      if ([...this.#watchers].some(watcher => watcher.wantsProducts)) {
        const { products } = await this.#cloud.products()
        if (!isCurrent()) return
        this.#change({ products })
      }
      this.#change({ error: undefined })
    } catch (error) {
      if (isCurrent()) this.#change({ error: creditsErrorText(error) })
      // Ended from elsewhere: the way back is to sign in again, and only whoever knows it is shown that.
      if ((error as { code?: unknown } | null)?.code === 'UNAUTHORIZED') this.#session.check()
    } finally {
      if (isCurrent()) {
        this.#isRefreshing = false
        this.#change({ isLoading: false })
        if (this.#refreshAgain) {
          this.#refreshAgain = false
          void this.refresh()
        }
      }
    }
  }

  #followOrder(): void {
    clearInterval(this.#checkTimer)
    if (this.#snapshot.get().purchaseId === undefined) return
    const startedAt = Date.now()
    this.#checkTimer = setInterval(() => {
      if (Date.now() - startedAt >= ORDER_CHECKS_END_MS) clearInterval(this.#checkTimer)
      else void this.#checkOrder()
    }, ORDER_CHECK_MS)
    void this.#checkOrder()
  }

  async #checkOrder(): Promise<void> {
    const { purchaseId } = this.#snapshot.get()
    if (this.#userId === undefined || purchaseId === undefined || this.#isChecking || document.hidden) return
    const generation = this.#generation
    const isCurrent = () => generation === this.#generation && purchaseId === this.#snapshot.get().purchaseId
    this.#isChecking = true
    try {
      const order = await this.#cloud.order({ purchaseId })
      if (!isCurrent()) return
      this.#change({ order })
      if (!isPurchaseCredited(order) && order.status !== 'expired' && order.status !== 'failed') return
      writePendingCreditPurchase(this.#userId, undefined)
      this.#change({ purchaseId: undefined })
      this.#followOrder()
      void this.refresh()
    } catch (error) {
      if (isCurrent()) this.#change({ error: creditsErrorText(error) })
    } finally {
      if (generation === this.#generation) this.#isChecking = false
    }
  }

  /** Opens the page on which the product is paid, and follows the order until its credits are there. */
  readonly buy = (product: CreditProduct): Promise<void> =>
    this.#openPage(async (userId, isCurrent) => {
      this.#change({ error: undefined })
      const { browserOpened, purchaseId } = await this.#cloud.buy({ stripePriceId: product.stripe_price_id })
      // Also for a user who has signed out meanwhile: the order stands.
      writePendingCreditPurchase(userId, purchaseId)
      if (!isCurrent()) return
      this.#change({ order: undefined, purchaseId })
      if (!browserOpened) {
        const error = "Couldn't open the payment page. Check the order before starting another purchase."
        this.#change({ error })
      }
      if (this.#watchers.size > 0) this.#followOrder()
    })

  readonly manageSubscription = (): Promise<void> =>
    this.#openPage(async () => {
      await this.#cloud.portal()
    })

  async #openPage(open: (userId: string, isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const userId = this.#userId
    if (userId === undefined || this.#snapshot.get().isBusy) return
    const generation = this.#generation
    const isCurrent = () => generation === this.#generation
    this.#change({ isBusy: true })
    try {
      await open(userId, isCurrent)
    } catch (error) {
      if (isCurrent()) this.#change({ error: creditsErrorText(error) })
    } finally {
      if (isCurrent()) this.#change({ isBusy: false })
    }
  }
}

export const credits = new CreditsStore(ipc.client.cloud, {
  check: () => void noticeEndedSession().catch(() => undefined),
  getUserId: () => getLoginUser()?.id,
  subscribe: subscribeLoginSession,
})

/** The credits as a panel shows them that is on screen while `isSeen`. */
export function useCredits({
  isSeen,
  wantsProducts,
}: {
  isSeen: boolean
  wantsProducts: boolean
}): CreditsSnapshot {
  useEffect(() => (isSeen ? credits.watch(wantsProducts) : undefined), [isSeen, wantsProducts])
  return useStoreValue(credits.snapshot)
}
