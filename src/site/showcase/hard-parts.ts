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
  [
    'Talk to shoppers in real time',
    'Write to a shopper about their order, and it reaches them by email at once.',
  ],
  [
    'Global, and compliant',
    "Several currencies, shipping zones and tax rules, with each store's data walled off from every other.",
  ],
  [
    'Fast, everywhere',
    'Pages are small and load on demand, so they stay quick on a phone far from your server.',
  ],
] as const
