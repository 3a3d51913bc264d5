import { CloudAuthError } from './cloud-error.ts'

const HOSTS = { checkout: 'checkout.stripe.com', portal: 'billing.stripe.com' }

/** The address of the payment provider's page, and of no other: the user is about to enter a card there. */
export function paymentPageUrl(text: string, kind: keyof typeof HOSTS): string {
  const url = URL.canParse(text) ? new URL(text) : undefined
  // `host` holds the port, too.
  if (url?.protocol !== 'https:' || url.host !== HOSTS[kind] || url.username || url.password) {
    throw new CloudAuthError('SERVICE_UNAVAILABLE', 'The payment page could not be opened. Please retry.')
  }
  return url.href
}
