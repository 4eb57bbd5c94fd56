import { expect, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

const createdAt = '2026-03-01T10:00:00Z'
const locked = {
  id: 'u1',
  email: 'ada@example.test',
  lockedUntil: createdAt,
  failedLoginAttempts: 5,
  createdAt,
}
const report = (result?: object) => ({ available: true, result })

const ANSWERS: Record<string, object> = {
  overview: { overview: { workspaces: 1200, generatedAt: createdAt } },
  list_workspaces: { result: { total: 16, workspaces: [{ id: 'w1', name: 'Atelier', createdAt }] } },
  quarro_users: report({
    total: 2,
    users: [locked, { ...locked, id: 'u2', email: 'bo@example.test', isSuspended: true }],
  }),
  quarro_user_unlock: { result: {} },
  quarro_automations: report({
    autoAppliedCount: 5,
    merchantApprovedCount: 3,
    staleCount: 2,
    byStatus: { awaiting_review: 4 },
  }),
  quarro_storefront_health: report({
    autoFixSuccessRate: 0,
    topFingerprints: [{ fingerprint: 'f1', affectedStorefronts: 2 }],
  }),
  quarro_agencies: report({
    total: 1,
    agencies: [
      {
        id: 'a1',
        name: 'North',
        createdAt,
        domains: [
          { hostname: 'a.test', status: 'Pending_Validation' },
          { hostname: 'b.test', status: 'failed' },
        ],
      },
    ],
  }),
}

test("the generator's pages name the missing setting, show its figures and unlock a user", async ({
  page,
}) => {
  await signInOperator(page, '/super/quarro', ['quarro_admin'])
  await expect(page.getByRole('alert').filter({ hasText: 'Quarro is not reachable' })).toContainText(
    'QUARRO_URL',
  )

  const answers = { ...ANSWERS }
  await page.route('**/functions/v1/quarro-admin', (route) =>
    route.fulfill({ json: answers[route.request().postDataJSON().action] }),
  )
  for (const [path, text] of [
    ['', '1,200'],
    ['/workspaces', 'Unknown'],
    ['/automations', 'Awaiting Review'],
    ['/storefront-health', 'At least one fault is affecting more than one storefront.'],
    ['/agencies', '1 custom domain is not serving yet.'],
    ['/users', 'Showing 2 of 2'],
  ] as const) {
    await page.goto(`/super/quarro${path}`)
    await expect(page.getByText(text)).toBeVisible()
  }

  await page.getByRole('button', { name: 'Clear the failed-login lockout' }).click()
  await page.getByLabel('Why are you unlocking it?').fill('Phoned')
  await page.getByRole('button', { name: 'Unlock account' }).click()
  await expect(page.getByText('ada@example.test can sign in again.').first()).toBeVisible()

  answers.quarro_users = { ...answers.quarro_users, available: false }
  await page.reload()
  await expect(page.getByText('Not available on this Quarro')).toBeVisible()
})
