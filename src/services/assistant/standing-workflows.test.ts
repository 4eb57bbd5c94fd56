/*
 * Checks the autonomy switch against a test backend, and the interval wording and minimums as
 * plain functions. Backend, shop and service are set up once for the file. The first test carries
 * one stored row through its steps, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import { formatWorkflowInterval, minWorkflowIntervalHours } from './workflow-intervals.ts'

let backend: TestBackend
let shop: Shop
let setAutonomyEnabled: typeof import('./standing-workflows.ts')['setAutonomyEnabled']

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  // Loaded here because a static import would be evaluated before openTestApp has run; the typeof
  // import above is only a type and loads nothing.
  setAutonomyEnabled = (await import('./standing-workflows.ts')).setAutonomyEnabled
})
afterAll(() => backend.close())

/**
 * Reads the row straight from the database, to check what was stored and not just what the service
 * returned.
 */
const state = async () => {
  const [row] = await backend.database.query(
    'select enabled, paused_reason, enabled_by from store_autonomy_config where store_id = $1',
    [shop.id],
  )
  return row
}

test('the assistant is given the workflows by those who manage the settings', async () => {
  actAs(backend, shop.token)
  expect(await setAutonomyEnabled(shop.id, true)).toEqual({ enabled: true })
  expect(await setAutonomyEnabled(shop.id, false)).toEqual({ enabled: false })
  expect(await state()).toEqual({ enabled: false, paused_reason: null, enabled_by: shop.ownerId })

  // Written directly to set up a pause; switching on again must clear the reason.
  await backend.database.query(`update store_autonomy_config set paused_reason = 'too many failures'`)
  expect(await setAutonomyEnabled(shop.id, true)).toEqual({ enabled: true })
  expect(await state()).toMatchObject({ enabled: true, paused_reason: null })

  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(setAutonomyEnabled(shop.id, false)).rejects.toThrow('Your role does not allow this action.')
  // The refused call must leave the row as it was.
  expect(await state()).toMatchObject({ enabled: true })
})

test.each([
  [720, 'Once a month'],
  [504, 'Every 3 weeks'],
  [96, 'Every 4 days'],
  [5, 'Every 5 hours'],
])('%i hours are "%s"', (hours, label) => {
  expect(formatWorkflowInterval(hours)).toBe(label)
})

// The last template has no minimum of its own, so the general one of 1 hour applies.
test.each([
  ['seo_sweep', 336],
  ['draft_recurring_post', 168],
  ['tag_top_sellers', 1],
])('%s runs every %i hours at most', (template, hours) => {
  expect(minWorkflowIntervalHours(template)).toBe(hours)
})
