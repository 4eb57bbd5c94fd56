/**
 * Holds the copy and colours that the marketplace sections render, kept apart from their markup.
 * The components map over these lists by position or by field name, so the shape of an entry is a
 * contract with its consumer. The colours are shared by the animated scenes and the sample cart in
 * splitCart, which keeps a seller the same colour in both; the keys are the short names the scenes
 * use to look a colour up.
 */
export const SELLER_COLOURS = { Nori: '#10B981', Atlas: '#2563EB', Field: '#7C5CFC', Operator: '#0B0E14' }

/**
 * Each entry is a title, a text and an optional footnote. Only the first has a footnote; for the
 * others the page reads undefined in third place and renders none.
 */
export const MARKETPLACE_OPERATOR_FEATURES = [
  [
    'Seller onboarding & payouts, in one place',
    'Sellers apply with their business details, and follow their earnings and payouts in their own dashboard.',
    'Applications, balances & payouts — on record',
  ],
  [
    'Set commission & payout rules',
    'Choose a default rate, then override it for a seller or a category. Every order records the rate it was charged.',
  ],
  [
    'Onboard sellers with a real review flow',
    'Take applications or send invitations, ask for the details you need, and approve or decline with a reason.',
  ],
  [
    'Merchandise the marketplace',
    'Curate collections from the products of every seller. Showing them on the built-in storefront is not available yet.',
  ],
  [
    'Monetize with sponsored placements',
    'Sell the best positions to the sellers who want them, at rates you set. The built-in storefront doesn’t show them yet, so wait with selling them.',
  ],
  [
    'Charge your sellers your way — and keep it',
    'What a seller pays to sell with you is between the two of you.',
  ],
  [
    'Marketplace-wide discovery',
    'One search and one set of categories across every seller, so shoppers find products first.',
  ],
  [
    'Promotions & cross-merchant discounts',
    'Plan one offer across many stores, and let sellers opt in. Applying it at checkout is not available yet.',
  ],
] as const

/**
 * Pairs of heading and explanation, handed to TickList unchanged.
 */
export const COMMISSION_POINTS = [
  ['Per seller or per category', 'One default rate, with exceptions where they make sense.'],
  ['Taken before payout', 'No invoices to send and nothing to chase.'],
  [
    'The money reaches you first',
    'Shoppers pay into your own Paystack account, and you pay each seller their share.',
  ],
] as const

export const ADVERTISING_POINTS = [
  ['You set the rates', 'Price each placement for what it is worth.'],
  ['Clearly labelled', 'Placements are kept apart from ordinary listings.'],
  [
    'Measured, not guessed',
    'Bookings and revenue are recorded. Counting impressions and clicks is not available yet.',
  ],
] as const

/**
 * Plain strings here, though the same TickList also takes pairs. The page lays them out in two
 * columns and stretches the last one across both, which suits an odd number: seven items make
 * three full rows and one wide one. An even number would leave a gap before the last.
 */
export const SELLER_AUTONOMY_POINTS = [
  'Own catalog & inventory',
  'Own customers, returns & analytics',
  'Every sale and its commission on record',
  'Per-seller promotions',
  'Keep your own storefront & channels',
  'Your sales elsewhere stay private',
  "Apply, get reviewed, and go live through the operator's onboarding",
]

/**
 * The order is the order of the process, from application to payout. The page turns each object
 * into a title and text pair for PointGrid.
 */
export const MARKETPLACE_STEPS = [
  { h: 'Sellers apply & are approved', p: 'You review each business and decide who sells under your name.' },
  { h: 'Their catalogs join', p: 'Products, prices and stock flow in from the store each seller runs.' },
  { h: 'Shoppers buy across sellers', p: 'One cart holds goods from any number of stores and is paid once.' },
  {
    h: 'Everyone gets their share',
    p: 'Each seller’s share and your commission are worked out for you. You make the transfers.',
  },
]

/** A capability, then whether marketplace-only platforms, single-merchant engines and Merovant have it. */
export const MARKETPLACE_COMPARISON_ROWS = [
  ['A full commerce engine (catalog, checkout, inventory)', false, true, true],
  ['Native multi-vendor — sellers, not a workaround', true, false, true],
  ['One cart across sellers, and each one’s share worked out', true, false, true],
  ['Commissions worked out and payouts recorded', true, false, true],
  ['Books and stock for every seller, kept by the same system', false, false, true],
  ['Your own isolated, white-label setup', false, false, true],
] as const
