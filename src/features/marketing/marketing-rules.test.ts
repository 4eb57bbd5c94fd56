/*
 * Pins down the rules for campaigns and promotions that need no rendering: which messages the
 * schemas give, how amounts are stored and shown, when a campaign can be sent and how offers are
 * filtered. Most tests are tables in which a row changes a few fields of an otherwise valid offer
 * and names the exact result. Small builders supply the valid rest, so a failing row points to the
 * fields it changed.
 */
import { expect, test } from 'vitest'
import type * as z from 'zod'
import { promotionFigure } from '@/services/marketing/promotion-rules'
import { type CampaignFormValues, campaignSchema, campaignValues } from './campaigns/campaign-form'
import { filterOffers, sendState } from './offer-rows'
import {
  derivedFigures,
  discountLabel,
  type PromotionFormData,
  promotionColumns,
  promotionSchema,
  promotionValues,
} from './promotions/promotion-form'

/**
 * Lies in the past on purpose. Passed to the schemas as the saved start date, it is accepted,
 * while the day after it is refused as past.
 */
const SAVED_START = '2020-01-01'
const FILLED = { name: 'Offer', startDate: SAVED_START, endDate: '2999-01-01' }
/**
 * A successful parse has no error, so it gives an empty list. Order and duplicates are kept, which
 * lets a row expect the same message twice.
 */
const messages = (schema: z.ZodType, values: unknown) =>
  schema.safeParse(values).error?.issues.map(({ message }) => message) ?? []

// The first row ends on the day it starts and takes exactly 100%, so it marks two limits that
// still pass. The row with three mistakes shows that they are reported together, in a fixed order.
test.each<[Partial<CampaignFormValues>, string[]]>([
  [{ discountValue: '100', endDate: SAVED_START }, []],
  [{ discountValue: '150', discountType: 'fixed_amount' }, []],
  [{ discountValue: '100.1' }, ['Percentage discount cannot exceed 100%']],
  [{ discountValue: '0' }, ['Discount value must be greater than 0']],
  [{ startDate: '2020-01-02' }, ['Start date cannot be in the past']],
  [
    { name: ' ', endDate: '', budget: '-50' },
    ['Campaign name is required', 'End date is required', 'Budget cannot be below 0'],
  ],
  [
    { hasTimeRestrictions: true, startTime: '17:00', endTime: '17:00' },
    ['End time must be after start time'],
  ],
  [
    { hasTimeRestrictions: true, endTime: '17:00' },
    ['Start time is required when time restrictions are enabled'],
  ],
])('a campaign with %o', (changes, expected) => {
  // The changes are spread last so that they win. The budget is set to '0' because a new campaign
  // starts with an empty one, which would add "Budget is required" to each row.
  const values = { ...campaignValues(null, 'UTC'), ...FILLED, budget: '0', ...changes }
  expect(messages(campaignSchema(SAVED_START), values)).toEqual(expected)
})

/**
 * A valid percentage promotion unless a row says otherwise. Like the campaigns above, it starts on
 * the saved date and ends far in the future.
 */
const promotion = (changes: Partial<PromotionFormData>) => ({
  ...promotionValues(null, 'UTC'),
  ...FILLED,
  value: '10%',
  ...changes,
})
/**
 * The price is text, as in the form, and empty means that none was entered.
 */
const entry = (productId: string, quantity: number, discountedPrice = '') => ({
  productId,
  quantity,
  discountedPrice,
})

// Several rows guard against a number being read out of text that means something else: '2 for
// 500' and '50k' are refused, while '15% off' passes. The type has to fit as well, so '10%' is
// refused for a fixed amount. Time restrictions may consist of days alone, but a start time needs
// an end time later on the same day.
test.each<[Partial<PromotionFormData>, string[]]>([
  [{ type: 'fixed', value: '10', bundleProducts: [entry('a', 1)] }, []],
  [
    { type: 'bundle', value: '' },
    ['Promotion value is required', 'Bundle products are required for bundle deals'],
  ],
  [
    { type: 'bundle', bundleProducts: [entry('a', 1), entry('b', 1, '-5')] },
    Array(2).fill('Enter a price of 0 or more'),
  ],
  [
    { type: 'bogo', bogoFreeProducts: [entry('a', 1)] },
    ['Both required and free products are needed for BOGO deals'],
  ],
  [{ minPurchase: 'lots' }, ['Enter an amount of 0 or more']],
  [{ hasTimeRestrictions: true, applyToDays: ['friday'] }, []],
  [
    { hasTimeRestrictions: true, startTime: '17:00' },
    ['End time is required when time restrictions are enabled'],
  ],
  [
    { hasTimeRestrictions: true, startTime: '22:00', endTime: '02:00' },
    ['End time must be after start time'],
  ],
  [{ value: '500' }, ['Percentage discount cannot exceed 100%']],
  [{ value: 'a tenth' }, ['Enter one number, such as 15% or 500']],
  [{ type: 'fixed', value: '2 for 500' }, ['Enter one number, such as 15% or 500']],
  [{ type: 'fixed', value: '50k' }, ['Enter one number, such as 15% or 500']],
  [{ type: 'fixed', value: '10%' }, ['Choose Percentage Discount to take a percentage off']],
  [{ value: 'KSh 50' }, ['Enter a percentage, such as 15%']],
  [{ value: '15% off' }, []],
])('a promotion with %o', (changes, expected) => {
  expect(messages(promotionSchema(SAVED_START), promotion(changes))).toEqual(expected)
})

// In the bundle, two of a at 10 and one b at 5 cost 25 separately. The entered prices are for the
// whole line, 15 + 5 = 20, so the saving is 5 and the minimum purchase 20. For the free product,
// the required items cost 2 × 10 = 20 and the free one is worth 5. A list belonging to another
// type is ignored, but a missing list or an unknown product in a list that counts gives null.
test.each<[Partial<PromotionFormData>, object | null]>([
  [
    { type: 'bundle', bundleProducts: [entry('a', 2, '15'), entry('b', 1, '5')] },
    { value: 'Save $5', minPurchase: '20' },
  ],
  [
    {
      type: 'bogo',
      bogoRequiredProducts: [entry('a', 2)],
      bogoFreeProducts: [entry('b', 1)],
      bundleProducts: [entry('gone', 1)],
    },
    { value: 'Get $5 free', minPurchase: '20' },
  ],
  [{ type: 'bogo', bogoRequiredProducts: [entry('a', 2)] }, null],
  [{ type: 'bundle', bundleProducts: [entry('a', 2, '15'), entry('gone', 1, '5')] }, null],
  [{ type: 'bogo', bogoRequiredProducts: [entry('gone', 2)], bogoFreeProducts: [entry('b', 1)] }, null],
])('the figures of %j', (changes, expected) => {
  const products = new Map(Object.entries({ a: { price: 10 }, b: { price: 5 } }))
  expect(derivedFigures(promotion(changes), products, (amount) => `$${amount}`)).toEqual(expected)
})

// A comma can be a decimal sign, as in '7,5%', or separate thousands, as in '1,500', which is
// stored unchanged. In '1.500,50' the last separator is the decimal one, giving '1500.5'. Wording
// around an amount, such as 'Save KSh 12.50', is kept whole.
test.each([
  ['discount', '7,5%', '7.5%'],
  ['discount', '33.333', '33.333'],
  ['fixed', '1,500', '1,500'],
  ['fixed', '1.500,50', '1500.5'],
  ['fixed', 'Rs. 500', '500'],
  ['fixed', 'Save KSh 12.50', 'Save KSh 12.50'],
  ['bogo', 'Get Rs. 8 free', 'Get Rs. 8 free'],
])('a %s of "%s" is stored as "%s", which the till reads as it was meant', (type, value, stored) => {
  expect(promotionColumns(promotion({ type, value })).value).toBe(stored)
})

// A bare number gets its unit from the type: '15' becomes '15%' for a discount, and '1,500'
// becomes the price 1500 for a fixed amount. Text that already has its own wording is shown as it
// is.
test.each([
  ['discount', '15', '15%'],
  ['discount', '15%', '15%'],
  ['fixed', '1,500', '$1500'],
  ['fixed', 'Save KSh 12.50', 'Save KSh 12.50'],
  ['bogo', 'Get $5 free', 'Get $5 free'],
])('a %s of "%s" is shown as "%s"', (type, value, shown) => {
  expect(promotionFigure({ type, value }, (amount) => `$${amount}`)).toBe(shown)
})

test('a bundle price is stored as the plain decimal that the backend reads', () => {
  const columns = promotionColumns(promotion({ bundleProducts: [entry('a', 1, '1,200.50')] }))
  expect(columns.bundle_products).toEqual([entry('a', 1, '1200.5')])
})

// The draft in the first row has also ended, yet the hint is about activating it, so the status is
// checked before the end date.
test.each([
  ['draft', '2020-01-01', ['sms'], false, 'Activate this campaign before sending it'],
  ['active', '2020-01-01', ['sms'], false, 'This campaign has ended'],
  ['active', '2999-01-01', [], false, 'Add an email or SMS channel to send this campaign'],
  ['active', '2999-01-01', ['email', 'sms'], true, 'Send to your email and sms audience'],
])('sending a %s campaign that ends %s by %j', (status, end_date, channels, isSendable, hint) => {
  expect(sendState({ status, end_date, channels })).toEqual({ isSendable, hint })
})

test.each([
  ['discount', '15%', '15% off'],
  ['discount', '15', '15% off'],
  ['fixed', '500', '500 off'],
  ['discount', '', ''],
])('banners for a %s of "%s" say "%s"', (type, value, label) => {
  expect(discountLabel({ type, value })).toBe(label)
})

// The search ignores case and surrounding spaces. 'act' finds an offer through its status, and the
// type 'discount' also covers offers saved as 'percentage'. The last search matches a name but not
// the chosen type, so it finds nothing: both conditions must hold.
test('offers are found by name, type or status, within the chosen type', () => {
  const offers = [
    { name: 'Tenth', type: 'percentage', status: 'active', end_date: null },
    { name: 'Kit', type: 'bundle', status: 'ended', end_date: null },
  ]
  const namesFor = (search: string, type = 'all') =>
    filterOffers(offers, search, type).map(({ name }) => name)
  expect([namesFor(' KIT '), namesFor('act'), namesFor('', 'discount'), namesFor('kit', 'fixed')]).toEqual([
    ['Kit'],
    ['Tenth'],
    ['Tenth'],
    [],
  ])
})
