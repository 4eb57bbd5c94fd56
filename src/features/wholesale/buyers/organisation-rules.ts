/*
 * Holds the rules for spend limits and branch removal that need no component: turning typed
 * amounts into cents and back, wording a limit, and explaining a removal or a failure. Limits are
 * kept in whole cents, with null for no limit, and the form shows null as an empty text.
 * spendLimit checks the text before converting it, because the conversion alone cannot tell a
 * blank from a mistake.
 */
import * as z from 'zod'
import { formatCount, plural } from '@/foundation/text/plural'
import type { B2BBusinessUnit } from '@/services/wholesale/buyers-service'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { parseMoney } from '@/ui/money-text'

/** Null, which is no limit, for a blank text or one that is no amount. */
function parseAmountToCents(text: string): number | null {
  const amount = parseMoney(text, 2)
  // Zero is kept as a real limit of nothing, distinct from null. Rounding is needed because 1.15 *
  // 100 gives 114.99999999999999 in floating point, which has to become 115.
  return amount !== null && amount >= 0 ? Math.round(amount * 100) : null
}

/**
 * Gives the text that spendLimit reads back: 1250 becomes "12.5" and null becomes an empty text.
 */
export const centsToAmountText = (cents: number | null) => (cents === null ? '' : String(cents / 100))

/** A mistyped limit is refused: stored as none, it would lift the limit. */
export const spendLimit = z
  .string()
  .refine(
    (text) => !text.trim() || parseAmountToCents(text) !== null,
    'Enter an amount, or leave it empty for no limit.',
  )
  .transform(parseAmountToCents)

export const spendLimitText = (currencyCode: string, cents: number | null) =>
  cents === null ? 'No limit' : `${currencyCode} ${centsToAmountText(cents)}`

/** What removing a branch does to its people and to the branches under it. */
export function removalMessage(
  unit: Pick<B2BBusinessUnit, 'parent_id' | 'spend_limit_cents'>,
  headcount: number,
  branchesBelow: readonly string[],
): string {
  if (headcount === 0 && branchesBelow.length === 0) return 'This branch has nobody in it.'
  // A branch without its own limit still counts as bound when it has a parent, since a limit may
  // come from above. Parts that don't apply are false and get filtered out before joining.
  const isBound = unit.spend_limit_cents !== null || unit.parent_id !== null
  return [
    headcount > 0 &&
      `${formatCount(headcount, 'person is', 'people are')} in this branch. They stay on the buyer, but no longer sit under a branch.`,
    branchesBelow.length > 0 &&
      `${branchesBelow.join(', ')} ${plural(branchesBelow.length, 'moves', 'move')} to the top level.`,
    isBound && 'The spend limits of this branch and of those above it no longer hold for them.',
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * Returns a function of the error, so a caller can hand it over as errorToast or choose the title
 * first and then call it.
 */
export const organisationFailure = (title: string) =>
  failureToast(title, {
    'Not authorized to change a buyer user': 'You do not have permission to change this person’s role.',
    'Not authorized to create a buyer user': 'You do not have permission to add people to this buyer.',
    b2b_buyer_users_unique_member: 'That person is already on this buyer.',
    cycle: 'That would make a branch its own parent.',
    'same store and buyer account': 'A branch can only sit under another branch of the same buyer.',
  })
