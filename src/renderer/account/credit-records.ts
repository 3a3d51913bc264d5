/*
 * Derives the credit record types from the ipc client's own answers, turns those records into the
 * texts shown to the user, and keeps one unfinished purchase id per user. The texts depend only on
 * what is passed in. `isPurchaseCredited` is the shared test for a completed purchase: the status
 * message uses it here, and the credits store uses it to decide when to stop following an order.
 */
import { errorMessage } from '../../shared/error-message.ts'
import type { ipc } from '../base/ipc.ts'
import { keptText } from '../base/kept-value.ts'

/** What the cloud tells of the user's credits, and how it reads. */

export type CloudClient = typeof ipc.client.cloud
export type CreditAccount = Awaited<ReturnType<CloudClient['account']>>
export type CreditEntry = CreditAccount['entries'][number]
export type CreditProduct = Awaited<ReturnType<CloudClient['products']>>['products'][number]
export type CreditOrder = Awaited<ReturnType<CloudClient['order']>>

/** Paid, and the credits are on the account. */
export function isPurchaseCredited(
  order: Pick<CreditOrder, 'credit_entry_id' | 'credit_status' | 'status'>,
): boolean {
  // All three are needed: a paid and fulfilled order whose `credit_entry_id` is still null counts
  // as unfinished.
  return order.status === 'paid' && order.credit_status === 'fulfilled' && Boolean(order.credit_entry_id)
}

const creditFormat = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2, minimumFractionDigits: 2 })
export const formatCredits = (amount: number): string => creditFormat.format(amount)

export function formatProductPrice(product: Pick<CreditProduct, 'amount_cents' | 'currency'>): string {
  const format = new Intl.NumberFormat('en-US', {
    currency: product.currency.toUpperCase(),
    style: 'currency',
  })
  // An `amount_cents` of 1999 in 'usd' becomes 19.99 and reads "$19.99".
  return format.format(product.amount_cents / 100)
}

export function creditsErrorText(error: unknown): string {
  return errorMessage(error, "Couldn't load your credits. Please retry.")
}

/**
 * Any type other than 'debit' and 'grant' falls through to the balance adjustment.
 */
export function ledgerReasonLabel(entryType: string): string {
  if (entryType === 'debit') return 'Model usage'
  return entryType === 'grant' ? 'Credits added' : 'Balance adjustment'
}

export function purchaseStatusMessage(order: CreditOrder | undefined): string {
  // Tested before the plain 'paid' case, because a credited order is paid too and would otherwise
  // keep saying that its credits are being added.
  if (order && isPurchaseCredited(order)) return `${formatCredits(order.credits)} credits added.`
  if (order?.status === 'paid') return 'Payment received. Adding your credits…'
  if (order?.status === 'expired' || order?.status === 'failed') {
    return 'This payment did not complete. You can start another purchase.'
  }
  // Reached with no order answered yet as well as with a pending one.
  return 'Complete your payment in the browser, then return here. Your order is being checked.'
}

// The purchase that is being followed. It outlives the window, because the payment happens outside of it.

const pendingPurchase = (userId: string) =>
  keptText<string | undefined>(
    `corvana:credit-purchase:${userId}`,
    stored => (/^[\w-]{1,128}$/.test(stored) ? stored : undefined),
    undefined,
  )

/**
 * A stored id counts only if it has 1 to 128 letters, digits, underscores or hyphens; otherwise it
 * reads as undefined and nothing is followed.
 */
export function readPendingCreditPurchase(userId: string): string | undefined {
  return pendingPurchase(userId).read()
}

export function writePendingCreditPurchase(userId: string, purchaseId: string | undefined): void {
  // Without storage it is followed for as long as the window is open.
  pendingPurchase(userId).write(purchaseId)
}
