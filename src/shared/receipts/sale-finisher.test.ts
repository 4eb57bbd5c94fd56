/*
 * Runs `finishSale` against a test backend and checks its three results: the audit entry, the
 * calls for the PDF and the slip from a desktop till. `beforeAll` opens the backend, creates an
 * account with a store, inserts a sale row and writes both ids into the shared `sale` object,
 * which the tests then pass on or copy with changes. The PDF functions are mocks that start afresh
 * for each test. Printer settings and audit entries stay in the database from one test to the
 * next, so the order of the tests matters.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createAccount } from '../../../backend/server/auth/accounts.ts'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openDesktopShell } from '../../devices/testing/desktop-shell.ts'
import type { PosPaymentDetails } from '../../services/checkout/sale-payload.ts'
import type { ReceiptData } from './receipt-data.ts'
import type { FinishedSale } from './sale-finisher.ts'

let backend: TestBackend
/**
 * Assigned by a dynamic import in `beforeAll`, so that the module and what it imports load after
 * the backend is open and `location` is stubbed.
 */
let finishSale: typeof import('./sale-finisher.ts')['finishSale']
let settings: typeof import('../../services/settings/store-settings-service.ts')

/**
 * Vitest moves `vi.mock` above the imports, so its factory can only use values that `vi.hoisted`
 * has made by then.
 */
const files = vi.hoisted(() => ({ printReceiptPdf: vi.fn(), downloadReceiptPdf: vi.fn() }))
vi.mock('@/shared/receipts/receipt-files', () => files)

/**
 * The amounts agree with each other: 5 × 260 = 1300, less 30 and 20 gives 1250. At 16 % included
 * tax, 1250 / 1.16 = 1077.59, which leaves 172.41 as tax. From 1300 in cash, 50 is change.
 */
const details: PosPaymentDetails = {
  checkoutKey: '',
  method: 'cash',
  provider: 'cash',
  reference: null,
  amountPaid: 1300,
  change: 50,
  total: 1250,
  tax: 172.41,
  subtotalBeforeTax: 1077.59,
  pricesIncludeTax: true,
  promotionDiscount: 30,
  campaignDiscount: 0,
  automationDiscount: 0,
  giftCardDiscount: 20,
  taxRate: 16,
  taxBreakdown: null,
  taxSource: null,
  giftCardId: null,
  giftCardCode: null,
  automationRuleId: null,
  automationRuleName: null,
  appliedPromotions: [],
  appliedCampaigns: [],
  promotionDiscounts: [],
  campaignDiscounts: [],
  freeItems: [{ originalProductId: 'a', productId: 'b', variantId: 'c', name: 'Biscuit', quantity: 1 }],
}
/**
 * `beforeAll` fills in the two empty ids. The single cart line holds five units, which tells a
 * count of lines from a count of units.
 */
const sale: FinishedSale = {
  saleId: '',
  storeId: '',
  cartItems: [
    { name: 'Coffee', variant_name: 'Small', variant_attributes: { Size: '250 g' }, quantity: 5, price: 260 },
  ],
  details,
  actualPaymentMethod: 'cash',
  storeDetails: { storeName: 'Corner' },
  processedByName: 'Amina',
  saleTimestamp: '2026-03-05T22:30:00.000Z',
  customerName: null,
  customerPhone: null,
  currency: { code: 'KES', symbol: 'KSh' },
}
const lastEvent = async () => {
  // Newest first, because each finished sale adds an entry and earlier ones remain.
  const [event] = await backend.database.query(
    'select action, entity_id, entity_label, summary, metadata from audit_log where action = $1 order by occurred_at desc limit 1',
    ['sale.completed'],
  )
  return event
}

beforeAll(async () => {
  backend = await openTestApp()
  vi.stubGlobal('location', { origin: 'https://till.test' })
  const { registerAccount } = await import('../../foundation/auth/registration-service.ts')
  settings = await import('../../services/settings/store-settings-service.ts')
  finishSale = (await import('./sale-finisher.ts')).finishSale
  const owner = {
    name: 'Ada',
    email: 'ada@shop.test',
    password: 'Difference1',
    role: 'owner',
    store_name: 'Corner',
  }
  await createAccount(backend, owner)
  sale.storeId = (await registerAccount(owner)).defaultStore?.id ?? ''
  // The sale gets a real row, and the id that the database returns is the one the audit entry is
  // compared with.
  const [row] = await backend.database.query<{ id: string }>(
    `insert into sales (store_id, total, payment_method) values ($1, 1250, 'cash') returning id`,
    [sale.storeId],
  )
  sale.saleId = row?.id ?? ''
})
afterAll(() => backend.close())
beforeEach(() => {
  // The reset also drops the rejection that a test may have set; both functions then resolve
  // again.
  for (const file of Object.values(files)) file.mockReset().mockResolvedValue(undefined)
})

test('a sale is told to the log and handed out as PDF', async () => {
  // A printer is connected, but the store has not turned on `autoprint`, so the list of printouts
  // must stay empty.
  const printed = openDesktopShell([{ id: 'counter', name: 'Counter' }])
  await finishSale(sale)
  expect(await lastEvent()).toEqual({
    action: 'sale.completed',
    entity_id: sale.saleId,
    entity_label: `#${sale.saleId}`,
    summary: 'Sale for 1,250 (walk-in) — 1 item, paid by cash, discounts 50',
    metadata: { total: 1250, item_count: 1, payment_method: 'cash', discounts: 50, customer_name: null },
  })
  expect(printed).toEqual([])
  // The variant shows by its attribute, "250 g", and not by its name. The free biscuit is listed
  // at 0, so the subtotal stays 5 × 260 = 1300.
  const receipt: Partial<ReceiptData> = {
    items: [
      { name: 'Coffee, 250 g', quantity: 5, price: 260 },
      { name: 'Biscuit', quantity: 1, price: 0, isFree: true },
    ],
    subtotal: 1300,
    servedByUser: 'Amina',
  }
  expect(files.printReceiptPdf).toHaveBeenCalledWith(expect.objectContaining(receipt))
  expect(files.downloadReceiptPdf).toHaveBeenCalledWith(expect.objectContaining(receipt))
})

test("the PDF has the paper, margins and footer of the store's printer settings", async () => {
  // Zero is how the settings keep an empty number: the layout must turn it into one copy and into
  // null margins. The top margin of 10 mm becomes 10 × 2.83465 = 28.3465 points.
  const empty = { copies: 0, margin_left: 0, margin_right: 0 }
  await settings.updatePrinterSettings(sale.storeId, {
    ...empty,
    paper_size: '58mm',
    margin_top: 10,
    footer: 'No refunds after 7 days',
  })
  await finishSale(sale)
  expect(files.printReceiptPdf.mock.lastCall?.[0].printerSettings).toEqual({
    paper_size: '58mm',
    copies: 1,
    footer: 'No refunds after 7 days',
    margin_top: 28.3465,
    margin_left: null,
    margin_right: null,
  })
})

test('a store that wants it gets a slip from the till as well, whatever the printer does', async () => {
  // The second half of this test makes steps fail, and `finishSale` logs those failures.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  await settings.updatePrinterSettings(sale.storeId, { autoprint: true, default_printer: 'thermal' })
  const printed = openDesktopShell([{ id: 'counter', name: 'Counter' }])
  await finishSale({ ...sale, customerName: 'Zoë' })
  expect((await lastEvent())?.summary).toMatch(/^Sale for 1,250 to Zoë — /)
  // Runs of spaces shrink to one, so that the comparison doesn't depend on the width of the paper.
  // The slip has "Zoe" where the audit entry keeps "Zoë".
  const lines = printed[0]?.printout.lines.map(({ text }) => text.replace(/ +/g, ' ')) ?? []
  expect(lines).toEqual(
    expect.arrayContaining([
      '5x Coffee, 250 g KSh 1,300.00',
      '1x Biscuit KSh 0.00',
      'Change: KSh 50.00',
      'Customer Zoe',
    ]),
  )
  expect(printed[0]?.printout.deeds.at(-1)).toBe('drawer')

  // Now the slip has no printer and the PDF fails too, yet `finishSale` must still resolve.
  openDesktopShell([])
  files.printReceiptPdf.mockRejectedValue(new Error('no room'))
  await finishSale({ ...sale, storeDetails: null, processedByName: null })
  expect(files.printReceiptPdf).toHaveBeenLastCalledWith(expect.objectContaining({ servedByUser: 'System' }))
  // The one call is from the first sale: when printing the PDF rejects, the download after it is
  // skipped.
  expect(files.downloadReceiptPdf).toHaveBeenCalledTimes(1)
})
