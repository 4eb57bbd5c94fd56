/*
 * Compares one scenario from several sides: its own tally, the journal, the stock, the
 * sub-ledgers, and the figures behind reports and dashboards. `checkMonth` reads the trial balance
 * once and hands it on as a function that adds up accounts by the start of their codes.
 * Comparisons are soft, so one run shows all the figures that differ and not just the first. Once
 * the checks are through, it moves on a day, closes the books and checks the closing, which is why
 * it changes the month it is given.
 */
import { expect } from 'vitest'
import { getStoreCreditSummary } from '@/features/returns/store-credits-service'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import {
  getBalanceSheet,
  getCashFlowStatement,
  getIncomeStatement,
  getTrialBalance,
} from '@/services/accounting/financial-statements'
import { sumOf } from '@/services/accounting/statement-rules'
import { getCustomerAggregateStatistics } from '@/services/customers/customer-statistics'
import { sumExpenses } from '@/services/expenses/expense-service'
import { getGiftCardAnalytics } from '@/services/marketing/gift-card-analytics'
import { getCollectionSummary } from '@/services/receivables/receivables-service'
import { loadProfitAnalysis } from '@/services/reports/profit-service'
import { getDaysRange, type ReportChannel } from '@/services/reports/report-periods'
import { generateComprehensiveReport, scopeArguments } from '@/services/reports/reports-service'
import { getWholesaleSummary } from '@/services/wholesale/orders-service'
import { marketplaceOrderService } from '@/storefront/orders/marketplace-order-service'
import { passDays } from './calendar.ts'
import { checkClosed, closeBooks } from './closing.ts'
import { dateOf, type Month, type Purchase, query } from './month.ts'

/** Debits less credits of the accounts whose codes start with any of these. */
type Ledger = (...codes: string[]) => number

/** All of them are the same to the cent. The names say in a failure which one is off. */
function expectSame(subject: string, figures: Record<string, number | undefined>): void {
  // A missing figure becomes NaN and shows up under its name. Adding 0 turns a negative zero into
  // 0, because `toEqual` tells the two apart.
  const cents = Object.entries(figures).map(
    ([name, figure]) => [name, roundToCents(figure ?? Number.NaN) + 0] as const,
  )
  // The first figure is the yardstick for the others, so the callers put the tally or the ledger
  // there in most comparisons.
  const expectedCents = cents.map(([name]) => [name, cents[0]?.[1]])
  expect.soft(Object.fromEntries(cents), subject).toEqual(Object.fromEntries(expectedCents))
  // `toEqual` takes NaN as equal to NaN, so figures that are all missing would pass without this.
  expect.soft(cents[0]?.[1], subject).not.toBeNaN()
}

/**
 * The SQL is used as a single value: it must give one column and at most one row. No row or null
 * counts as 0, and the cast lets the driver return a number.
 */
const figure = async (month: Month, sql: string) =>
  (await query<{ figure: number }>(month, `select coalesce((${sql}), 0)::float8 as figure`))[0]?.figure

const wholePeriod = (month: Month) => [dateOf(month, 0), dateOf(month, month.day)] as const

/** What the dashboard shows, of the whole year: its own ranges end after three months. */
async function dashboardOf(month: Month, channel: ReportChannel) {
  // Both calls get the same selection, so sales and products cover the same days and channel. The
  // limit of 1000 keeps the list of products from being cut short in a small scenario.
  const year = getDaysRange(...wholePeriod(month), month.timeZone)
  const selection = scopeArguments(month.storeId, { ...year, channel })
  return {
    ...unwrap(await backendClient.rpc('dashboard_sales', selection)),
    ...unwrap(await backendClient.rpc('dashboard_products', { ...selection, p_limit: 1000 })),
  }
}

/** Reports leave out an order that was cancelled or refunded, on the day it was placed. */
const countedPurchases = ({ purchases }: Month) =>
  purchases.filter(({ hasEnded, isExchange }) => !hasEnded && !isExchange)
const totalOf = (purchases: Purchase[]) => sumOf(purchases, ({ total }) => total)

async function checkJournal(month: Month, ledger: Ledger) {
  expectSame('trial balance', { balanced: 0, 'debits less credits': ledger('') })
  // Each part of the union yields rows only for what is amiss, so an empty list is the pass.
  // Account balances are kept on their normal side: 50 on a credit account becomes -50 before it
  // is compared with debits less credits.
  const faults = await query(
    month,
    `select 'not posted' as fault, last_accounting_error as detail from sales
     where store_id = $1 and accounting_status <> 'complete'
     union all select 'not posted', last_accounting_error from online_orders
     where store_id = $1 and paid_at is not null and accounting_status <> 'complete'
     union all select 'unbalanced entry', e.description
     from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id where e.store_id = $1
     group by e.id having sum(l.debit_amount) <> sum(l.credit_amount) or sum(l.debit_amount) <> e.total_debit
     union all select 'balance differs from its lines', a.account_code
     from chart_of_accounts a join account_types t on t.store_id = a.store_id and t.id = a.account_type_id
     where a.store_id = $1 and a.balance * case t.normal_balance when 'DEBIT' then 1 else -1 end <> (
       select coalesce(sum(debit_amount - credit_amount), 0) from journal_entry_lines where account_id = a.id)`,
  )
  expect.soft(faults).toEqual([])
}

async function checkStock(month: Month, ledger: Ledger) {
  const rows = await query<{ id: string; stock: number }>(
    month,
    'select variant_id as id, stock::int from inventory_tracking where store_id = $1',
  )
  // The whole maps are compared, so a variant that only one side knows fails as well as a wrong
  // count.
  expect
    .soft(Object.fromEntries(rows.map(({ id, stock }) => [id, stock])), 'stock')
    .toEqual(Object.fromEntries(month.articles.map(({ variantId, stock }) => [variantId, stock])))
  const inStock = sumOf(month.articles, ({ stock, cost }) => stock * cost)
  const { openingBank, delivered, writtenOff, hasNewCosts } = month.tally
  expectSame('inventory', { 'stock at cost': inStock, 'account 1201': ledger('1201') })
  // When costs have changed during the month, account 5002 is not held against the tally by
  // itself. The cost of goods below still covers it together with 5001.
  if (!hasNewCosts) expectSame('written off', { tally: writtenOff, 'account 5002': ledger('5002') })
  expectSame('put in by the owners', { tally: openingBank + delivered, 'account 3001': -ledger('3001') })
  // What was delivered and is no longer in stock must have gone to cost. With 1000 delivered and
  // 600 in stock, 400 lies in the two accounts, whether sold or written off.
  expectSame('cost of goods', {
    tally: delivered - inStock,
    'accounts 5001 and 5002': ledger('5001', '5002'),
  })
}

async function checkSubLedgers(month: Month, ledger: Ledger) {
  const { storeId, tally } = month
  const { by_status: owed } = await getCollectionSummary(storeId)
  const wholesale = await getWholesaleSummary(storeId)
  // Invoices that the tally marks as unbooked are in the collection summary but not in the
  // account, so they are taken off before wholesale is added.
  expectSame('receivables', {
    tally: tally.owed,
    'account 1101': ledger('1101'),
    'open receivables and wholesale invoices':
      owed.pending + owed.partial + owed.overdue - tally.unbookedInvoices + wholesale.outstanding,
  })
  expectSame('wholesale credit', { invoices: wholesale.outstanding, 'credit used': wholesale.credit_used })
  expectSame('gift cards', {
    tally: tally.giftCardBalances,
    'account 2003': -ledger('2003'),
    cards: (await getGiftCardAnalytics(storeId)).totalRemaining,
  })
  expectSame('store credit', {
    tally: tally.storeCredit,
    'account 2300': -ledger('2300'),
    credits: (await getStoreCreditSummary(storeId)).outstanding,
  })
  // Cash is handed back at once and leaves nothing to send, so the refunds table is summed without
  // it.
  expectSame('refunds that somebody has to send', {
    tally: tally.refundsToSend,
    refunds: await figure(
      month,
      `select sum(amount) from refunds where store_id = $1 and provider <> 'cash'`,
    ),
  })
  // Counts the returns refunded by the method of the sale itself. The part that went back to a
  // gift card is taken off, since it is not money paid out.
  const overpaid = await query(
    month,
    `select s.id, s.total, sum(r.refund_amount - r.gift_card_refund) as refunded
     from sales s join returns r on r.original_sale_id = s.id and r.refund_method = s.payment_method
     where s.store_id = $1 group by s.id having sum(r.refund_amount - r.gift_card_refund) > s.total`,
  )
  expect.soft(overpaid, 'sales that paid back more money than they took').toEqual([])
  expectSame('due from the marketplace', { 'after the last payout': 0, 'account 1105': ledger('1105') })
  expectSame('commission', {
    tally: tally.commission,
    'orders as paid': await figure(
      month,
      'select sum(commission_amount) from marketplace_order_splits where merchant_store_id = $1',
    ),
  })
  expectSame('commission kept', {
    'account 6017': ledger('6017'),
    orders: await figure(
      month,
      `select sum(worth.commission) from marketplace_order_splits split, app.split_worth(split) worth
       where split.merchant_store_id = $1`,
    ),
  })
  // Rebuilds the tax owed from the documents. A dispute gives back tax by its share of the goods:
  // with 16 tax, a total of 126, 10 for shipping and 58 resolved, 16 * 58 / 116 is 8. What an
  // order has given back cannot push its tax below zero. A cancelled order counts only outside a
  // marketplace group, and a void invoice not at all.
  expectSame('sales tax', {
    documents: await figure(
      month,
      `with given_back as (
         select r.online_order_id as order_id, i.tax_amount as tax from returns r join return_items i on i.return_id = r.id
         union all select online_order_id, tax_amount from refunds where is_partial
         union all select o.id, round(o.tax_amount * d.resolution_amount / (o.total_amount - o.shipping_amount), 2)
         from marketplace_disputes d join online_orders o on o.id = d.order_id)
       select sum(tax) from (
         select tax_amount as tax from sales where store_id = $1
         union all select -i.tax_amount from returns r join return_items i on i.return_id = r.id
         where r.store_id = $1 and r.channel = 'pos'
         union all select greatest(0, tax_amount - coalesce((select sum(tax) from given_back where order_id = o.id), 0))
         from online_orders o where store_id = $1 and app.is_paid(payment_status, paid_at)
           and (order_status <> 'cancelled' or marketplace_order_group_id is null)
         union all select o.tax_amount from b2b_purchase_orders o join b2b_invoices i on i.purchase_order_id = o.id
         where o.store_id = $1 and i.status <> 'void') taxes`,
    ),
    'account 2101': -ledger('2101'),
  })
}

/** The revenue in the books but for receivables, wholesale, and cancelled orders that are still to be refunded. */
const earnedBySales = (month: Month) =>
  figure(
    month,
    `with cancelled as (
       select id from online_orders
       where store_id = $1 and order_status = 'cancelled' and marketplace_order_group_id is null)
     select sum(l.credit_amount - l.debit_amount)
     from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
     join chart_of_accounts a on a.id = l.account_id
     where e.store_id = $1 and a.account_code like '4%'
       and e.reference_type ~ '^(SALE|RETURN|ONLINE_ORDER|MARKETPLACE)' and e.reference_id::uuid not in (
         select id from cancelled union select id from refunds where online_order_id in (select * from cancelled)
         union select id from returns where online_order_id in (select * from cancelled))`,
  )

async function checkSales(month: Month) {
  const { storeId, timeZone } = month
  const [startDate, endDate] = wholePeriod(month)
  for (const channel of ['both', 'pos', 'online'] as const) {
    // The same filter serves all three rounds, so the tally for both channels is the sum of the
    // two others.
    const sales = countedPurchases(month).filter(
      (purchase) => channel === 'both' || purchase.channel === channel,
    )
    const dashboard = await dashboardOf(month, channel)
    const period = { period: 'custom', customStart: startDate, customEnd: endDate } as const
    const report = await generateComprehensiveReport(storeId, { ...period, channel, timeZone })
    const profit = await loadProfitAnalysis(storeId, { startDate, endDate, channel })

    expectSame(`sales, ${channel}`, {
      tally: totalOf(sales),
      dashboard: dashboard.totalSales,
      report: report.salesOverview.totalRevenue,
      'by payment method': sumOf(report.paymentMethods, ({ revenue }) => revenue),
    })
    expectSame(`units, ${channel}`, {
      tally: sumOf(sales, ({ units }) => units),
      dashboard: dashboard.totalItemsSold,
      report: report.salesOverview.totalItems,
    })
    // The books are compared in the round for both channels alone, because `earnedBySales` does
    // not tell channels apart. Spreading `false` adds no key.
    expectSame(`what sales earned, ${channel}`, {
      profit: profit.summary.total_revenue,
      'by month': sumOf(profit.monthly, ({ revenue }) => revenue),
      ...(channel === 'both' && { books: await earnedBySales(month) }),
    })
    // The set keeps the order in which days first occur, and the lists below are compared in
    // order. A day without counted sales is not expected in either of them.
    const days = [...new Set(sales.map(({ day }) => day))].map((day) => {
      const ofDay = sales.filter((sale) => sale.day === day)
      return [dateOf(month, day), ofDay.length, totalOf(ofDay)]
    })
    expect
      .soft(
        dashboard.days.map((day) => [day.date, day.count, day.revenue]),
        `dashboard days, ${channel}`,
      )
      .toEqual(days)
    expect
      .soft(
        report.dailyTrends.map((day) => [day.date, day.transactions, day.revenue]),
        `report days, ${channel}`,
      )
      .toEqual(days)
  }

  const sales = countedPurchases(month)
  expectSame('sales to customers', {
    tally: totalOf(sales.filter(({ hasCustomer }) => hasCustomer)),
    customers: (await getCustomerAggregateStatistics(storeId)).totalSales,
  })
  expectSame('online revenue', {
    tally: totalOf(sales.filter(({ channel }) => channel === 'online')),
    'order statistics': (await marketplaceOrderService.getStoreOrderStats(storeId)).total_revenue,
  })
  const { paid_revenue } = unwrap(
    await backendClient.rpc('get_online_order_stats', { p_store_id: storeId }).single(),
  )
  // Exchanges count here, unlike in the figures above: just the orders that were cancelled or
  // refunded are left out.
  expectSame('paid orders', {
    tally: totalOf(month.purchases.filter(({ channel, hasEnded }) => channel === 'online' && !hasEnded)),
    'above the order list': paid_revenue,
  })

  // A refund counts on its own there.
  const soldOnline = month.purchases.filter(
    ({ channel, wasCancelled }) => channel === 'online' && !wasCancelled,
  )
  expectSame('gross online revenue', {
    tally: totalOf(soldOnline),
    analytics: await figure(month, 'select sum(revenue) from analytics_daily where store_id = $1'),
  })
}

/** Every entry counts on the store's day of its business, whenever it was posted. */
async function checkDays(month: Month) {
  // Type and day form one key, so an entry that is posted on the wrong day shows up twice in the
  // difference: missing on one day and extra on another.
  const saleDays = await query<{ day: string; count: number }>(
    month,
    `select reference_type || ' ' || entry_date as day, count(*)::int from journal_entries
     where store_id = $1 and reference_type in ('SALE', 'ONLINE_ORDER') group by 1`,
  )
  const purchases: Record<string, number> = {}
  // `knownFrom` sets the day here, where the sales figures above go by `day`. One entry is
  // expected for each purchase, including those that were later cancelled.
  for (const { channel, knownFrom } of month.purchases) {
    const day = `${channel === 'pos' ? 'SALE' : 'ONLINE_ORDER'} ${dateOf(month, knownFrom)}`
    purchases[day] = (purchases[day] ?? 0) + 1
  }
  expect
    .soft(Object.fromEntries(saleDays.map(({ day, count }) => [day, count])), 'days of sales')
    .toEqual(purchases)

  // Closing entries are left out because they empty the accounts without being expenses. Days that
  // come to zero are dropped, as they are from the tally below.
  const expenseDays = await query<{ day: string; amount: number }>(
    month,
    `select a.account_code || ' ' || d.entry_date as day, sum(d.debit - d.credit)::float8 as amount
     from ledger_days d join chart_of_accounts a on a.id = d.account_id
     where d.store_id = $1 and a.account_code in ('6001', '6011') and d.reference_type <> 'CLOSING'
     group by 1 having sum(d.debit - d.credit) <> 0`,
  )
  const expenses: Record<string, number> = {}
  for (const { account, day, amount } of month.tally.bookedExpenses) {
    const accountDay = `${account} ${dateOf(month, day)}`
    // Rounded after each step, so that binary fractions do not pile up. An expense of 50 that is
    // taken back the same day then reaches exactly 0, and its key is removed.
    expenses[accountDay] = roundToCents((expenses[accountDay] ?? 0) + amount)
    if (!expenses[accountDay]) delete expenses[accountDay]
  }
  expect
    .soft(Object.fromEntries(expenseDays.map(({ day, amount }) => [day, amount])), 'days of expenses')
    .toEqual(expenses)
}

async function checkStatements(month: Month, ledger: Ledger) {
  const { storeId, tally, purchases } = month
  const [startDate, endDate] = wholePeriod(month)
  const dashboard = await dashboardOf(month, 'both')
  const income = await getIncomeStatement(startDate, endDate, storeId)
  const sheet = await getBalanceSheet(endDate, storeId)
  const cashFlow = await getCashFlowStatement(startDate, endDate, storeId)

  // Gets from money paid to revenue in the books. Gift card payments, billed amounts and the
  // purchases that reports leave out are added, and returns are taken off. Account 2101 holds tax
  // as a credit, so adding it subtracts: a sale of 116 with 16 tax gives 100.
  expectSame('revenue', {
    'income statement': income.totalRevenue,
    ledger: -ledger('4'),
    // The dashboard shows what was paid for sales, with tax and before returns.
    'from the dashboard':
      dashboard.totalSales +
      tally.paidByGiftCard +
      tally.billed +
      totalOf(purchases.filter(({ hasEnded, isExchange }) => hasEnded || isExchange)) -
      sumOf(purchases, ({ returned }) => returned) +
      ledger('2101'),
  })
  const { returns } = await loadProfitAnalysis(storeId, { startDate, endDate, channel: 'both' })
  expectSame('returns', { tally: tally.returnedGoods, report: returns.total_refund_amount })
  // The ledger side starts from all accounts in 6 and removes those that no expense list shows.
  // Unpaid expenses are added, because the tally and the lists already have them.
  expectSame('expenses', {
    tally: tally.expensesPaid + tally.expensesUnpaid,
    dashboard: sumOf(dashboard.finance, ({ expenses }) => expenses),
    list: (await sumExpenses(storeId, { from: startDate, to: endDate, deleted: false })).total,
    // The books take an expense when it is paid. Gift cards, commission and payout adjustments are in no list.
    ledger: ledger('6') - ledger('6004', '6017') + tally.payoutAdjustments + tally.expensesUnpaid,
  })
  expectSame('cash', { tally: tally.cash, ledger: ledger('1001') })
  expectSame('bank', { tally: tally.bank, ledger: ledger('1002') })
  // The net cash flow does not contain the opening money in the bank, so it is added to reach the
  // balance of the two accounts.
  expectSame('cash flow', {
    ledger: ledger('1001', '1002'),
    'net cash flow': cashFlow.netCashFlow + tally.openingBank,
    'ending balance': cashFlow.endingCashBalance,
  })
  expectSame('balance sheet', {
    ledger: ledger('1'),
    assets: sheet.totalAssets,
    'liabilities and equity': sheet.totalLiabilities + sheet.totalEquity,
  })

  // For day 30 the halves are days 0 to 15 and 16 to 30. They neither overlap nor leave a gap,
  // which lets their profits add up to that of the whole period.
  const middle = Math.floor(month.day / 2)
  const halves = []
  for (const [from, to] of [
    [startDate, dateOf(month, middle)],
    [dateOf(month, middle + 1), endDate],
  ] as const) {
    const statement = await getIncomeStatement(from, to, storeId)
    const { bottomLine } = await loadProfitAnalysis(storeId, {
      startDate: from,
      endDate: to,
      channel: 'both',
    })
    expectSame(`revenue from ${from}`, { statement: statement.totalRevenue, report: bottomLine?.revenue })
    expectSame(`profit from ${from}`, { statement: statement.netIncome, report: bottomLine?.net_profit })
    halves.push(statement)
  }
  // Income is a credit and costs are debits, so debits less credits of the three groups is the
  // profit with its sign turned.
  expectSame('profit', {
    ledger: -ledger('4', '5', '6'),
    statement: income.netIncome,
    'both halves': sumOf(halves, ({ netIncome }) => netIncome),
  })
}

/** Holds the books, the stock and every page's figures against each other and against the scenario's own tally. */
export async function checkMonth(month: Month): Promise<void> {
  const accounts = await getTrialBalance(month.storeId)
  // What a closing has moved to equity was earned all the same.
  const closedAmount = (code: string) => sumOf(month.closings, ({ moved }) => moved.get(code) ?? 0)
  // Matches by the start of the code: '4' takes in 4001 and 4003, while '1201' names one account.
  // An account that fits several of the codes is counted once. The figures come from one reading,
  // so postings made during the checks do not appear in them.
  const ledger: Ledger = (...codes) =>
    sumOf(
      accounts.filter(({ account_code }) => codes.some((code) => account_code.startsWith(code))),
      (account) => account.debit_balance - account.credit_balance + closedAmount(account.account_code),
    )
  // The checks run before the clock moves, because their periods end on `month.day` and they use
  // the balances read above.
  await checkJournal(month, ledger)
  await checkStock(month, ledger)
  await checkSubLedgers(month, ledger)
  await checkSales(month)
  await checkStatements(month, ledger)
  await checkDays(month)
  // No day is closed before it is over.
  await passDays(month.backend, 1)
  // The scenario's day has to follow the backend's clock. `closeBooks` then gets the day before,
  // which is the last one that the checks covered.
  month.day += 1
  await closeBooks(month, month.day - 1)
  await checkClosed(month)
}
