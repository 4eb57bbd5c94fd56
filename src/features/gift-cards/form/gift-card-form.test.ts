/*
 * Covers how the form's typed values become stored columns, which input is refused and with which
 * message, and what an edit sends when the stored card has changed meanwhile. Most cases lay a few
 * typed values over one valid form and run it through the real schema, so that schema, change
 * detection and merging are tested together. The conflict cases answer the question to the user in
 * code instead of through a dialog.
 */
import { expect, test } from 'vitest'
import type { GiftCard } from '@/services/marketing/gift-cards-service'
import { answerConflicts, type ConflictChoice } from '@/shared/forms/merged-edits'
import {
  changesTo,
  giftCardSchema,
  mergedChanges,
  mergedRestrictions,
  startingValues,
} from './gift-card-form.ts'

type Typed = Partial<ReturnType<typeof startingValues>>

/**
 * The smallest form that passes. The far-off date keeps it valid as time goes by, and the empty
 * customer id is what becomes null in the first case below.
 */
const FILLED = {
  ...startingValues(),
  code: 'A1',
  value: '100',
  recipient: { id: '', name: 'Ada' },
  expiry_date: '2999-01-01',
}
/**
 * The spread is shallow, so a case that sets the hours or the recipient replaces the whole object.
 */
const parse = (typed: Typed) => giftCardSchema().safeParse({ ...FILLED, ...typed })

// Only the listed keys are compared, at every depth. A share of 30 needs ceil(100 / 30) = 4 uses,
// which beats the typed 9. A share of 0 decides nothing, so the typed "2.7" counts and is cut to
// 2.
test.each<[Typed, object]>([
  [
    {},
    {
      customer_id: null,
      minimum_purchase_amount: 0,
      maximum_usage_percentage: null,
      max_redemptions: null,
      usage_restrictions: null,
    },
  ],
  [{ percentage: 30, redemptions: '9' }, { max_redemptions: 4 }],
  [{ percentage: 50 }, { max_redemptions: 2 }],
  [{ percentage: 100 }, { max_redemptions: 1 }],
  [
    { percentage: 0, redemptions: '2.7' },
    { max_redemptions: 2, maximum_usage_percentage: null },
  ],
  [{ days: ['monday'] }, { usage_restrictions: { time_restrictions: { allowed_days: ['monday'] } } }],
  [
    { hours: { start: '9:05', end: '23:59' }, days: ['monday'], products: ['p'] },
    { usage_restrictions: { excluded_products: ['p'], time_restrictions: { allowed_days: ['monday'] } } },
  ],
])('%j is stored as %j', (typed, stored) => {
  expect(parse(typed).data).toMatchObject(stored)
})

test.each<[Typed, string]>([
  [{ value: '' }, 'Value is required'],
  [{ value: '0' }, 'The value of a gift card must be above 0.'],
  [{ expiry_date: '2020-01-01' }, 'Expiry date cannot be in the past'],
  [{ percentage: 101 }, 'Usage percentage must be between 0 and 100'],
  [{ redemptions: '0' }, 'Maximum redemptions must be at least 1'],
  [{ hours: { start: '9:00', end: '24:00' } }, 'Invalid time format. Use HH:MM format.'],
  [{ hours: { start: '9:00', end: '' } }, 'Invalid time format. Use HH:MM format.'],
])('%j is refused', (typed, message) => {
  // Comparing the whole list also proves that one mistake gives one message: an empty value must
  // not be reported as not above 0 as well.
  expect(parse(typed).error?.issues.map((issue) => issue.message)).toEqual([message])
})

// The stored value is 100 too, so it is left out until it differs, except in replace mode, which
// has to send it to reset the balance.
test.each<[Typed, number | undefined]>([
  [{}, undefined],
  [{ value: '150' }, 150],
  [{ balanceUpdateMode: 'replace' }, 100],
])('the edit %j sends the value %s', (typed, value) => {
  const values = giftCardSchema().parse({ ...FILLED, ...typed })
  expect(changesTo({ value: 100, status: 'active' }, values).value).toBe(value)
})

// The form holds the same restrictions as the card it was opened from, so their column must be
// absent from the changes. Sending it would write the old set over a newer one.
test('an edit from an older list lifts no restriction that another window has set', () => {
  const card = {
    ...{ code: 'A1', value: 100, type: 'standard', status: 'active', customer_id: null, issued_to: 'Ada' },
    ...{ expiry_date: '2999-01-01', minimum_purchase_amount: 0, maximum_usage_percentage: null },
    ...{ max_redemptions: null, usage_restrictions: { minimum_items: 2, excluded_products: ['p'] } },
  }
  const typed = { ...FILLED, code: 'A2', minimumItems: 2, products: ['p'] }
  expect(changesTo(card, giftCardSchema().parse(typed))).toEqual({ code: 'A2', balanceUpdateMode: 'topup' })
})

// The card was opened at 100 and stands at 150 by the time of saving. "Mine" sends the form's
// value, "theirs" drops it, and no answer rejects the whole save.
test.each<[Typed, ConflictChoice | null, number | undefined]>([
  [{ value: '120' }, 'mine', 120],
  [{ value: '120' }, 'theirs', undefined],
  [{ value: '120' }, null, undefined],
  [{ balanceUpdateMode: 'replace' }, 'mine', 100],
  [{ balanceUpdateMode: 'replace' }, 'theirs', undefined],
  [{ balanceUpdateMode: 'replace' }, null, undefined],
])('%j undoes a value raised meanwhile only on purpose: %s', async (typed, choice, value) => {
  const seen = { value: 100, usage_restrictions: null } as GiftCard
  const values = giftCardSchema().parse({ ...FILLED, ...typed })
  const stopAnswering = answerConflicts(async () => choice)
  const changes = mergedChanges(seen, values, async () => ({ ...seen, value: 150 }))
  if (choice) expect((await changes).value).toBe(value)
  else await expect(changes).rejects.toThrow('nothing was saved')
  // This comes after the awaits above, because the question is asked while the merge is still
  // running.
  stopAnswering()
})

test('two people who edit the restrictions of a card at once both keep what they changed', () => {
  const seen = { minimum_items: 3, excluded_products: ['tea'] }
  const stored = { minimum_items: 4, excluded_products: ['tea', 'cup'], excluded_categories: ['books'] }
  const edited = {
    minimum_items: 3,
    excluded_products: ['rusk'],
    time_restrictions: { allowed_days: ['monday'] },
  }
  // The minimum was left at 3, so the stored 4 wins. The editor swapped tea for rusk while someone
  // else added cup, which leaves cup and rusk.
  expect(mergedRestrictions(stored, seen, edited)).toEqual({
    minimum_items: 4,
    excluded_products: ['cup', 'rusk'],
    excluded_categories: ['books'],
    time_restrictions: { allowed_days: ['monday'] },
  })
  expect(mergedRestrictions(seen, seen, null)).toBeNull()
})
