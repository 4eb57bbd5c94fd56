/*
 * Runs a store through about a year of simulated trade on a test backend. `openStore` builds the
 * shared `Month`, each business is opened on it and hands over named steps, and these are spread
 * over the trading days by the seed. The main loop runs a day's steps, moves the clock, and after
 * some spells posts what waits and closes or reopens the books. At the end the caller gets the
 * month with its tally, to hold against the backend, and the names of steps that never succeeded.
 */
import { newId } from '@/foundation/runtime/new-id'
import { runPostingTick } from '@/services/accounting/posting-queue'
import { createCustomer } from '@/services/customers/customers-service'
import { Random } from '../../demo/random.ts'
import { rollUpJob } from '../../server/analytics/analytics.jobs.ts'
import { ageWholesale } from '../../server/wholesale/wholesale.jobs.ts'
import { actAs, dropNextResponse } from '../app-client.ts'
import type { TestBackend } from '../backend.ts'
import { runJobs } from '../jobs.ts'
import { addEmployee, openShop } from '../shops.ts'
import { passDays, pickZone } from './calendar.ts'
import { closeBooks, openBalances, reopenBooks } from './closing.ts'
import { openExpenses } from './expenses.ts'
import { openGiftCards } from './gift-cards.ts'
import { openInvoices } from './invoices.ts'
import { type Business, emptyTally, type Month, query } from './month.ts'
import { openPayouts } from './payouts.ts'
import { openReturns } from './returns.ts'
import { openStockroom } from './stockroom.ts'
import { openStorefront } from './storefront.ts'
import { openTill } from './till.ts'
import { openWholesale } from './wholesale.ts'

/**
 * The seed drives the generator that all businesses share, so a further draw anywhere shifts
 * everything drawn after it.
 */
export interface MonthSettings {
  seed: string
  isMarketplace: boolean
  pricesIncludeTax: boolean
}

/** Three days of trade in a row, then five quiet weeks. */
const SPELLS = 10
/**
 * With the 33 quiet days a spell lasts 36 days, and ten spells make 360.
 */
const BUSY_DAYS = 3
const QUIET_DAYS = 33
/**
 * Counts only the days on which steps run, 10 × 3 = 30. The loop over them is not the calendar,
 * which `month.day` holds.
 */
const TRADING_DAYS = SPELLS * BUSY_DAYS
/**
 * Opened one after another in this order. The stockroom comes first because it fills
 * `month.articles`, which others sell from. Opening may draw random numbers too, so a new order
 * changes what a seed leads to.
 */
const BUSINESSES = [
  openStockroom,
  openTill,
  openGiftCards,
  openStorefront,
  openReturns,
  openInvoices,
  openExpenses,
  openWholesale,
  openPayouts,
]

/**
 * The mode belongs to the whole deployment and not to a store, so the update has no condition.
 */
const setMode = (backend: TestBackend, isMarketplace: boolean) =>
  backend.database.query('update deployment_config set mode = $1', [
    isMarketplace ? 'marketplace' : 'standard',
  ])

async function openStore(backend: TestBackend, { seed, isMarketplace, pricesIncludeTax }: MonthSettings) {
  const shop = await openShop(backend, 'Duka')
  const random = new Random(seed)
  const month: Month = {
    backend,
    random,
    storeId: shop.id,
    timeZone: pickZone(random),
    isMarketplace,
    commissionRate: 0,
    taxOnTop: pricesIncludeTax ? 1 : 1.16,
    tokens: { owner: shop.token, cashier: await addEmployee(backend, shop, 'cashier') },
    day: 0,
    articles: [],
    customerIds: [],
    giftCardIds: [],
    purchases: [],
    closings: [],
    tally: emptyTally(),
  }
  await setMode(backend, isMarketplace)
  await query(month, `select app.provision_store($1, 'retail')`)
  // `query` passes the store's id as `$1` by itself, so the values given here start at `$2`.
  await query(
    month,
    `update stores set currency = 'KES', timezone = $2, b2b_enabled = true where id = $1`,
    month.timeZone,
  )
  // The 16 percent must agree with `taxOnTop` above: when prices exclude tax, 10.00 on the shelf
  // costs 10.00 × 1.16 = 11.60.
  await query(
    month,
    'update tax_settings set default_tax_rate = 16, prices_include_tax = $2 where store_id = $1',
    pricesIncludeTax,
  )
  actAs(backend, shop.token)
  for (const name of ['Amina', 'Baraka', 'Chege']) {
    const customer = await createCustomer({
      id: newId(),
      store_id: shop.id,
      name,
      email: `${name}@${shop.id}.test`,
    })
    month.customerIds.push(customer.id)
  }
  await openBalances(month)
  return month
}

/** The posting queue runs in the till's open page, over a line that sometimes breaks. */
async function postSome({ backend, random, tokens }: Month) {
  // The backend checks a cashier's entries, while a bookkeeper may write any.
  actAs(backend, tokens.cashier)
  // A response is lost in three of ten calls, and half of these have `arrives` set.
  if (random.chance(0.3)) dropNextResponse('create_journal_entry', { arrives: random.chance(0.5) })
  await runPostingTick()
}

/**
 * Moves the backend's clock and `month.day` together. The businesses compare days by the latter,
 * so time must not be passed in any other way.
 */
async function passTime(month: Month, days: number) {
  await passDays(month.backend, days)
  month.day += days
  await runJobs(month.backend, { schedules: [ageWholesale] })
}

/** Posts all that waits. A tick takes ten sales and ten orders. */
async function postAll(month: Month) {
  actAs(month.backend, month.tokens.cashier)
  // Rounds up: 41 purchases give ticks at 0, 10, 20, 30 and 40, five in all. With no purchases
  // there is none.
  for (let ticks = 0; ticks * 10 < month.purchases.length; ticks++) await runPostingTick()
}

/**
 * Opens a store and trades for a year, in an order that the seed decides. The books are closed within it, and go on.
 * Answers what never came to happen too.
 */
export async function runMonth(backend: TestBackend, settings: MonthSettings) {
  const month = await openStore(backend, settings)
  const { random, tokens } = month
  const businesses: Business[] = []
  for (const open of BUSINESSES) businesses.push(await open(month))

  const steps = businesses.flatMap(({ steps }) => Object.entries(steps))
  // Starts with every name, and a name is struck off at its first success.
  const missed = new Set(steps.map(([name]) => name))
  // A step with a count of 10 becomes ten separate plans. The first day drawn stays short of the
  // end, so that a plan which finds nothing to do has days left to be put off to.
  const plannedSteps = steps.flatMap(([name, [times, step]]) =>
    Array.from({ length: times }, () => ({
      name,
      step,
      trading: random.between(0, TRADING_DAYS - 3),
      turn: random.next(),
    })),
  )
  // The filter of each day keeps this order, so the steps of one day come mixed and not business
  // by business.
  plannedSteps.sort((a, b) => a.turn - b.turn)

  // The fourth and last event of the books falls four spells later, so a draw of 6 still ends with
  // spell 10.
  const closingSpell = random.between(3, 6)
  /** For some spells a marketplace is none, and still has to settle what it owes. */
  const pause = settings.isMarketplace ? random.between(2, 5) * BUSY_DAYS : TRADING_DAYS
  for (let trading = 0; trading < TRADING_DAYS; trading++) {
    // A pause at day 6 switches the marketplace off there and on again at day 15. Without a
    // marketplace `pause` is 30, which the loop never reaches.
    if (trading === pause || trading === pause + 3 * BUSY_DAYS) {
      month.isMarketplace = trading !== pause
      await setMode(backend, month.isMarketplace)
    }
    // The list is made before the day's first step, so a plan that is put off during the day waits
    // for the next one. What is put off past the last day is dropped.
    for (const plan of plannedSteps.filter((one) => one.trading === trading)) {
      // Set anew for each step, because steps and `postSome` may leave another user signed in.
      actAs(backend, tokens.owner)
      const happened = await plan.step().catch((cause) => {
        throw new Error(`Day ${month.day}, ${plan.name}: ${cause.message}`, { cause })
      })
      if (happened) missed.delete(plan.name)
      else plan.trading += 1
      if (random.chance(0.15)) await postSome(month)
    }
    await passTime(month, 1)
    if ((trading + 1) % BUSY_DAYS) continue
    // Taken before the quiet weeks pass, so that the closing date can be drawn from within them.
    const lastDay = month.day
    await passTime(month, QUIET_DAYS)
    // With a closing spell of 4, trading day 14 gives 15 / 3 - 4 = 1, the first closing. At 2 the
    // books are reopened, at 3 and 4 they are closed again.
    const spellsSince = (trading + 1) / BUSY_DAYS - closingSpell
    if (![1, 2, 3, 4].includes(spellsSince)) continue
    await postAll(month)
    actAs(backend, tokens.owner)
    if (spellsSince === 2) await reopenBooks(month)
    else await closeBooks(month, random.between(lastDay, month.day - 1))
  }

  // The figures are rolled up after the last sales are posted, and each business that has a
  // `closeYear` then finishes its own affairs. The owner is signed in last, for the checks of the
  // caller.
  await postAll(month)
  await rollUpJob.enqueue(backend.database, { daysBack: 0 }, { key: month.storeId, storeId: month.storeId })
  await runJobs(backend)
  for (const { closeYear } of businesses) await closeYear?.()
  actAs(backend, tokens.owner)
  return { month, missed: [...missed] }
}
