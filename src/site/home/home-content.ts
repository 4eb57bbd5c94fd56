/**
 * Keeps the home page's wording, lists and sample figures apart from the components that lay them
 * out. Most of it is plain data in display order. One number also takes part in a calculation: the
 * sales simulator starts from OPENING_REVENUE and measures its percentage change against it, so an
 * order of $413 on 41,280 shows as +1.0%.
 */
export const CHANNELS = ['Website', 'In store', 'Social', 'Marketplace']

/** Outside services with the colours of their dots. */
export const HOME_RAIL_BRANDS: [name: string, color: string][] = [
  ['Stripe', '#635BFF'],
  ['Shopify', '#5E8E3E'],
  ['PayPal', '#0070E0'],
  ['Klaviyo', '#0B0E14'],
  ['Google', '#4285F4'],
  ['Meta', '#0866FF'],
  ['Twilio', '#F22F46'],
  ['Resend', '#0B0E14'],
  ['Shippo', '#1A73E8'],
  ['Avalara', '#FC6A26'],
  ['QuickBooks', '#2CA01C'],
]

/** `stage` is the funnel's row that a lever lights. */
export const HOME_FUNNEL_LEVERS = [
  {
    stage: 0,
    title: 'They find what they came for',
    text: 'Search and filters lead shoppers to the right product.',
  },
  {
    stage: 1,
    title: 'Bigger baskets, automatically',
    text: 'Recommendations put the natural next item in front of the shopper.',
  },
  {
    stage: 2,
    title: 'Win back the carts that hesitate',
    text: 'Abandoned carts and checkouts reach your marketing tools in time.',
  },
  {
    stage: 1,
    title: 'The right price for the right shopper',
    text: 'Customer tiers and pricing rules give each segment its own price.',
  },
  {
    stage: 3,
    title: "A checkout that doesn't lose them",
    text: 'They choose their way to pay. Shipping is priced before they commit.',
  },
  {
    stage: 2,
    title: "See exactly where you're losing them",
    text: 'See which carts were left behind, and what was in them.',
  },
]

/**
 * Pairs of a heading and its text, told apart by position alone. The const assertion makes them
 * read-only tuples, so code that takes a pair apart gets two strings and not a possible undefined.
 */
export const ASSISTANT_MODES = [
  [
    'One-time actions',
    'Ask for a promotion, a gift card or a tidier collection. It is prepared from your own figures, ready to review.',
  ],
  [
    'Dynamic workflows',
    'Turn a request into a standing rule. Each run reads the current numbers and decides whether to act.',
  ],
  [
    'Autonomous workflows',
    'Hand over the housekeeping for good. It works within your limits and reports what it did.',
  ],
] as const

/**
 * Handed whole to the pitch column of the accounting section, so each entry keeps the title and
 * text fields.
 */
export const ACCOUNTING_POINTS = [
  {
    title: 'Books that keep themselves',
    text: 'A full chart of accounts from the first day, with every money event posted for you.',
  },
  {
    title: 'Statements on demand',
    text: 'Income statement, balance sheet, cash flow and trial balance, for any period.',
  },
  {
    title: 'QuickBooks, when you want it',
    text: 'Connect once, and posted entries flow through, account to account.',
  },
]

/**
 * Runs parallel to ONE_PLATFORM: the entries at the same index treat the same subject, such as
 * search at index 1 and analytics at index 3. Move, add or remove entries in both lists together.
 */
export const SEPARATE_TOOLS = [
  'A storefront platform — for the shop window only',
  'A separate search & recommendations add-on',
  'A separate marketplace app to sell multi-vendor',
  'A separate analytics tool, with tracking to set up',
  'Returns, accounting & taxes in another tool — or a spreadsheet',
  'Glue code and integrations to keep them in sync',
]

/**
 * Each line answers the one at the same index in SEPARATE_TOOLS, from the storefront down to the
 * glue code.
 */
export const ONE_PLATFORM = [
  'Sell on any storefront — website, app, social, marketplace',
  'Smart search & recommendations, built in',
  'A full multi-vendor marketplace when you want one',
  'First-party storefront analytics, nothing to set up',
  'Returns, accounting & taxes in the same place',
  'Everything already speaks to everything — no glue code',
]

/** What the demonstration shop has sold today, in dollars. */
export const OPENING_REVENUE = 41_280
