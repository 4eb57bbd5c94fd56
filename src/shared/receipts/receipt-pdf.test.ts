/*
 * Builds real receipts and reads them back with unpdf, so the tests judge the text, the page sizes
 * and the positions that end up in the PDF. The read helper lays a test's changes over one small
 * cash sale and returns what was found. The stubbed fetch stands in for the network: it serves
 * fonts from the disk and one logo, and notes each address in requestedUrls. That list and
 * hasFonts are shared by the tests and set back before each one.
 */
import { readFile } from 'node:fs/promises'
import { extractText, getDocumentProxy } from 'unpdf'
import { beforeEach, expect, test, vi } from 'vitest'
import { CURRENCIES } from '@/foundation/money/currencies'
import { findPieces } from '@/shared/pdf/text-pieces'
import type { ReceiptData } from '@/shared/receipts/receipt-data'
import { buildReceiptPdf } from '@/shared/receipts/receipt-pdf'

const SALE = '3f2a9c1e-7b45-4d10-9e8a-52c1d07b6e93'
/** One black dot. */
const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNgAAAAAgABSK+kcQAAAABJRU5ErkJggg=='

/** The addresses that were asked: the app's own fonts, and logos. */
const requestedUrls: string[] = []
/**
 * While false, a request for a font is rejected, as it is without a network.
 */
let hasFonts = true
vi.stubGlobal('location', { origin: 'https://till.test' })
// The order of the checks matters: the logo has an https address too, so it must be matched before
// the 404 for the rest of them. Whatever remains is a path of the app, read relative to the
// working directory.
vi.stubGlobal('fetch', async (address: string) => {
  requestedUrls.push(address)
  if (address.endsWith('dot.png')) return new Response(Buffer.from(DOT, 'base64'))
  if (address.startsWith('https:')) return new Response('gone', { status: 404 })
  if (!hasFonts) throw new TypeError('Failed to fetch')
  return new Response(await readFile(`.${address}`))
})
// Emptied in place, because the fetch stub holds on to this same array.
beforeEach(() => {
  requestedUrls.length = 0
  hasFonts = true
})

const receipt: ReceiptData = {
  items: [{ name: 'Crème brûlée', quantity: 2, price: 150 }],
  subtotal: 300,
  tax: 0,
  total: 300,
  paymentMethod: 'cash',
}

/**
 * Runs of white space become one space, so expected texts needn't know where lines break. The size
 * is that of the first page, taken from the last two numbers of its view box.
 */
async function read(changes: Partial<ReceiptData> = {}) {
  const pdf = await buildReceiptPdf({ ...receipt, ...changes })
  const document = await getDocumentProxy(new Uint8Array(await pdf.arrayBuffer()))
  const { text } = await extractText(document, { mergePages: true })
  const [, , width = 0, height = 0] = (await document.getPage(1)).view
  return { text: text.replace(/\s+/g, ' '), pages: document.numPages, width, height }
}

// The whole text is compared, so a line that is added, lost or moved shows up here. The reference
// is given on purpose and must not appear for cash. The width is 80 mm in points: 80 / 25.4 × 72 =
// 226.77. Accented Latin letters must not cause a single request for a font.
test('a cash sale', async () => {
  const { text, pages, width } = await read({
    storeDetails: { storeName: 'Café Zoë', address: 'Moi Avenue 12', city: 'Nairobi', phone: '0700' },
    transactionId: SALE,
    saleTimestamp: new Date(2026, 2, 5, 9, 30).toISOString(),
    servedByUser: 'Amina',
    paymentDetails: { reference: 'not for cash', change: 100 },
    currency: { code: 'KES', symbol: 'KSh' },
  })
  expect(text).toBe(
    `CAFÉ ZOË Moi Avenue 12 Nairobi Tel: 0700 ${SALE} SALES RECEIPT 05/03/2026, 09:30:00 ITEM QTY AMOUNT ` +
      'Crème brûlée 2 × KSh 150.00 KSh 300.00 Subtotal: KSh 300.00 Tax (0%): KSh 0.00 TOTAL: KSh 300.00 ' +
      'Payment Method: Cash Change: KSh 100.00 You were served by Amina POS Software Provider: localhost ' +
      'Scan for transaction lookup Thank you for your business! Please keep this receipt for your records',
  )
  expect(pages).toBe(1)
  expect(width).toBeCloseTo(226.77, 1)
  expect(requestedUrls).toEqual([])
})

// The sums agree: 300 less 10 for the offer and 5 for the gift card is 285. The offer with a
// discount of 0 must leave no row between Happy hour and the subtotal.
test('prices that include tax, offers by name and a payment by phone', async () => {
  const { text } = await read({
    pricesIncludeTax: true,
    taxRate: 16,
    tax: 40,
    total: 285,
    items: [
      ...receipt.items,
      { name: 'Phone', quantity: 2, price: 0, isFree: true, unitCodes: ['35', '36'] },
    ],
    paymentMethod: 'mpesa',
    paymentDetails: {
      reference: 'SFT7QK2LPO',
      phoneNumber: '+254 712 345 678',
      promotionDiscount: 30,
      promotionDiscounts: [
        { promotionId: 'a', discount: 10 },
        { promotionId: 'b', discount: 0 },
      ],
      appliedPromotions: [{ id: 'a', name: 'Happy hour', type: '' }],
      giftCardDiscount: 5,
    },
  })
  expect(text).toContain('Phone S/N 35, 36 2 × FREE FREE Items Total: $300.00')
  expect(text).toContain(
    'Happy hour: -$10.00 Subtotal (excl. VAT): $250.00 VAT (16%): $40.00 Gift Card: -$5.00 TOTAL: $285.00',
  )
  expect(text).toContain('M-Pesa Transaction Ref: SFT7QK2LPO Phone Number: 2547***678')
})

test('the page is as long as its lines, and sheets of paper follow each other', async () => {
  const items = Array.from({ length: 120 }, (_, index) => ({
    name: `Article ${index}`,
    quantity: 1,
    price: 1,
  }))
  const [short, long, sheets] = [
    await read(),
    await read({ items }),
    await read({ items, printerSettings: { paper_size: 'a4' } }),
  ]
  // An article with a one-line name takes 12 points for the name and 14 for the row below, so 119
  // more articles add 119 × 26 = 3094 points.
  expect(long.height - short.height).toBeCloseTo(119 * 26, 0)
  for (const { text } of [long, sheets]) {
    for (const { name } of items) expect(text).toContain(name)
    expect(text).toContain('Please keep this receipt')
  }
  expect([long.pages, sheets.pages, Math.round(sheets.height)]).toEqual([1, 5, 842])
})

// The two names differ only near their end, which is what cutting them would lose. Each must be
// followed directly by its quantity, on the narrow paper too.
test('long names are printed whole, so that sizes of one product can be told apart', async () => {
  const name = 'Antigua Los Volcanes from the Highlands of Guatemala'
  const sizes = ['250 g', '1 kg'].map((size) => `${name}, ${size}, Whole bean`)
  const { text } = await read({
    items: sizes.map((each) => ({ name: each, quantity: 1, price: 1 })),
    storeDetails: { storeName: 'Nairobi Wholesale and Retail Supermarket' },
    printerSettings: { paper_size: '58mm' },
  })
  for (const size of sizes) expect(text).toContain(`${size} 1 ×`)
  expect(text).toContain('NAIROBI WHOLESALE AND RETAIL SUPERMARKET')
})

test('Arabic digits stand from left to right, as all digits do', async () => {
  const { text } = await read({ items: [{ name: 'KD ١٢٣٫٤٥', quantity: 1, price: 1 }] })
  expect(text).toContain('١٢٣٫٤٥')
})

test('a value that leaves its label no room stands under it, and no text runs into another', async () => {
  const pdf = await buildReceiptPdf({
    ...receipt,
    items: [{ name: 'Television', quantity: 120, price: 1_234_567 }],
    subtotal: 148_148_040,
    pricesIncludeTax: true,
    paymentMethod: 'savings_and_credit_cooperative_of_the_teachers',
    currency: { code: 'UGX', symbol: 'UGX' },
    printerSettings: { paper_size: '58mm' },
  })
  // Positions are needed here and not only text, so the page is read without the helper. Items 4
  // and 5 of a transform are the x and y at which a text starts, and blank texts are dropped.
  const page = await (await getDocumentProxy(new Uint8Array(await pdf.arrayBuffer()))).getPage(1)
  const texts = (await page.getTextContent()).items.flatMap((item) =>
    'str' in item && item.str.trim()
      ? [
          {
            text: item.str,
            y: item.transform[5],
            from: item.transform[4],
            to: item.transform[4] + item.width,
          },
        ]
      : [],
  )
  expect(texts.map(({ text }) => text)).toContain('Payment Method:')
  // A text is crowded if it starts less than 9 points from the left edge, or if another one on the
  // same line starts before it ends.
  const crowded = texts.filter(
    (one) =>
      one.from < 9 ||
      texts.some((other) => other.y === one.y && one.from < other.from && other.from < one.to),
  )
  expect(crowded).toEqual([])
})

// The naira sign needs a font that can't be fetched here. A question mark takes its place and the
// amount stays readable, where an error would have cost the whole receipt.
test('amounts stay on the receipt when the fonts for their sign can not be had', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  hasFonts = false
  const { text } = await read({ currency: { code: 'NGN', symbol: '₦' } })
  expect(text).toContain('TOTAL: ?300.00')
})

// The name must also be found in the extracted text, so it isn't enough that the right font was
// fetched.
test.each([
  ['Pączki', /arimo/],
  ['Кофе', /arimo/],
  ['咖啡豆', /noto-sans-sc/],
  ['ቡና', /noto-sans-ethiopic/],
  ['☕ Latte', /noto-emoji/],
])('"%s" is drawn with a font that has it', async (name, font) => {
  const { text } = await read({ items: [{ name, quantity: 1, price: 1 }] })
  expect(text).toContain(name)
  expect(requestedUrls.length).toBeGreaterThan(0)
  expect(requestedUrls.some((address) => font.test(address))).toBe(true)
})

// Pieces are listed from left to right on the page, so in the first name the word that is read
// first comes last. The digits stay together as 250, and the brackets around them are mirrored.
// The second name starts with Latin letters, so there Tea comes first.
test.each([
  ['קפה (250) חם', ['חם', '( ', '250', ' )', 'קפה']],
  ['Tea קפה', ['Tea ', 'קפה']],
])('"%s" stands in the order in which it is read', async (name, pieces) => {
  expect((await findPieces(name, 400)).map(({ text }) => text)).toEqual(pieces)
})

// Each sign serves as the name of an article. The space before it and the quantity after it keep
// the signs in the amounts from counting as a match.
test('every currency is shown by its own sign', async () => {
  const symbols = Object.values(CURRENCIES).map(({ symbol }) => symbol)
  const { text } = await read({ items: symbols.map((name) => ({ name, quantity: 1, price: 1 })) })
  expect(symbols.filter((symbol) => !text.includes(` ${symbol} 1 ×`))).toEqual([])
})

test('a logo is drawn, and one that is gone leaves the receipt standing', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const without = await read()
  const withLogo = await read({ storeDetails: { logo: 'https://shop.test/dot.png' } })
  // The square dot fills the logo's 60 points, and 20 points of space follow it.
  expect(withLogo.height - without.height).toBeCloseTo(80, 0)
  const { text } = await read({ storeDetails: { storeName: 'Shop', logo: 'https://shop.test/gone' } })
  expect(text).toMatch(/^SHOP SALES RECEIPT/)
  expect(error).toHaveBeenCalledWith('Error loading logo for receipt:', expect.any(Error))
})
