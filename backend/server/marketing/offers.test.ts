/*
 * Runs the two marketing schedules against a test backend whose clock the tests move forward, and
 * checks both the rows and the recorded events. The backend, its clock and the event recorder are
 * shared by the tests. That is why rows are dated relative to `app.store_day`, and why
 * `takeEvents` is called to empty the recorder before the part that counts.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, recordEvents, runJobs } from '../../testing/jobs.ts'
import { openShop } from '../../testing/shops.ts'
import { emitEndedOffers, startScheduledOffers } from './offers.jobs.ts'

let backend: TestBackend
let takeEvents: Awaited<ReturnType<typeof recordEvents>>
beforeAll(async () => {
  backend = await openTestBackend()
  takeEvents = await recordEvents(backend)
})
afterAll(() => backend.close())

test('a scheduled offer starts on its first day, and one that is over never does', async () => {
  const shop = await openShop(backend, 'Corner')
  // Days are offsets from the store's today: "Over" ended yesterday, "Soon" starts in two days,
  // and "Draft" is in its period but not scheduled.
  for (const table of ['promotions', 'campaigns']) {
    await backend.database.query(
      `insert into ${table} (store_id, name, status, start_date, end_date)
       select $1, name, status, today + first, today + last
       from (select app.store_day($1)) t (today), (values
         ('Over', 'scheduled', -5, -1), ('Soon', 'scheduled', 2, 9), ('Draft', 'draft', 0, 9)) o (name, status, first, last)`,
      [shop.id],
    )
  }
  // Reads both tables together, so an offer started in each shows up as the same name twice.
  const active = async () =>
    (
      await backend.database.query<{ name: string }>(
        `select name from promotions where status = 'active' union all select name from campaigns where status = 'active'`,
      )
    ).map(({ name }) => name)

  await runJobs(backend, { schedules: [startScheduledOffers] })
  await moveClock(backend, '2 minutes')
  await runJobs(backend, { schedules: [startScheduledOffers] })
  expect(await active()).toEqual([])

  // Drops the events recorded so far, so that the check below sees only those of the start.
  await takeEvents()
  await moveClock(backend, '2 days')
  await runJobs(backend, { schedules: [startScheduledOffers] })
  expect(await active()).toEqual(['Soon', 'Soon'])
  // The array must match in length too: the promotion tells of its start, and the campaign that
  // starts with it records no event.
  expect(await takeEvents()).toMatchObject([{ type: 'promotion.activated' }])
})

test('a gift card and a promotion are told of once, on the day after their last', async () => {
  const shop = await openShop(backend, 'Ending')
  const run = () => runJobs(backend, { schedules: [emitEndedOffers] })
  await run()
  // Both statements break off where the shared ending supplies the shop, a code or name, and the
  // last day: yesterday, tomorrow and in nine days.
  for (const insert of [
    'insert into gift_cards (value, balance, store_id, code, expiry_date) select 50, 20,',
    `insert into promotions (status, store_id, name, end_date) select 'active',`,
  ])
    await backend.database.query(
      `${insert} $1, days, app.store_day($1) + days from unnest('{-1,1,9}'::integer[]) days`,
      [shop.id],
    )
  await takeEvents()
  const typesByDay = []
  for (let day = 0; day < 4; day++) {
    await run()
    typesByDay.push((await takeEvents()).map(({ type }) => type).sort())
    await moveClock(backend, '1 day')
  }
  // Day 0 is empty because the schedule already ran that day, before the rows existed. On day 1
  // the middle rows are in their last day, on day 2 that day is yesterday and both are told of,
  // and on day 3 nothing repeats.
  expect(typesByDay).toEqual([[], [], ['gift_card.expired', 'promotion.deactivated'], []])
})
