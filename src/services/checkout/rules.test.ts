/*
 * Checks the point-of-sale rules as plain function calls, from the offers that apply to a cart
 * through to the sale that is sent. The cases follow a sale: offers and free lines first, then
 * which payment methods a store may use and when a tender is ready, then payment details, totals
 * and the final payload. Small builders make the cart lines, promotions and tenders, and each test
 * overrides just the fields its rule depends on. Time is passed in as a fixed instant, so the
 * offer hours do not depend on when the tests run.
 */
import { describe, expect, test } from 'vitest'
import type { Row } from '@/foundation/backend/records'
import type { Promotion } from '../marketing/promotions-service.ts'
import type { CartItem } from './cart.ts'
import { repriceCart } from './cart.ts'
import {
  buildFreeItems,
  estimateCampaignDiscount,
  isWithinOfferHours,
  lacksGifts,
  resolveOfferConflicts,
} from './offers.ts'
import { isFailedStatus, isPaidStatus, paymentEmail, paymentReference } from './payment-links.ts'
import { isPaymentProviderAvailable } from './payment-regions.ts'
import { buildPosSalePayload, type PosPaymentDetails } from './sale-payload.ts'
import {
  availablePaymentMethods,
  buildPaymentDetails,
  cashChange,
  isTenderReady,
  sandboxProviders,
  type TenderInput,
  toMpesaPhone,
  usualPaymentMethod,
  withPayment,
} from './tenders.ts'
import { EMPTY_CHECKOUT_TOTALS, toCheckoutTotals } from './totals.ts'

/** Fixtures with only the fields that the rules read. */
const part = <Whole>(fields: Partial<Whole>) => fields as Whole
/**
 * The variant id is derived from the line id, and later expectations spell it out as `cup-variant`
 * and `b-variant`. The price of 10 and quantity of 1 also feed expected sums, so changing a
 * default here changes results further down.
 */
const line = (id: string, fields: Partial<CartItem> = {}) =>
  part<CartItem>({ id, variant_id: `${id}-variant`, name: id, price: 10, quantity: 1, ...fields })
const promotion = (id: string, fields: Partial<Promotion> = {}) =>
  part<Promotion>({ id, name: id, type: 'discount', value: '10', ...fields })

// A Friday, 22:30 in Nairobi.
const NOW = new Date('2026-01-30T19:30:00Z')
// Both ends of a window are inclusive: at 22:30:00 an offer that starts or ends at that second
// holds, while one ending at 22:29:59 does not. A window that ends before it starts does not wrap
// past midnight. Weekdays are read in the offer's zone: the same instant is already Saturday 08:30
// in Auckland. With a null zone, 19:00 to 20:00 holds although Nairobi shows 22:30.
test.each([
  [{}, true],
  [{ start_time: '09:00:00', end_time: '10:00:00', has_time_restrictions: false }, true],
  [{ start_time: '22:30:00', end_time: '23:00:00' }, true],
  [{ start_time: '20:00:00', end_time: '22:30:00' }, true],
  [{ start_time: '20:00:00', end_time: '22:29:59' }, false],
  [{ start_time: '22:00:00', end_time: '02:00:00' }, false],
  [{ start_time: '19:00:00', end_time: '20:00:00', time_zone: null }, true],
  [{ start_time: '09:00:00', end_time: null }, true],
  [{ apply_to_days: ['monday', 'friday'] }, true],
  [{ apply_to_days: ['saturday'] }, false],
  [{ apply_to_days: ['saturday'], time_zone: 'Pacific/Auckland' }, true],
])('an offer with %j holds: %s', (hours, holds) => {
  // Restrictions are on by default, so a row's hours count unless the row itself switches them
  // off, as the second one does.
  const offer = {
    has_time_restrictions: true,
    time_zone: 'Africa/Nairobi',
    start_time: null,
    end_time: null,
    apply_to_days: null,
  }
  expect(isWithinOfferHours({ ...offer, ...hours }, NOW)).toBe(holds)
})

/**
 * The saving of a bundle exists only as text in `value`, such as "Save $5.00", unless a test adds
 * a numeric `saving`.
 */
const bundle = (id: string, value: string, ...products: string[]) =>
  promotion(id, {
    type: 'bundle',
    value,
    bundle_products: products.map((productId) => ({ productId, quantity: 1, discountedPrice: '1' })),
  })

test('of offers that count the same products, the most valuable stands', () => {
  const offers = [
    bundle('small', 'Save $5.00', 'a', 'b'),
    promotion('tenth'),
    bundle('large', 'Save $12.50', 'b', 'c'),
    bundle('apart', 'Save $1', 'd'),
  ]
  // `small` and `large` share product b, and 12.50 beats 5.00, so `small` goes. `tenth` names no
  // products and `apart` shares none, so both stay. The order matters too: the winner appears
  // where the loser stood.
  expect(resolveOfferConflicts(offers).map(({ id }) => id)).toEqual(['large', 'tenth', 'apart'])
  // Five of the small ones are in the cart.
  const counted = offers.map((offer) => (offer.id === 'small' ? { ...offer, saving: 25 } : offer))
  // A numeric `saving` outranks the text: 25 for `small` now beats the 12.50 read from `large`,
  // and `small` moves into the place of `large`.
  expect(resolveOfferConflicts(counted).map(({ id }) => id)).toEqual(['tenth', 'small', 'apart'])
  const cases = ['a', 'b', 'c'].map((product) => ({ ...bundle(product, 'Save $8', product), saving: 8 }))
  const mixed = { ...bundle('mixed', 'Save $12', 'a', 'b', 'c'), saving: 12 }
  // The three single offers save 8 each, 24 together, against 12 for `mixed`, which overlaps them
  // all. Comparing them one at a time would wrongly keep `mixed`, since 12 is more than 8.
  expect(resolveOfferConflicts([mixed, ...cases]).map(({ id }) => id)).toEqual(['a', 'b', 'c'])
})

// The gift asks for two of `tea` and offers two products, one of which is never in the cart, so
// that a partly available gift is covered as well.
test('a gift is a free line that names the variant in the cart, once its condition is met', () => {
  const gift = promotion('gift', {
    type: 'bogo',
    bogo_required_products: [{ productId: 'tea', quantity: 2 }],
    bogo_free_products: [
      { productId: 'cup', quantity: 1 },
      { productId: 'absent', quantity: 1 },
    ],
  })
  const free = (tea: number, offers = [gift]) =>
    buildFreeItems([line('tea', { quantity: tea }), line('cup', { scannedBarcodes: ['1'] })], offers)
  // The free line's id joins the product and the offer, and its variant comes from the cup in the
  // cart. The scanned barcode must not be copied over: `toEqual` would fail on the extra
  // `scannedBarcodes`. `absent` yields no line because the cart has no variant to take for it.
  expect(free(2)).toEqual([
    line('free-cup-gift', {
      variant_id: 'cup-variant',
      name: 'cup (FREE)',
      price: 0,
      isFreeItem: true,
      originalProductId: 'cup',
    } as never),
  ])
  expect(free(1)).toEqual([])
  expect(free(2, [promotion('tenth')])).toEqual([])
  const tea = line('tea', { quantity: 2 })
  // One gift product in the cart is enough: with the cup there the answer is false, even though
  // `absent` is still missing.
  expect([lacksGifts([tea, line('cup')], gift), lacksGifts([tea], gift)]).toEqual([false, true])
  expect(lacksGifts([tea], promotion('tenth'))).toBe(false)
})

// The required and the free product are the same here. Three lines of one jar each meet the
// requirement of two, so quantities are counted across variants of a product.
test('of several sizes the cheapest is free, whichever was scanned first', () => {
  const one = (quantity: number) => [{ productId: 'honey', quantity }]
  const gift = promotion('gift', {
    type: 'bogo',
    bogo_required_products: one(2),
    bogo_free_products: one(1),
  })
  const jar = (variant_name: string, price: number, variant_attributes = { Size: variant_name }) =>
    line('honey', { variant_id: variant_name, variant_name, price, variant_attributes })
  const sizes = [jar('500 g', 1400), jar('250 g', 780), jar('1 kg', 2600)]
  // `toReversed` returns a copy. An in-place `reverse` would make both entries the same reversed
  // array, and the original order would go untested.
  for (const cart of [sizes, sizes.toReversed()]) {
    expect(buildFreeItems(cart, [gift])).toMatchObject([{ variant_id: '250 g', name: 'honey, 250 g (FREE)' }])
  }
})

// A percentage of 20 gives 10 off 50. A percentage of zero and a missing type both fall back to
// 2.5, a twentieth of the amount, whereas a fixed amount without a value gives 0.
test.each([
  ['percentage', 20, 10],
  ['percentage', 0, 2.5],
  ['fixed_amount', 7, 7],
  ['fixed_amount', null, 0],
  [null, 7, 2.5],
])('a %s campaign of %s may take about %s off 50', (discount_type, discount_value, estimate) => {
  expect(estimateCampaignDiscount({ discount_type, discount_value }, 50)).toBe(estimate)
})

// Country text is trimmed and matched in any case, and a longer name containing Kenya also counts.
// Where the country is not recognised, as with `KEN` or the spelled-out Côte d’Ivoire, the
// currency decides: KES or XOF lets the provider through, USD or EUR does not. Stripe needs
// neither.
test.each([
  ['mpesa', 'KE', 'USD', true],
  ['mpesa', ' ke ', null, true],
  ['mpesa', 'Republic of Kenya', 'USD', true],
  ['mpesa', 'KEN', 'USD', false],
  ['mpesa', 'KEN', 'kes ', true],
  ['mpesa_c2b', 'Uganda', 'UGX', false],
  ['mpesa', '', '', false],
  ['paystack', 'CI', '', true],
  ['paystack', 'Côte d’Ivoire', 'EUR', false],
  ['paystack', 'Côte d’Ivoire', 'XOF', true],
  ['stripe', null, null, true],
])('%s in "%s" with %s: %s', (provider, country, currency, available) => {
  expect(isPaymentProviderAvailable(provider, country, currency)).toBe(available)
})

describe('tenders', () => {
  const settings = part<Row<'payment_settings'>>({
    cash_instore: true,
    paystack: true,
    stripe: true,
    mpesa: true,
    mpesa_c2b_instore: true,
  })
  const own = [{ id: 'our_pay', name: 'Our Pay' }]
  // The currency stays USD, so the country alone removes Paystack and both M-Pesa methods in
  // Sweden. Without stored settings even the store's own method is left out.
  test.each([
    [settings, 'Kenya', ['cash', 'paystack', 'stripe', 'mpesa', 'mpesa_c2b', 'our_pay']],
    [settings, 'Sweden', ['cash', 'stripe', 'our_pay']],
    [null, 'Kenya', []],
  ])('are those that the store has switched on and may use', (stored, country, ids) => {
    expect(
      availablePaymentMethods(stored, { country, currencyCode: 'USD' }, own).map(({ id }) => id),
    ).toEqual(ids)
  })

  // With no stored settings every listed provider counts as sandboxed. Otherwise `live` in any
  // letter case, or `production` for M-Pesa, takes a provider off the list, and `mpesa_c2b` leaves
  // together with `mpesa`.
  test.each([
    [null, ['paystack', 'stripe', 'paypal', 'mpesa', 'mpesa_c2b']],
    [
      {
        stripe_environment: 'LIVE',
        paypal_environment: 'live',
        paystack_environment: 'test',
        mpesa_environment: 'production',
      },
      ['paystack'],
    ],
  ])('that take no real money: %j', (stored, ids) => {
    expect([...sandboxProviders(stored)]).toEqual(ids)
  })

  // An exact match wins. If `mpesa` is not on offer, `mpesa_c2b` takes its place ahead of cash; a
  // default with no such relative falls back to cash.
  test.each([
    ['mpesa', ['cash', 'mpesa_c2b'], 'mpesa_c2b'],
    ['mpesa', ['cash', 'mpesa', 'mpesa_c2b'], 'mpesa'],
    ['stripe', ['cash', 'mpesa'], 'cash'],
  ])('with the default %s propose, of %j, %s', (chosen, ids, usual) => {
    const methods = ids.map((id) => ({ id, name: id }))
    const stored = part<Row<'payment_settings'>>({ default_payment_method: chosen })
    expect(usualPaymentMethod(methods, stored)?.id).toBe(usual)
  })

  const tender = (fields: Partial<TenderInput>): TenderInput => ({
    method: '',
    cashAmount: '',
    phoneNumber: '',
    ...fields,
  })
  // Cash must cover the total, so 20 passes and 19.99 does not. An M-Pesa push needs a phone
  // number that is more than spaces.
  test.each([
    [{}, false],
    [{ method: 'cash' }, false],
    [{ method: 'cash', cashAmount: '19.99' }, false],
    [{ method: 'cash', cashAmount: '20' }, true],
    [{ method: 'mpesa', phoneNumber: ' ' }, false],
    [{ method: 'mpesa', phoneNumber: '0712345678' }, true],
    [{ method: 'mpesa_c2b' }, false],
    [{ method: 'paystack' }, false],
  ])('%j completes a sale of 20: %s', (fields, ready) => {
    expect(isTenderReady(tender(fields), 20)).toBe(ready)
  })

  // The result must be rounded, because 20.1 minus 20 in floating point is slightly more than 0.1
  // and `toBe` compares exactly. A shortfall comes back negative, while an empty field gives 0
  // rather than -20.
  test.each([
    ['', 0],
    ['20', 0],
    ['20.1', 0.1],
    ['15', -5],
  ])('"%s" received for 20 gives %s back', (received, change) => {
    expect(cashChange(received, 20)).toBe(change)
  })

  test.each([
    ['0712345678', '254712345678'],
    ['254712345678', '254712345678'],
  ])('%s is pushed to %s', (typed, sent) => expect(toMpesaPhone(typed)).toBe(sent))

  const figures = {
    checkoutKey: 'key',
    totals: { ...EMPTY_CHECKOUT_TOTALS, total: 20, taxRate: 16 },
    tax: null,
    offers: { appliedPromotions: [], appliedCampaigns: [], automationRule: null, giftCard: null },
    freeItems: [],
  }
  test('leave in the details what the sale and its receipt tell of them', () => {
    const cash = buildPaymentDetails(
      tender({ method: 'cash', cashAmount: '50' }),
      { provider: 'cash', reference: null },
      figures,
    )
    // The change is 50 minus the total of 20.
    expect(cash).toMatchObject({ amountPaid: 50, change: 30, reference: null, total: 20, taxRate: 16 })
    const till = buildPaymentDetails(
      tender({ method: 'mpesa_c2b' }),
      { provider: 'mpesa_c2b', reference: 'QK1', sender: '254700000001', c2bPaymentId: 'c2b' },
      figures,
    )
    // For a till payment the reference doubles as the transaction id and the sender becomes the
    // phone number.
    expect(till).toMatchObject({
      type: 'c2b',
      c2bPaymentId: 'c2b',
      transactionId: 'QK1',
      phoneNumber: '254700000001',
    })
    // `toMatchObject` ignores extra keys, so the absence of `change` needs its own check.
    expect(till).not.toHaveProperty('change')
    // The customer paid the link that was shown before.
    expect(withPayment(till, { provider: 'stripe', reference: 'cs_1' })).toMatchObject({
      method: 'stripe',
      reference: 'cs_1',
      total: 20,
    })
  })
})

test('statuses of merchants’ own providers count in any letter case', () => {
  expect(['Paid', 'SUCCEEDED', 'pending'].map(isPaidStatus)).toEqual([true, true, false])
  expect(['Canceled', 'reversed', 'pending'].map(isFailedStatus)).toEqual([true, true, false])
  // The suffix varies between calls, so only its shape is checked: six lowercase letters or
  // digits.
  expect(paymentReference('stripe', 17)).toMatch(/^pos-stripe-17-[0-9a-z]{6}$/)
})

test('a receipt goes to the address typed at the till, else to the customer’s own', () => {
  expect(paymentEmail('ada@shop.test', ' new@shop.test ')).toBe('new@shop.test')
  expect(paymentEmail('ada@shop.test', ' ')).toBe('ada@shop.test')
})

// The total arrives as a string and must leave as a number. The discount for `gone` is dropped
// because that promotion is not among the applied ones, and figures the answer omits keep their
// empty defaults.
test('the backend’s answer becomes numbers, without offers that are not applied', () => {
  const tenth = promotion('tenth')
  const answer = {
    total: '12.5' as never,
    promotion_discounts: [
      { promotion_id: 'tenth', discount: 2 },
      { promotion_id: 'gone', discount: 1 },
    ],
  }
  expect(toCheckoutTotals(answer, { appliedPromotions: [tenth], appliedCampaigns: [] })).toEqual({
    ...EMPTY_CHECKOUT_TOTALS,
    total: 12.5,
    promotionDiscounts: [{ promotion: tenth, discount: 2 }],
  })
  // New prices are looked up by variant id; a line without an entry keeps its own price.
  expect(repriceCart([line('a'), line('b')], { 'b-variant': 12 }).map(({ price }) => price)).toEqual([10, 12])
})

describe('a sale as it is sent', () => {
  const details = part<PosPaymentDetails>({
    checkoutKey: 'key',
    method: 'cash',
    provider: 'cash',
    change: 2.5,
    total: 30,
    promotionDiscount: 1,
    appliedPromotions: [],
    appliedCampaigns: [],
    promotionDiscounts: [{ promotionId: '', discount: 1 }],
    campaignDiscounts: [],
    freeItems: [],
  })
  const actor = { createdBy: null, processedByName: null, userStoreRole: null }
  // The second argument, `card`, deliberately differs from the method in the details, which shows
  // which of the two reaches the payload.
  const send = (cart: CartItem[], changes: Partial<PosPaymentDetails> = {}, customer = 'walkin') =>
    buildPosSalePayload(cart, 'card', { ...details, ...changes }, customer, actor)

  test('holds the customer, the tender and the figures', () => {
    // Cost is 3 × 2, with a null cost counting as nothing. The subtotal is 30 + 10 = 40, but
    // `final_total` is the 30 from the details, not 40 minus 1. The walk-in customer becomes null,
    // and the discount with an empty promotion id is left out.
    expect(send([line('a', { quantity: 3, cost_price: 2 }), line('b', { cost_price: null })])).toMatchObject({
      customer_id: null,
      total_cogs: 6,
      payment_method: 'card',
      change: 2.5,
      used_gift_cards: [],
      applied_automation_rules: [],
      promotion_discounts: [],
      discount_breakdown: { subtotal: 40, promotions_total: 1, total_discounts: 1, final_total: 30 },
    })
    // With `paystack` as provider the details' method replaces `card`, and the change of 2.5 is
    // sent as 0.
    expect(send([], { provider: 'paystack', method: 'paystack' }, 'someone')).toMatchObject({
      customer_id: 'someone',
      payment_method: 'paystack',
      change: 0,
    })
    expect(send([], { giftCardId: 'card', giftCardDiscount: 5 }).used_gift_cards).toEqual([
      { id: 'card', code: 'N/A', amount_used: 5 },
    ])
  })

  // Codes are sent only for lines tracked by barcode that have at least one scan; an empty list is
  // omitted rather than sent.
  test.each<[Partial<CartItem>, string[] | undefined]>([
    [{ tracking_mode: 'barcode', scannedBarcodes: ['1', '2'] }, ['1', '2']],
    [{ tracking_mode: 'barcode', scannedBarcodes: [] }, undefined],
    [{ tracking_mode: 'quantity', scannedBarcodes: ['1'] }, undefined],
  ])('names the units of a line with %j', (fields, codes) => {
    const [item] = send([line('a', fields)]).items
    expect(item && 'scanned_barcodes' in item ? item.scanned_barcodes : undefined).toEqual(codes)
  })

  // Attributes take precedence over the variant's name, an empty set falls back to the name, and
  // `Default` is sent as null.
  test.each([
    ['Medium', { Size: 'M', Colour: 'Red' }, 'Size: M, Colour: Red'],
    ['Medium', {}, 'Medium'],
    ['Default', null, null],
  ])('names the size "%s" with the attributes %j as "%s"', (variant_name, variant_attributes, text) => {
    expect(send([line('a', { variant_name, variant_attributes })]).items[0]?.item.variant_name).toBe(text)
  })
})
