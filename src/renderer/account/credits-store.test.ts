/*
 * Drives a real `CreditsStore` against a mocked cloud and a hand-made login session, with fake
 * timers standing in for the refresh and order intervals. The mocks read `userId`, `order` and
 * `balance` when they are called, so a test changes what the cloud says by assigning to these
 * between two steps of the clock. `signIn` changes the user and then tells the store, as the login
 * session would. Local storage is real and is what carries a pending purchase from one store to
 * the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CloudClient, CreditOrder } from './credit-records.ts'
import { readPendingCreditPurchase, writePendingCreditPurchase } from './credit-records.ts'
import { CreditsStore } from './credits-store.ts'

const PENDING: CreditOrder = {
  purchase_id: 'p1',
  status: 'pending',
  credit_status: 'pending',
  credits: 500,
}
const PACK = {
  amount_cents: 1999,
  credit_type: 'purchased',
  credits: 500,
  currency: 'usd',
  kind: 'credit_pack',
  name: '500 credits',
  stripe_price_id: 'price_1',
} as const

let userId: string | undefined
let listeners: (() => void)[]
let order: CreditOrder
let balance: number

/**
 * An answer carries the user of the moment it was asked, because the store drops an account whose
 * `userId` isn't its own.
 */
const cloud = {
  account: vi.fn(async () => ({
    balance: { balance, by_type: {} },
    entries: [],
    subscription: null,
    userId: userId ?? '',
  })),
  buy: vi.fn(async () => ({ browserOpened: true, purchaseId: 'p1' })),
  order: vi.fn(async () => order),
  portal: vi.fn(),
  products: vi.fn(async () => ({ products: [PACK] })),
}

/**
 * Each call makes a store with no memory of the others, which is how a restart is played.
 */
function openStore(): CreditsStore {
  return new CreditsStore(cloud as unknown as CloudClient, {
    getUserId: () => userId,
    check: () => {},
    subscribe: listener => {
      listeners.push(listener)
      return () => listeners.splice(listeners.indexOf(listener), 1)
    },
  })
}

function signIn(id: string | undefined): void {
  userId = id
  // Goes over a copy, since a listener that unsubscribes would shorten the array during the loop.
  for (const listener of [...listeners]) listener()
}

beforeEach(() => {
  vi.useFakeTimers()
  // Forgets the recorded calls only; the implementations given to `vi.fn` above stay in place.
  vi.clearAllMocks()
  localStorage.clear()
  listeners = []
  userId = 'ada'
  order = PENDING
  balance = 100
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Lets answers that are already due arrive without moving the clock, so no interval fires.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

test('all panels ask the cloud as one, and only while one is seen', async () => {
  const store = openStore()
  const stops = [store.watch(false), store.watch(false), store.watch(false)]
  await settle()
  // The first watcher's request is under way when the others ask; they only mark it to run once
  // more, which makes two calls and not one for each panel.
  expect(cloud.account.mock.calls.length).toBeLessThanOrEqual(2)
  expect(cloud.products).not.toHaveBeenCalled()
  cloud.account.mockClear()
  await vi.advanceTimersByTimeAsync(90_000)
  // 90 seconds hold three refreshes of 30 seconds, however many panels watch.
  expect(cloud.account).toHaveBeenCalledTimes(3)

  for (const stop of stops) stop()
  cloud.account.mockClear()
  // Long enough for four refreshes, and the focus event would add another, had the last stop not
  // removed both the timer and the listeners.
  await vi.advanceTimersByTimeAsync(120_000)
  window.dispatchEvent(new Event('focus'))
  expect(cloud.account).not.toHaveBeenCalled()
  expect(listeners).toEqual([])
})

test('a purchase is followed across restarts until its credits are there', async () => {
  const store = openStore()
  store.watch(true)
  await settle()
  expect(store.snapshot.get()).toMatchObject({ account: { balance: { balance: 100 } }, products: [PACK] })
  await store.buy(PACK)
  // Time for the check made at once and those after 3 and 6 seconds, all of which find the order
  // pending.
  await vi.advanceTimersByTimeAsync(7_000)
  expect(store.snapshot.get()).toMatchObject({ isBusy: false, order: PENDING, purchaseId: 'p1' })

  // The second store learns of 'p1' from local storage alone. The first is left watching, so both
  // follow the order from here on.
  const next = openStore()
  next.watch(false)
  await settle()
  expect(next.snapshot.get().purchaseId).toBe('p1')
  // Paid, but not yet on the account.
  order = { ...PENDING, status: 'paid', credit_status: 'fulfilled', credit_entry_id: null }
  await vi.advanceTimersByTimeAsync(3_000)
  expect(next.snapshot.get()).toMatchObject({ order, purchaseId: 'p1' })
  order = { ...order, credit_entry_id: 'entry_1' }
  balance = 600
  await vi.advanceTimersByTimeAsync(3_000)
  expect(next.snapshot.get()).toMatchObject({
    account: { balance: { balance: 600 } },
    order,
    purchaseId: undefined,
  })
  expect(readPendingCreditPurchase('ada')).toBeUndefined()
  // More than three check intervals pass without a call, so both stores have stopped following.
  cloud.order.mockClear()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(cloud.order).not.toHaveBeenCalled()
})

test('after ten minutes an unpaid order is checked only when the user comes back', async () => {
  writePendingCreditPurchase('ada', 'p1')
  const store = openStore()
  store.watch(false)
  // The tick at exactly 600,000 ms finds the limit reached and clears the timer instead of asking.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  cloud.order.mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(cloud.order).not.toHaveBeenCalled()
  window.dispatchEvent(new Event('focus'))
  // Needs no settling: the check calls the cloud before its first await.
  expect(cloud.order).toHaveBeenCalledOnce()
})

test('nothing of one user shows for the next, and for nobody nothing is asked', async () => {
  const store = openStore()
  store.watch(true)
  await settle()
  let answer = (_: unknown) => {}
  // Holds Ada's answer back so that it can be given after the user has changed.
  cloud.account.mockImplementationOnce(() => new Promise(resolve => (answer = resolve)) as never)
  void store.refresh()
  balance = 7
  signIn('grace')
  // Ada's 9999 belongs to an earlier generation and is dropped. The 7 comes from the request that
  // Grace's sign-in started, which didn't have to wait for Ada's to end.
  answer({ balance: { balance: 9999, by_type: {} }, entries: [], subscription: null, userId: 'ada' })
  await settle()
  expect(store.snapshot.get().account).toMatchObject({ balance: { balance: 7 }, userId: 'grace' })

  cloud.account.mockClear()
  signIn(undefined)
  await vi.advanceTimersByTimeAsync(60_000)
  // The panel still watches and two refresh intervals have passed, but without a user each refresh
  // returns early. `toEqual` ignores the `purchaseId` key that is present with the value
  // undefined.
  expect(store.snapshot.get()).toEqual({ isBusy: false, isLoading: false, products: [] })
  expect(cloud.account).not.toHaveBeenCalled()
})

test('a failure is told and the rest stays; a payment page that did not open is followed all the same', async () => {
  const store = openStore()
  store.watch(true)
  await settle()
  cloud.account.mockRejectedValueOnce(new Error("Couldn't reach Corvana Cloud."))
  await store.refresh()
  expect(store.snapshot.get()).toMatchObject({
    account: { balance: { balance: 100 } },
    error: "Couldn't reach Corvana Cloud.",
    isLoading: false,
  })
  // The order exists although no page opened, so its id must be kept; losing it could lead to a
  // second purchase.
  cloud.buy.mockResolvedValueOnce({ browserOpened: false, purchaseId: 'p2' })
  await store.buy(PACK)
  expect(store.snapshot.get()).toMatchObject({
    error: expect.stringMatching(/^Couldn't open the payment page/),
    purchaseId: 'p2',
  })
  expect(cloud.order).toHaveBeenCalledWith({ purchaseId: 'p2' })
})

// 129 characters is one more than the longest id accepted.
test.each(['with space', 'x'.repeat(129), ''])('%j is no purchase', stored => {
  localStorage.setItem('corvana:credit-purchase:ada', stored)
  expect(readPendingCreditPurchase('ada')).toBeUndefined()
})
