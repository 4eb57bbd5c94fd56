/*
 * Checks the rules behind the sales history: file names, the filter for the server, CSV and
 * workbook cells, and what a receipt says of tax and goods. The functions are called directly,
 * without rendering a page. The store's zone is mocked and the clock is faked where a result
 * depends on today, so the expected times hold on any machine. Most cases start from one sale and
 * change the few fields they are about.
 */
import { read } from '@e965/xlsx'
import { afterEach, expect, test, vi } from 'vitest'
import { buildWorkbook, fitSheetColumns } from '@/foundation/files/workbook'
import { csvOf, sheetOf, VALUES } from './export-files.ts'
import { byUserColumns, marketingColumns, transactionColumns } from './history-exports.ts'
import { type HistoryFilter, historyFileLabel, INITIAL_FILTER, toSalesFilter } from './history-filter.ts'
import { periodBounds } from './period.ts'
import { areTaxedAlike, taxTerms } from './sale-figures.ts'
import { readSnapshot, toReceiptItem } from './sale-lines.ts'
import type { ListedSale } from './sales-history-service.ts'

// Fourteen hours ahead of UTC.
const ZONE = 'Pacific/Kiritimati'
// Keeps the rest of the module and replaces only the store that is open, from which the zone is
// read.
vi.mock('@/foundation/store/open-store', async (original) => ({
  ...(await original<object>()),
  readOpenStore: () => ({ timezone: ZONE }),
}))

// A faked clock would otherwise stay on for the tests that follow.
afterEach(() => vi.useRealTimers())

const MAY = { period: 'custom', customStart: '2024-05-01', customEnd: '2024-05-31' } as const

// An empty end makes the range "custom-range", and an empty start time leaves nothing before the
// hyphen.
test.each<[Partial<HistoryFilter>, string]>([
  [{}, 'last-7-days_0000-2359'],
  [{ ...MAY, isTimed: false }, '2024-05-01_to_2024-05-31'],
  [{ ...MAY, customEnd: '', windowStart: '' }, 'custom-range_-2359'],
  [{ period: 'today', isTimed: false }, 'today-2026-05-02'],
])('files of %j are named %s', (changes, label) => {
  // In the store it is already noon of 2 May, so "today" has to carry that date and not the first.
  vi.useFakeTimers({ now: new Date('2026-05-01T22:00:00Z') })
  expect(historyFileLabel({ ...INITIAL_FILTER, ...changes })).toBe(label)
})

test('a filter asks only for what narrows, by the clocks of the store', () => {
  // This is 05:30 on 11 May by the store's clocks.
  vi.useFakeTimers({ now: new Date('2026-05-10T15:30:00Z') })
  // Seven days are counted back from this very minute, not from midnight, and have no end. The
  // whole-day window and the "all" choices are left out.
  expect(toSalesFilter(INITIAL_FILTER, 'all')).toEqual({ from: '2026-05-03T15:30:00.000Z' })
  // Midnight of 1 May in the store is 10:00 UTC on 30 April, and the last millisecond of 31 May
  // falls just before 10:00 UTC that day.
  expect(toSalesFilter({ ...INITIAL_FILTER, ...MAY, windowEnd: '12:00' }, 'marketing')).toEqual({
    from: '2024-04-30T10:00:00.000Z',
    until: '2024-05-31T09:59:59.999Z',
    marketing: 'all',
    clock_start: '00:00',
    clock_end: '12:00',
    time_zone: ZONE,
  })
  // The store's 11 May began at 10:00 UTC on the tenth.
  expect(periodBounds({ period: 'today', customStart: '', customEnd: '' })).toEqual({
    from: '2026-05-10T10:00:00.000Z',
  })
  // Without a start the custom period sets no bounds, even though an end is given.
  expect(periodBounds({ ...MAY, customStart: '' })).toEqual({})
})

/**
 * The customer has a comma and quotes, the seller's name looks like a formula, and several amounts
 * are null, to try the awkward cells.
 */
const SALE: ListedSale = {
  id: 'sale',
  created_at: '2026-05-01T10:00:00Z',
  customer_id: 'c',
  customer_name: 'Tea, "fine" & Co',
  total: 12.5,
  subtotal_before_tax: null,
  change: null,
  tax_amount: null,
  tax: null,
  payment_method: 'cash',
  payment_provider: null,
  payments: [{ reference: 'QK1', picked_by: null }],
  created_by: null,
  processed_by_name: '=1+1',
  user_store_role: null,
  discount_breakdown: { subtotal: 13, promotions_total: 0, total_discounts: 0.5 },
  applied_promotions: [{ id: 'p' }],
  applied_campaigns: [],
  used_gift_cards: [],
  applied_automation_rules: [],
}

/**
 * Takes out the written date, so that the comparisons don't hang on its exact form.
 */
const withoutDate = (csv: string) => csv.replace(/"May 1.*?"/, 'DATE')

test('files have a line a sale that no spreadsheet runs', () => {
  // The apostrophe before =1+1 makes a spreadsheet show it as text. The quotes in the customer's
  // name are doubled and the missing change is 0.00.
  expect(withoutDate(csvOf([SALE], transactionColumns('UTC')))).toBe(
    `Transaction ID,Date,Customer,Total,Change,Payment Method,Payment Provider,Processed By,User Role,Payment Reference
sale,DATE,"Tea, ""fine"" & Co",12.50,0.00,cash,-,'=1+1,-,QK1`,
  )
  expect(csvOf([], byUserColumns('UTC'))).toBe('Transaction ID,Date,Processed By,Role,Total')
  // The promotion's discount is known to be zero and reads 0.00, while the three parts missing
  // from the breakdown read 0.
  expect(withoutDate(csvOf([SALE], marketingColumns('UTC'))).split('\n')[1]).toBe(
    'sale,DATE,"Tea, ""fine"" & Co",13.00,1,0,0,0,0.00,0,0,0,0.50,12.50',
  )
})

test('a workbook has dates that can be sorted, by the clocks of the store', () => {
  // B2 is the date of the first sale, below the headings. A cell of type "n" is a number, which
  // sorts by time, and 10:00 UTC is midnight of the next day in the store.
  const { Sheets } = read(buildWorkbook([sheetOf('Sales', [SALE], byUserColumns(ZONE, VALUES))]))
  expect(Sheets.Sales?.B2).toMatchObject({ t: 'n', w: '2026-05-02 00:00' })
})

test('columns of a sheet have room for their longest text, within limits', () => {
  // The narrowest column is 12 wide. A text of 20 gets 2 more, and one of 90 is held at 50.
  expect(fitSheetColumns([])).toEqual([{ wch: 12 }])
  expect(
    fitSheetColumns([
      ['a', 'b', 'c'],
      [1, 'x'.repeat(20), 'x'.repeat(90)],
    ]),
  ).toEqual([{ wch: 12 }, { wch: 22 }, { wch: 50 }])
})

// If goods less discounts plus tax make the total, tax came on top: 116 - 16 + 16 = 116. If they
// make it without the tax, the prices held it, and the rate is taken from the net: 16 of 116 - 16
// is 16%.
test.each([
  // The sale, what its goods came to, what was taken off, its tax, its total; then what the receipt says.
  ['prices without tax', 100, 0, 16, 116, false, 16],
  ['prices with tax', 116, 0, 16, 116, true, 16],
  ['as much taken off as taxed', 116, 16, 16, 116, false, 16],
  ['an offer on prices with tax', 126, 10, 16, 116, true, 16],
  ['a small sale', 5, 0, 0.69, 5, true, 16],
  ['a rate with decimals', 1000, 0, 71.25, 1071.25, false, 7.125],
  ['a sale too small to tell the store’s rate from 8.3', 3, 0, 0.25, 3.25, false, 8.25],
  ['lines rounded one by one', 100, 0, 8.26, 108.26, false, 8.25],
  ['no tax', 5, 0, 0, 5, false, 0],
])(
  '%s: the receipt tells how the sale was taxed',
  (_, subtotal, off, tax, total, pricesIncludeTax, taxRate) => {
    const sale = { ...SALE, total, tax, discount_breakdown: { subtotal, total_discounts: off } }
    // The store's own rate wins where rounding explains the gap: 8.25% of 3 is 0.2475, charged as
    // 0.25, which alone would suggest 8.33%. With three lines, 8.26 on 100 still passes for 8.25%.
    expect(taxTerms(sale, { storeRate: 8.25, lines: 3 })).toEqual({ pricesIncludeTax, taxRate })
  },
)

test('a receipt names no rate where a tax service charged the goods different ones', () => {
  const line = (subtotal: number, own_tax: number | null) => ({ subtotal, own_discount: 0, own_tax })
  // 0.28 on 3.33 is about 8.4%, yet a cent of rounding lies between it and 8%. A line that costs
  // nothing has no say.
  expect(areTaxedAlike([line(50, 4), line(3.33, 0.28), line(0, null)])).toBe(true)
  // Untaxed goods beside goods taxed at 8% are no rounding matter.
  expect(areTaxedAlike([line(50, 0), line(100, 8)])).toBe(false)
  expect(areTaxedAlike([line(50, null), line(100, null)])).toBe(true)
})

test('the receipt of an exchange says that its prices include tax', () => {
  const exchange = { ...SALE, total: 116, tax: 16, discount_breakdown: null }
  const terms = { pricesIncludeTax: true, taxRate: 16 }
  // With no breakdown to go by, the items' total stands in for the subtotal: 116 equals what was
  // paid, so the tax of 16 is inside.
  expect(taxTerms(exchange, { storeRate: 16, itemsTotal: 116 })).toEqual(terms)
  const discounted = { ...exchange, discount_breakdown: { total_discounts: 14 } }
  // Here 130 - 14 gives the 116 that was paid.
  expect(taxTerms(discounted, { storeRate: 16, itemsTotal: 130 })).toEqual(terms)
})

test('lines are read from their snapshot, whatever form it has', () => {
  const size = { variant_name: 'Size: 250 g', variant_attributes: { Size: '250 g' } }
  // Only the attribute's value joins the name, without its label, and below it isn't added to a
  // name that already has it.
  expect(readSnapshot({ name: 'Tea', ...size })).toEqual({ name: 'Tea, 250 g', isFree: false })
  expect(readSnapshot({ name: 'Tea, 250 g (FREE)', ...size, isFreeItem: true })).toEqual({
    name: 'Tea, 250 g (FREE)',
    isFree: true,
  })
  expect(readSnapshot('{"name": "Tea"}')).toEqual({ name: 'Tea', isFree: false })
  const unitCodes = ['35', '36']
  expect(readSnapshot({ name: 'Phone', scannedBarcodes: unitCodes })).toMatchObject({ unitCodes })
  // Broken JSON gives no name instead of an error, so one bad line can't keep a receipt from
  // opening.
  expect(readSnapshot('{')).toEqual({ name: null, isFree: false })
  // A line without a snapshot still gets a name, and a quantity of 0 is read as 1.
  expect(toReceiptItem({ items: null, quantity: 0, price: 3 })).toEqual({
    name: 'Unknown Item',
    quantity: 1,
    price: 3,
    isFree: false,
  })
})
