import type { Point } from './numbered-grid'

export const HARD_PARTS: Point[] = [
  {
    title: 'Never oversell',
    text: 'Stock is checked at checkout and reduced in the same transaction that commits the order.',
  },
  {
    title: 'Books that balance themselves',
    text: 'Every sale, refund and adjustment posts to a double-entry ledger as it happens.',
  },
  {
    title: 'Returns without the headache',
    text: 'A return is tracked from request to refund or store credit, and corrects your books and stock on the way.',
  },
  {
    title: 'Talk to shoppers in real time',
    text: 'Customer messaging is built in, right beside the orders it is about.',
  },
  {
    title: 'Global, and compliant',
    text: "Several currencies, shipping zones and tax rules, with each store's data walled off from every other.",
  },
  {
    title: 'Fast, everywhere',
    text: 'Pages are small and load on demand, so they stay quick on a phone far from your server.',
  },
]
