/*
 * Passes account, product and order queries to the cloud client, and starts purchases that are
 * paid for in the browser. Buying first creates an order, then opens the page derived from its
 * checkout URL, and hands the order's id back so that the page can ask for that order afterwards.
 */
import { shell } from 'electron'
import { z } from 'zod'
import { cloudApiClient } from '../../account/cloud-account.ts'
import { CloudIdSchema } from '../../account/cloud-records.ts'
import { paymentPageUrl } from '../../account/payment-page.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/** The user's credits. Money changes hands in the browser. */
export const cloudRouter = {
  account: rpcProcedureBuilder.handler(() => cloudApiClient().account()),
  products: rpcProcedureBuilder.handler(() => cloudApiClient().products()),
  order: rpcProcedureBuilder
    .input(z.object({ purchaseId: CloudIdSchema }))
    .handler(({ input }) => cloudApiClient().order(input.purchaseId)),

  buy: rpcProcedureBuilder
    .input(z.object({ stripePriceId: CloudIdSchema }))
    .handler(async ({ input }): Promise<{ browserOpened: boolean; purchaseId: string }> => {
      const order = await cloudApiClient().createOrder(input.stripePriceId)
      // An error here still rejects the call; just a failing `openExternal` is turned into
      // `false`.
      const address = paymentPageUrl(order.checkout_url, 'checkout')
      const browserOpened = await shell.openExternal(address).then(
        () => true,
        // The order stands, and the page can offer to try again.
        () => false,
      )
      return { browserOpened, purchaseId: order.purchase_id }
    }),

  portal: rpcProcedureBuilder.handler(async () => {
    // Unlike in `buy`, a browser that doesn't open rejects the call, so `false` is never answered.
    await shell.openExternal(paymentPageUrl(await cloudApiClient().portal(), 'portal'))
    return { browserOpened: true }
  }),
}
