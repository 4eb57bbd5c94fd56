/*
 * Runs the rate refresh against a local HTTP service and a test database, and checks which rows of
 * one shop change. Both are opened once for the file and closed after its tests.
 */
import { afterAll, expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openShop } from '../../testing/shops.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { refreshRates } from './currencies.jobs.ts'

const backend = await openTestBackend()
/**
 * Answers alike for whatever base is asked; the 0 for GBP is there to be rejected.
 */
const service = await openStandIn({
  'GET /v6/latest/:base': () => Response.json({ rates: { USD: 1, KES: 129.5, EUR: 0.9, GBP: 0 } }),
})
afterAll(() => Promise.all([backend.close(), service.close()]))

test('automatic exchange rates follow the market each day, and those set by hand stay', async () => {
  backend.settings.client.exchangeRatesUrl = service.url
  const shop = await openShop(backend, 'Abroad')
  // USD is the base. KES is automatic and goes from 100 to 129.5; EUR is set by hand, so 0.8 stays
  // although the market says 0.9; GBP is automatic but keeps 0.7.
  await backend.database.query(
    `insert into store_currencies (store_id, currency_code, is_default, is_auto_conversion, exchange_rate)
     values ($1, 'USD', true, true, 1), ($1, 'KES', false, true, 100), ($1, 'EUR', false, false, 0.8),
       ($1, 'GBP', false, true, 0.7)`,
    [shop.id],
  )
  await runJobs(backend, { schedules: [refreshRates] })
  // The schedule is daily, so a day has to pass between the two runs.
  await moveClock(backend, '1 day')
  await runJobs(backend, { schedules: [refreshRates] })
  expect(
    await backend.database.query(
      'select currency_code as code, exchange_rate::float8 as rate from store_currencies where store_id = $1 order by 1',
      [shop.id],
    ),
  ).toEqual([
    { code: 'EUR', rate: 0.8 },
    { code: 'GBP', rate: 0.7 },
    { code: 'KES', rate: 129.5 },
    { code: 'USD', rate: 1 },
  ])
})
