import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { createAccount } from '../../backend/server/auth/accounts.ts'
import { openTestApp } from '../../backend/testing/app-client.ts'
import type { TestBackend } from '../../backend/testing/backend.ts'
import { openDesktopShell } from './testing/desktop-shell.ts'
import type { ThermalReceipt } from './thermal-receipt-data.ts'

let backend: TestBackend
let printing: typeof import('./receipt-printing.ts')
let auth: typeof import('../foundation/auth/auth-service.ts')
let client: typeof import('../foundation/backend/backend-client.ts')
let settings: typeof import('../services/settings/store-settings-service.ts')

const phone = vi.hoisted(() => ({
  initialize: vi.fn(),
  getBondedDevices: vi.fn(),
  connect: vi.fn(),
  write: vi.fn(),
  disconnect: vi.fn(),
}))
vi.mock('@capacitor-community/bluetooth-le', () => ({ BleClient: phone }))

const shops = { ada: { id: '', userId: '', sale: '' }, bob: { id: '', userId: '', sale: '' } }
const person = (name: string) => ({ name, email: `${name}@shop.test`, password: 'Difference1' })
const receiptOf = (sale: string): ThermalReceipt => ({
  store: { name: 'Shop' },
  saleId: sale,
  receiptNumber: sale,
  date: new Date(),
  items: [{ name: 'Tea', quantity: 1, price: 1, total: 1 }],
  subtotal: 1,
  discount: 0,
  tax: 0,
  total: 1,
  paymentMethod: 'card',
})
const log = (sale: string) =>
  backend.database.query(
    'select store_id, printer_name, print_status, error_message, printed_by, is_reprint from printed_receipts_log where sale_id = $1 order by created_at',
    [sale],
  )

async function open(name: keyof typeof shops) {
  await auth.loginWithPassword(person(name))
  client.setGlobalStoreContext(shops[name].id)
}
const save = (changes: Parameters<typeof settings.updatePrinterSettings>[1]) =>
  settings.updatePrinterSettings(shops.ada.id, {
    default_printer: 'thermal',
    printer_address: '',
    ...changes,
  })

beforeAll(async () => {
  backend = await openTestApp()
  vi.stubGlobal('location', { origin: 'https://till.test' })
  client = await import('../foundation/backend/backend-client.ts')
  auth = await import('../foundation/auth/auth-service.ts')
  settings = await import('../services/settings/store-settings-service.ts')
  printing = await import('./receipt-printing.ts')
  const { registerAccount } = await import('../foundation/auth/registration-service.ts')
  for (const [name, shop] of Object.entries(shops)) {
    await createAccount(backend, person(name))
    const opened = await registerAccount({
      ...person(name),
      role: 'owner',
      store_name: `${name} and sons`,
    })
    shop.userId = opened.user?.id ?? ''
    shop.id = opened.defaultStore?.id ?? ''
    const [sale] = await backend.database.query<{ id: string }>(
      `insert into sales (store_id, total, payment_method) values ($1, 1, 'card') returning id`,
      [shop.id],
    )
    shop.sale = sale?.id ?? ''
  }
})
afterAll(() => backend.close())
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  await open('ada')
  await save({})
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.stubGlobal('location', { origin: 'https://till.test' })
})

const counter = { id: 'counter', name: 'Counter' }
const office = { id: 'office', name: 'Office' }

describe('which printer prints', () => {
  test.each([
    [
      'the address, before the default',
      { printer_address: ' counter ', default_printer: 'office' },
      [counter, office],
      'counter',
    ],
    ['the default', { default_printer: 'office' }, [counter, office], 'office'],
    ['the only one, where none was chosen yet', {}, [counter], 'counter'],
    [
      'the system default, where none was chosen yet',
      {},
      [counter, { ...office, isSystemDefault: true }],
      'office',
    ],
  ])('%s', async (_, choices, printers, chosen) => {
    const printed = openDesktopShell(printers)
    await save(choices)
    expect(await printing.printTestReceipt('thermal')).toEqual({ success: true })
    expect(printed.map(({ printerId }) => printerId)).toEqual([chosen])
  })

  test.each([
    ['the saved one is gone', { default_printer: 'gone' }, [counter], /saved in your settings was not found/],
    ['there is a choice', {}, [counter, office], /Several printers/],
    ['there is none', {}, [], /No printer was found/],
    ['it refuses', { default_printer: 'jammed' }, [{ id: 'jammed', name: 'Old' }], /^Paper jam$/],
  ])('none when %s', async (_, choices, printers, message) => {
    openDesktopShell(printers)
    await save(choices)
    expect(await printing.printTestReceipt('')).toEqual({
      success: false,
      error: expect.stringMatching(message),
    })
  })
})

test('a sale is printed as the store wants it, and each attempt is noted', async () => {
  const printed = openDesktopShell([counter])
  await save({ paper_size: '58mm', print_qr_code: false, footer: 'Bye' })
  const { sale, id, userId } = shops.ada
  expect(await printing.printSaleReceipt(receiptOf(sale))).toEqual({
    success: true,
    receiptLogId: expect.any(String),
  })
  const texts = printed[0]?.printout.lines.map(({ text }) => text) ?? []
  expect(texts).toContain('='.repeat(32))
  expect(texts).toContain('Bye')
  expect(texts).not.toContain('Scan for receipt details')

  vi.stubGlobal('__TAURI_INTERNALS__', undefined)
  expect(await printing.detectPrinters()).toEqual([])
  expect(await printing.printSaleReceipt(receiptOf(sale))).toMatchObject({ success: false })
  const common = { store_id: id, printed_by: userId, is_reprint: false }
  expect(await log(sale)).toEqual([
    { ...common, printer_name: 'Counter', print_status: 'success', error_message: null },
    {
      ...common,
      printer_name: 'unknown',
      print_status: 'failed',
      error_message: 'Printing a receipt needs the desktop or mobile app.',
    },
  ])
})

test('the next person on this till prints for their own store', async () => {
  openDesktopShell([counter])
  await printing.printSaleReceipt(receiptOf(shops.ada.sale))
  await open('bob')
  await printing.printSaleReceipt(receiptOf(shops.bob.sale))
  expect(await log(shops.bob.sale)).toMatchObject([{ store_id: shops.bob.id, printed_by: shops.bob.userId }])
  vi.unstubAllGlobals()
  await auth.signOutSession()
  expect(await printing.getPrintContext()).toBeNull()
})

describe('a printer paired with the phone', () => {
  beforeEach(() => {
    vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
    for (const command of Object.values(phone)) command.mockReset().mockResolvedValue(undefined)
    phone.getBondedDevices.mockResolvedValue([{ deviceId: 'AA:01', name: ' ' }])
  })

  test('gets the receipt in small parts, in order', async () => {
    expect(await printing.printTestReceipt('AA:01')).toEqual({ success: true })
    const parts = phone.write.mock.calls.map(([, , , data]) => new Uint8Array(data.buffer))
    expect(Math.max(...parts.map(({ length }) => length))).toBe(20)
    expect(Buffer.concat(parts).toString('latin1')).toContain('Printer is working correctly')
    expect(phone.disconnect).toHaveBeenCalledWith('AA:01')
  })

  test.each([
    ['getBondedDevices', /Bluetooth is off/, 0],
    ['connect', /^Could not connect to Bluetooth printer\./, 0],
    ['write', /Part of the receipt may have printed/, 1],
  ] as const)('when %s fails', async (step, message, disconnects) => {
    phone[step].mockRejectedValue(new Error('no'))
    expect(await printing.printTestReceipt('')).toEqual({
      success: false,
      error: expect.stringMatching(message),
    })
    expect(phone.disconnect).toHaveBeenCalledTimes(disconnects)
  })
})
