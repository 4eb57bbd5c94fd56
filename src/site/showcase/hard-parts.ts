/**
 * Supplies selling points as pairs of a heading and its text. `as const` makes each one a readonly
 * tuple of two, so destructuring gives exactly two strings; without it TypeScript would infer
 * `string[][]` and no longer check that a pair is complete.
 */
export const HARD_PARTS = [
  [
    'Never oversell',
    'Stock is checked at checkout and reduced in the same transaction that commits the order.',
  ],
  [
    'Books that balance themselves',
    'Every sale, refund and adjustment posts to a double-entry ledger as it happens.',
  ],
  [
    'Returns without the headache',
    'A return is tracked from request to refund, and corrects your books and stock on the way.',
  ],
  ['Write to shoppers from their order', 'Your message reaches them by email, and stays with the order.'],
  [
    'Local, and walled off',
    'Each store has its own currency, delivery zones and tax rate, and its data is kept from every other.',
  ],
  [
    'Fast, everywhere',
    'Pages are small and load on demand, so they stay quick on a phone far from your server.',
  ],
] as const
