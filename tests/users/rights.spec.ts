/*
 * Checks that people who may look at a page but not change it see none of its change buttons. Each
 * row of the table becomes one test, which opens the page in that role and then again as the
 * owner.
 */
import { expect, signIn, test } from '../support/fixtures.ts'

const LOOKING = [
  ['cashier', '/gift-cards', /^(Issue Gift Card|Email Gift Card|Edit Gift Card|Delete Gift Card)$/],
  ['staff', '/customers?tab=tiers', /^(Add Tier|Edit tier|Delete tier)$/],
  ['manager', '/marketing', /^(New Campaign|Edit campaign|Delete campaign)$/],
  ['manager', '/dynamic-pricing', /^(Create Rule|Edit rule|Delete rule)$/],
  [
    'marketing',
    '/collections',
    /^(Add Collection|Record Payment|Write-off as Bad Debt|Edit Collection|Delete Collection)$/,
  ],
] as const

for (const [role, path, changes] of LOOKING) {
  test(`${role} looks at ${path} and is offered no change that would be refused`, async ({ page }) => {
    await signIn(page, role, path)
    // Waits for a row below the heading, since a page still loading has no buttons either.
    await expect(page.getByRole('table').getByRole('row').nth(1)).toBeVisible()
    await expect(page.getByRole('button', { name: changes })).toHaveCount(0)
    await signIn(page, 'owner', path)
    await expect(page.getByRole('table').getByRole('row').nth(1)).toBeVisible()
    // The owner's view proves that the pattern still matches real buttons.
    await expect(page.getByRole('button', { name: changes }).first()).toBeVisible()
  })
}
