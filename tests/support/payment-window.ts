import type { Page } from '@playwright/test'
import type { Providers } from '../../backend/testing/providers.ts'

/** Stands in for the window of the storefront's payment processor: the shopper pays in it, or closes it. */
export async function payInWindow(
  page: Page,
  providers: Providers,
  isPaying: () => boolean | Promise<boolean> = () => true,
): Promise<void> {
  await page.exposeFunction('takePayment', async (reference: string, amount: number, currency: string) => {
    const isPaid = await isPaying()
    providers.payments.set(reference, { state: isPaid ? 'paid' : 'open', amount, currency })
    return isPaid
  })
  await page.route('**/v1/inline.js', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `PaystackPop = { setup: (asked) => ({ openIframe: () => takePayment(asked.ref, asked.amount, asked.currency)
        .then((isPaid) => isPaid ? asked.callback() : asked.onClose()) }) }`,
    }),
  )
}
