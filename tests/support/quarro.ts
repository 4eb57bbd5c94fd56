/*
 * Answers the page's requests to `quarro-admin` from a table of fixed replies, chosen by the
 * `action` in the request's JSON body. The caller gets the very object that the route reads, and
 * the route looks into it only when a request arrives, so an entry replaced in the middle of a
 * test counts from the next request on.
 */
import type { Page } from '@playwright/test'

const createdAt = '2026-03-01T10:00:00Z'
const lockedUser = {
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
    users: [lockedUser, { ...lockedUser, id: 'u2', email: 'bo@example.test', isSuspended: true }],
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

/** Answers for the storefront generator, which the test servers lack. Changes to the returned answers take effect. */
export async function standInForQuarro(page: Page): Promise<Record<string, object>> {
  // The copy is one level deep. An entry replaced in it stays with this caller, but an object
  // changed inside an entry would be changed for later callers too.
  const answers = { ...ANSWERS }
  await page.route('**/functions/v1/quarro-admin', (route) =>
    route.fulfill({ json: answers[route.request().postDataJSON().action] }),
  )
  return answers
}
