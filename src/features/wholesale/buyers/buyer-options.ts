/*
 * Holds the fixed choices for wholesale buyers and two schemas for form fields. The lists are `as
 * const`, so their values keep their literal types, and `oneOf` takes both the check at run time
 * and the resulting union type from the same list.
 */
import * as z from 'zod'

export const B2B_PAYMENT_TERMS = ['prepaid', 'net15', 'net30', 'net60'] as const

export const B2B_PAYMENT_MODES = [
  {
    value: 'terms',
    label: 'On terms',
    hint: 'Orders are invoiced on the buyer’s net terms (subject to their credit limit).',
  },
  { value: 'pay_now', label: 'Pay now', hint: 'Buyers pay at checkout, like a normal online order.' },
  {
    value: 'upfront_then_terms',
    label: 'Pay up front first, then terms',
    hint: 'New buyers pay up front for their first orders, then move to terms.',
  },
] as const

/**
 * The empty value stands for no choice of the buyer's own, and the account form saves it as null.
 * The others repeat the values of `B2B_PAYMENT_MODES`, so a new mode belongs in both lists.
 */
export const BUYER_PAYMENT_MODE_OPTIONS = [
  { value: '', label: 'Use store default' },
  { value: 'terms', label: 'Always on terms' },
  { value: 'pay_now', label: 'Always pay now' },
  { value: 'upfront_then_terms', label: 'Pay up front first, then terms' },
] as const

export const BUYER_ROLES = [
  { value: 'admin', label: 'Admin', hint: 'Orders, approves, and manages their own people' },
  { value: 'approver', label: 'Approver', hint: 'Orders, and approves what others raise' },
  { value: 'buyer', label: 'Buyer', hint: 'Places orders' },
  { value: 'viewer', label: 'Viewer', hint: 'Looks, but cannot order' },
] as const

/** The schema of a select over these options. */
export const oneOf = <Value extends string>(options: readonly { value: Value }[]) =>
  z.string().pipe(z.enum(options.map((option) => option.value)))

/**
 * Corrects the number instead of rejecting it: 2.9 gives 2, while -1 and an empty field give 0.
 */
export const orderCount = z
  .number()
  .nullable()
  .transform((typed) => Math.max(0, Math.trunc(typed ?? 0)))
