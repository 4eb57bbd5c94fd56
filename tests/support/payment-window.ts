import type { Page } from '@playwright/test'
import type { Providers } from '../../backend/testing/providers.ts'

/** Stands in for the window of the storefront's payment processor: the shopper pays in it, or closes it. */
export async function payInWindow(
  page: Page,
  providers: Providers,
  isPaying: () => boolean = () => true,
): Promise<void> {
  await page.exposeFunction('takePayment', (reference: string, amount: number, currency: string) => {
    providers.payments.set(reference, { state: isPaying() ? 'paid' : 'open', amount, currency })
    return isPaying()
  })
  await page.route('**/v1/inline.js', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `PaystackPop = { setup: (asked) => ({ openIframe: () => takePayment(asked.ref, asked.amount, asked.currency)
        .then((isPaid) => isPaid ? asked.callback() : asked.onClose()) }) }`,
    }),
  )
}
