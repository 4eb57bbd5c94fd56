export const SELLER_COLOURS = { Nori: '#10B981', Atlas: '#2563EB', Field: '#7C5CFC', Operator: '#0B0E14' }

export const MARKETPLACE_OPERATOR_FEATURES = [
  [
    'Payouts & seller onboarding, handled',
    'Sellers apply with their business details, and follow their earnings and payouts in their own dashboard.',
    'Identity, banking & payouts — handled',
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
    'Sell the best positions to the sellers who want them, at rates you set. The built-in storefront doesn’t show them yet.',
  ],
  ['Charge your sellers your way — and keep it', 'Commission and placements are your own price list.'],
  [
    'Marketplace-wide discovery',
    'One search and one set of categories across every seller, so shoppers find products first.',
  ],
  [
    'Promotions & cross-merchant discounts',
    'Plan one offer across many stores, and let sellers opt in. Applying it at checkout is not available yet.',
  ],
] as const

export const COMMISSION_POINTS = [
  ['Per seller or per category', 'One default rate, with exceptions where they make sense.'],
  ['Taken before payout', 'No invoices to send and nothing to chase.'],
  ['You never hold the money', 'Payments settle with your processor; Merovant only keeps the record.'],
] as const

export const ADVERTISING_POINTS = [
  ['You set the rates', 'Price each placement for what it is worth.'],
  ['Clearly labelled', 'Placements are kept apart from ordinary listings.'],
  [
    'Measured, not guessed',
    'Bookings and revenue are recorded. Counting impressions and clicks is not available yet.',
  ],
] as const

export const SELLER_AUTONOMY_POINTS = [
  'Own catalog & inventory',
  'Own customers, returns & analytics',
  'Paid automatically at checkout',
  'Per-seller promotions',
  'Keep your own storefront & channels',
  'Your sales elsewhere stay private',
  "Apply, get reviewed, and go live through the operator's onboarding",
]

export const MARKETPLACE_STEPS = [
  { h: 'Sellers apply & are approved', p: 'You review each business and decide who sells under your name.' },
  { h: 'Their catalogs join', p: 'Products, prices and stock flow in from the store each seller runs.' },
  { h: 'Shoppers buy across sellers', p: 'One cart holds goods from any number of stores and is paid once.' },
  {
    h: "Everyone's paid automatically",
    p: 'Each seller’s share and your commission are worked out for you. You make the transfers.',
  },
]

/** A capability, then whether marketplace-only platforms, single-merchant engines and Merovant have it. */
export const MARKETPLACE_COMPARISON_ROWS = [
  ['A full commerce engine (catalog, checkout, inventory)', false, true, true],
  ['Native multi-vendor — sellers, not a workaround', true, false, true],
  ['One cart across sellers + automatic split payments', true, false, true],
  ['Commissions & payouts handled for you', true, false, true],
  [
    'Every revenue lever is yours to set — commission, seller plans, fulfilment fees, placements',
    false,
    false,
    true,
  ],
  ['A flat fee for the platform, never a cut of what you earn', false, false, true],
  ['Marketplace-wide promotions & events', true, false, true],
  ['Your own isolated, white-label setup', false, false, true],
] as const
