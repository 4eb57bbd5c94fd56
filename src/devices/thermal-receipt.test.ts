/*
 * Checks the bytes of a thermal receipt by reading them back with `readEscPos`, so expectations
 * are about lines and deeds on paper. One sample sale is the base, and `print` lays a test's
 * changes over it. As the reader throws on bytes and commands it doesn't know, each test that
 * prints also checks that the output can be understood. Column layout and payment labels are
 * tested directly on their own helpers.
 */
import { describe, expect, test, vi } from 'vitest'
import { escposItemLine, escposLabelValue } from '@/devices/escpos'
import { readEscPos } from '@/devices/testing/read-escpos'
import { buildEscPosReceipt, buildTestReceipt, thermalPaymentMethodLabel } from '@/devices/thermal-receipt'
import type { ThermalPrintSettings, ThermalReceipt } from '@/devices/thermal-receipt-data'
import { CURRENCIES } from '@/foundation/money/currencies'

// The QR code holds an address built from `location.origin`, which the expected deeds repeat.
vi.stubGlobal('location', { origin: 'https://till.test' })

const SALE = '3f2a9c1e-7b45-4d10-9e8a-52c1d07b6e93'
const settings: ThermalPrintSettings = {
  paperSize: '80mm',
  printLogo: true,
  printQRCode: true,
  printBarcode: true,
  footer: 'Open daily\nfrom 8 to 8',
}
/**
 * The sums agree with each other: 16 % of 300 - 20 is 44.80, which makes 324.80, and 400 less that
 * is 75.20. The date has no offset and the sale no time zone, so it is read and printed in the
 * device's own and shows 9:30 anywhere.
 */
const receipt: ThermalReceipt = {
  store: { name: 'Café Łódź', address: 'Moi Avenue 12', phone: '+254 700 000 000', taxId: 'P051' },
  saleId: SALE,
  receiptNumber: SALE,
  date: new Date('2026-03-05T09:30:00'),
  cashier: 'Zoë',
  customerName: 'Walk-in customer',
  items: [
    { name: 'Crème brûlée', quantity: 2, price: 150, total: 300, discount: 20, unitCodes: ['C1', 'C2'] },
  ],
  subtotal: 300,
  discount: 20,
  tax: 44.8,
  taxRate: 16,
  total: 324.8,
  paymentMethod: 'Cash',
  amountPaid: 400,
  changeGiven: 75.2,
  currency: { code: 'KES', symbol: 'KSh' },
}
/**
 * The merge is shallow: a test that passes `store` replaces all of it, address and phone included.
 */
const print = (changes: Partial<ThermalReceipt> = {}, choices: Partial<ThermalPrintSettings> = {}) =>
  readEscPos(buildEscPosReceipt({ ...receipt, ...changes }, { ...settings, ...choices }))
const textsOf = (...of: Parameters<typeof print>) => print(...of).lines.map(({ text }) => text)

test('a cash sale on paper', () => {
  const { lines, deeds } = print()
  expect(lines.map(({ text }) => text).join('\n')).toMatchInlineSnapshot(`
    "CAFE LODZ
    Moi Avenue 12
    Tel: +254 700 000 000
    PIN: P051

    ==========================================
    Receipt # 3f2a9c1e-7b45-4d10-9e8a-52c1d07b6e93
    Date                  3/5/2026, 9:30:00 AM
    Cashier                                Zoe
    Customer                  Walk-in customer
    ==========================================
    2x Creme brulee                 KSh 300.00
    S/N C1, C2
      Discount: -KSh 20.00
    ------------------------------------------
    Subtotal:                       KSh 300.00
    Discount:                       -KSh 20.00
    Tax (16%):                       KSh 44.80
    ==========================================
    TOTAL:                          KSh 324.80
    ==========================================

    Payment Method:                       CASH
    Amount Paid:                    KSh 400.00
    Change:                          KSh 75.20

    Open daily
    from 8 to 8




    Scan for receipt details

    Thank you for your business!
    Please come again


    "
  `)
  expect(lines[0]).toEqual({ text: 'CAFE LODZ', align: 'center', bold: true, width: 2, height: 2 })
  expect(lines.find(({ text }) => text.startsWith('TOTAL'))).toMatchObject({
    bold: true,
    width: 1,
    height: 2,
  })
  // The barcode carries only the digits of the receipt number, here 20 of them, while the QR code
  // has the whole id. The list is in order, so it also checks that paper is fed before the cut.
  expect(deeds).toEqual([
    `barcode ${SALE.replace(/\D/g, '')}`,
    `QR code https://till.test/transaction-lookup/${SALE}`,
    'feed 5',
    'cut',
    'drawer',
  ])
})

test('words of long texts are not broken', () => {
  const name = 'Specialty Coffee Roasters of Westlands'
  // The shop's name is twice as wide, so paper of 32 columns holds 16 characters of it: 'SPECIALTY
  // COFFEE' just fits.
  expect(textsOf({ store: { name } }, { paperSize: '58mm' }).slice(0, 3)).toEqual([
    'SPECIALTY COFFEE',
    'ROASTERS OF',
    'WESTLANDS',
  ])
})

test('what a sale has not is not printed', () => {
  // `amountPaid` and `changeGiven` are still those of the cash sale, so their lines are missing
  // because of the payment by card, not for want of values.
  const plain = { discount: 0, tax: 0, paymentMethod: 'card', receiptNumber: 'A-1234567' }
  const texts = textsOf(plain, { footer: '', printQRCode: false })
  expect(texts.filter((text) => /^(Discount|Tax|Amount Paid|Change|Scan)/.test(text))).toEqual([])
  expect(print(plain, { printQRCode: false }).deeds).toEqual(['feed 5', 'cut'])
  expect(textsOf({ taxRate: undefined })).toContainEqual(expect.stringMatching(/^Tax: +KSh 44.80$/))
  expect(textsOf({ isTaxIncluded: true })).toContainEqual(expect.stringMatching(/^Tax included \(16%\): /))
  expect(textsOf({ changeGiven: 0 }).join()).not.toContain('Change')
})

test('120 lines keep their columns on each paper', () => {
  // `index % 4` adds the long phrase up to three times, so names that fit and names that wrap are
  // mixed.
  const items = Array.from({ length: 120 }, (_, index) => ({
    name: `Article ${index} ${'with a long name '.repeat(index % 4)}`,
    quantity: index + 1,
    price: 10,
    total: (index + 1) * 10,
  }))
  for (const [paperSize, width] of Object.entries({ '58mm': 32, '80mm': 42, a4: 80, other: 42 })) {
    const texts = textsOf({ items }, { paperSize })
    // The subtotal ends in the same way as an item's price, but the items come first, so the first
    // 120 matches are theirs.
    const rows = texts.filter((text) => / KSh [\d,]+\.00$/.test(text)).slice(0, 120)
    expect(new Set(rows.map((row) => row.length))).toEqual(new Set([width]))
    // A receipt number of 36 characters after its label takes 46 columns, more than the two
    // narrower papers have, so that line may run over.
    expect(texts.filter((text) => text.length > width && !text.startsWith('Receipt #'))).toEqual([])
  }
})

describe('nothing in a text reaches the printer as a command', () => {
  // An escape followed by 'i' would cut the paper, and the bytes from 0x10 on would open the
  // drawer. The last case has characters above one byte, whose low bytes are 0x1b and 0x10: cut
  // down to a byte, they would turn into commands.
  test.each([
    ['accents and ligatures', 'Żółć œuvre Straße ½', 'Zolc oeuvre Strasse 1/2'],
    ['other scripts', 'Кофе', 'Kofe'],
    ['vowels that are marks', 'चाय ọ̀gẹ̀dẹ̀', 'cay ogede'],
    ['signs without a letter', '☕ Latte', '? Latte'],
    ['commands', 'Tea\x1bi\x10\x14\x01\x00\x05\x1d', 'Teai'],
    ['characters whose low byte is a command', 'Tea\u211b\u0a10', expect.not.stringMatching(/[^ -~]/)],
  ])('%s', (_, name, shown) => {
    const { lines, deeds } = print({ store: { name: 'x', address: name }, customerName: name, notes: name })
    expect(lines[1]?.text).toEqual(shown)
    // The first two deeds are the barcode and the QR code. Anything more than the usual three
    // after them would have come out of the text.
    expect(deeds.slice(2)).toEqual(['feed 5', 'cut', 'drawer'])
  })
})

test('every currency is told in characters that printers have', () => {
  const totalIn = (code: string) => {
    const symbol = CURRENCIES[code]?.symbol ?? ''
    return textsOf({ currency: { code, symbol }, total: 1250 }).find((text) => text.startsWith('TOTAL'))
  }
  // The class is printable ASCII without the space and '?', since '?' is what a sign that can't be
  // printed turns into.
  for (const code of Object.keys(CURRENCIES)) expect(totalIn(code)).toMatch(/ [!->@-~]+ ?1,250.00$/)
  expect(totalIn('NGN')).toMatch(/ NGN 1,250.00$/)
})

// At 32 columns the first name leaves room for the price: 19 + 7 + 6. The second takes 30, so the
// price gets a line of its own. The third would need 33 and wraps, indented by the three columns
// of '2x '.
test.each([
  ['Name of 16 chars', '2x Name of 16 chars       100.00'],
  ['Kenya AA, 250 g, Whole bean', '2x Kenya AA, 250 g, Whole bean\n                          100.00'],
  ['A name that is thirty letters.', '2x A name that is thirty\n   letters.               100.00'],
])('the item line of "%s"', (name, line) => {
  expect(escposItemLine(2, name, '100.00', 32)).toBe(`${line}\n`)
})

test('a value that does not fit follows its label after a space', () => {
  expect(escposLabelValue('Receipt #', SALE, 42)).toBe(`Receipt # ${SALE}\n`)
  // Without a width the line has 42 columns: 9 for the label, 27 spaces and 6 for the value.
  expect(escposLabelValue('Subtotal:', '100.00')).toBe(`Subtotal:${' '.repeat(27)}100.00\n`)
})

test.each([
  ['MPESA_C2B', 'M-PESA'],
  ['bank', 'BANK TRANSFER'],
  [' acme__pay-later ', 'ACME PAY LATER'],
  [undefined, ''],
])('the payment method %s is called %s', (method, label) => {
  expect(thermalPaymentMethodLabel(method)).toBe(label)
})

test('the test page opens no drawer', () => {
  const { lines, deeds } = readEscPos(buildTestReceipt())
  expect(lines.map(({ text }) => text)).toContain('Printer is working correctly')
  // Comparing the whole list also rules out a barcode and a QR code.
  expect(deeds).toEqual(['feed 5', 'cut'])
})
