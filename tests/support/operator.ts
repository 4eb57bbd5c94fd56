import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import { connect, expect, keys, mailTo, openStore, signIn } from './fixtures.ts'

export interface FreshOperator {
  id: string
  email: string
  password: string
}

/** An operator of the test's own, so that parallel tests don't read each other's codes. */
export async function createOperator(capabilities = ['all']): Promise<FreshOperator> {
  const email = `operator-${randomBytes(4).toString('hex')}@e2e.test`
  const password = randomBytes(12).toString('hex')
  const { data, error } = await connect().auth.signUp({ email, password })
  if (!data.user) throw error
  const { id } = data.user
  const service = connect(keys().service)
  await service
    .from('users')
    .update({ is_super_admin: true, name: 'Olive Operator' })
    .eq('id', id)
    .throwOnError()
  const role = capabilities.includes('all') ? 'platform_owner' : 'analyst'
  await service.from('super_admin_roles').insert({ user_id: id, role, capabilities }).throwOnError()
  return { id, email, password }
}

/** The six digits of the newest mail to this address, with `subject` in its subject if given. */
export async function mailedCode(email: string, subject?: string): Promise<string> {
  return /\b\d{6}\b/.exec((await mailTo(email, subject)).text ?? '')?.[0] ?? ''
}

/** Signs a new operator in, gives the mailed code and opens the path. */
export async function signInOperator(
  page: Page,
  path = '/super',
  capabilities = ['all'],
): Promise<FreshOperator> {
  const operator = await createOperator(capabilities)
  await enterConsole(page, operator, path)
  return operator
}

/** Signs an operator in and gives the mailed code. */
export async function enterConsole(
  page: Page,
  operator: { email: string; password: string },
  path = '/super',
) {
  await signIn(page, operator, path)
  await expect(page.getByText('We sent a 6-digit code')).toBeVisible()
  // Operators are also mailed about the platform, at any time.
  await page.getByLabel('6-digit verification code').fill(await mailedCode(operator.email, 'sign-in code'))
  await page.getByRole('button', { name: 'Verify and continue' }).click()
  await expect(page.getByRole('button', { name: /^Account of/ })).toBeVisible()
}

/** Opens the operator's orders of a new store, for which the platform's account took 777.77 that no payout has. */
export async function chooseOwedStore(page: Page) {
  const store = await openStore('Owed Shop')
  await connect(keys().service)
    .from('online_orders')
    .insert({
      store_id: store.id,
      order_number: `OWED-${store.id.slice(0, 8)}`,
      total_amount: 777.77,
      payment_status: 'paid',
      paid_at: new Date().toISOString(),
      paid_to_platform: true,
    })
    .throwOnError()
  await signInOperator(page, '/super/orders')
  await expect(page.getByText('Choose a store to see what to pass on to it.')).toBeVisible()
  await page.getByRole('combobox', { name: 'Store', exact: true }).click()
  await page.getByPlaceholder('Search stores…').fill('Owed Shop')
  await page.getByRole('option', { name: /^Owed Shop/ }).click()
  return store
}
