/*
 * Opens each listed page as a store fresh from `openStore` and checks that it shows its empty
 * message and offers no search box or combobox. One loop in a single test goes through the pairs,
 * so the first page that fails keeps the later ones from being tried.
 */
import { expect, openStore, signIn, test } from '../support/fixtures.ts'

const EMPTY_LISTS = [
  ['/inventory', 'No products found'],
  ['/product-specifications', 'No products found'],
  ['/dynamic-pricing?tab=products', 'No products yet'],
  ['/ecommerce?section=messaging', 'No Conversations'],
  ['/ecommerce?section=reviews', 'No reviews yet'],
  ['/customers', 'No customers found'],
  ['/gift-cards', 'No gift cards found'],
  ['/expenses', 'No expenses yet'],
  ['/sales/history', 'No sales yet'],
  ['/sales/sold-items', 'No sales yet'],
  ['/returns?tab=credits', 'No store credit yet'],
  ['/cms?tab=subscribers', 'No subscribers yet'],
] as const

test('a new store has nothing to search or filter where nothing is yet', async ({ page }) => {
  await signIn(page, await openStore(), '/profile')
  const main = page.getByRole('main')
  for (const [path, text] of EMPTY_LISTS) {
    await page.goto(path)
    await expect(main.getByText(text, { exact: true })).toBeVisible()
    // A count of zero also holds while a page is still loading, so the message has to be visible
    // first.
    await expect(main.getByRole('searchbox').or(main.getByRole('combobox')), path).toHaveCount(0)
  }
})
