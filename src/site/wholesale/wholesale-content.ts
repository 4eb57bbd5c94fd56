/**
 * Holds the wording of the wholesale landing page as plain data, apart from the markup that lays
 * it out. The page component reads the why, chain, buyer and question lists and the supply chain
 * tiers, while the tools section reads the tool cards and platform points. Most lists are heading
 * and text pairs under `as const`, which keeps each entry a fixed readonly tuple that can be read
 * by position. Nothing is computed from the sample figures: 40 cases, PO #1043 and Net 30 appear
 * again as literals in the selling section's example deal, so they have to be changed together.
 */
export const WHOLESALE_DEAL_STEPS = [
  {
    n: '1',
    h: 'A buyer asks for a price',
    p: 'By phone, email or in person: which products they need, and how many.',
    tag: '40 cases',
  },
  {
    n: '2',
    h: 'You quote their price',
    p: 'Their tier is already applied. Adjust a line if you like, then send it.',
    tag: 'Tier 2 · −18%',
  },
  {
    n: '3',
    h: 'It becomes a purchase order',
    p: 'They accept, and the order is checked against their credit limit.',
    tag: 'PO #1043',
  },
  {
    n: '4',
    h: 'You invoice on terms and get paid',
    p: 'The invoice carries their terms, and the payment frees their credit.',
    tag: 'Net 30 · paid',
  },
]

/**
 * Runs in the same order as the four deal steps, from a request still waiting for a price to a
 * paid invoice. The two lists are not tied by type, so adding or moving a step in one leaves the
 * other as it was.
 */
export const WHOLESALE_DEAL_DOC_TAGS = ['Awaiting your price', 'Quoted', 'Confirmed', 'Paid']

/**
 * Two limits stated here are repeated in the questions below: applying to be listed, and holding a
 * first payment until delivery. When either becomes available, both places need new wording or the
 * page contradicts itself.
 */
export const WHOLESALE_WHY_POINTS = [
  [
    'Buyers order for themselves',
    'Stores that you set up as buyers order from you in the dashboard they sell in. Sending you a request for a quote is not available yet.',
  ],
  [
    'Verified, so buyers trust you',
    'Every listed supplier is reviewed first. The badge tells a buyer who has never heard of you that somebody has checked. Applying to be listed is not available yet.',
  ],
  [
    'You decide who gets credit',
    'Each buyer has terms and a limit, and every order is checked against it. Holding a first payment until delivery is not available yet.',
  ],
] as const

/**
 * Ordered from the shopper upwards, so each role buys from the one after it: the retailer from the
 * wholesaler, the wholesaler from the distributor. These are objects, and the page turns each into
 * a role, sells, buys triple before it shows them.
 */
export const WHOLESALE_SUPPLY_CHAIN_TIERS = [
  { role: 'Retailer', sells: 'Sells to shoppers', buys: 'Buys from a wholesaler' },
  { role: 'Wholesaler', sells: 'Sells to retailers', buys: 'Buys from a distributor' },
  { role: 'Distributor', sells: 'Sells to wholesalers', buys: 'Buys from a manufacturer' },
  { role: 'Manufacturer', sells: 'Sells to distributors', buys: 'Buys from suppliers' },
]

/**
 * Three entries, shown in a grid of three columns; a fourth would start a second row.
 */
export const WHOLESALE_CHAIN_POINTS = [
  [
    'Source the stock you resell',
    'Order from the wholesalers who supply you, without leaving your dashboard.',
  ],
  ['One account, both directions', 'What you buy and what you sell live in one store, behind one sign-in.'],
  [
    'What you ordered and what you owe',
    'Your purchase orders and the invoices for them are listed together.',
  ],
] as const

/**
 * Six entries fill two rows of the page's three-column grid. The note that a price list cannot yet
 * be assigned from the dashboard appears in this list and not among the questions.
 */
export const WHOLESALE_BUYER_POINTS = [
  [
    'Your buyer is a company, not a contact',
    'A chain with five branches is one account with one credit line. Each branch orders for its own address.',
  ],
  [
    'Their team, their limits',
    'Several people can order for one buyer. Each has a role and a spending limit of their own.',
  ],
  [
    'Big orders can wait for a second pair of eyes',
    'The buyer chooses an amount. Anything above it waits for their approver before it becomes your order.',
  ],
  [
    'Show each buyer their own range',
    'Give a buyer, or a group of them, a catalog of their own. They see what you want to sell them and nothing else.',
  ],
  [
    'The price follows the buyer',
    'A buyer’s price list applies to their quotes and their orders alike. Assigning one from the dashboard is not available yet.',
  ],
  [
    'Regulars do not need to ask twice',
    'A buyer who knows their price can skip the quote. They place a purchase order on the terms you agreed.',
  ],
] as const

/**
 * The tools section unpacks this list by position into catalog, books and inventory, and puts each
 * in its own card. Reordering the entries moves the text to another card, next to the stock panel
 * for instance, and a fourth entry would not be shown until it is unpacked there too.
 */
export const WHOLESALE_TOOL_CARDS = [
  [
    'Your whole catalog',
    'Variants, specification sheets and pictures, imported from a spreadsheet or added by hand.',
  ],
  ['Books that keep themselves', 'Sales and payments post to a double-entry ledger as they happen.'],
  [
    'One inventory, one source of truth',
    'A case sold wholesale is a case your website and your counter no longer offer.',
  ],
] as const

/**
 * Four entries, matching the four columns of the grid that shows them.
 */
export const WHOLESALE_PLATFORM_POINTS = [
  ['Wholesale and retail, side by side', 'Serve businesses and shoppers from the same store.'],
  ['Sell across borders', 'Invoice buyers in other countries, at prices in your store’s currency.'],
  ['Your team, with the right access', 'Roles decide who sells, who manages stock and who sees the books.'],
  ['Your business stays portable', 'Export your products, customers and sales whenever you like.'],
] as const

/**
 * Each entry is a question and its answer. The terms named in the last one, Net 15, 30 and 60, are
 * also written out in the selling section's terms row and sample invoices, so a change to the
 * terms on offer touches both files.
 */
export const WHOLESALE_FAQ = [
  [
    'Do I need to be approved?',
    'Not to start: setting up a wholesale store is not an application. Only being listed to buyers who don’t know you yet is reviewed.',
  ],
  [
    'How do buyers find me?',
    'Buyers you already know can order as soon as your store is set up. Others find you once you are listed and verified. Applying for that is not available yet.',
  ],
  [
    'I already sell retail here — can I add wholesale?',
    'Yes. Your store is switched over and keeps its catalog, customers and books.',
  ],
  [
    'Several people order for one buyer — can you handle that?',
    'Yes. A buyer can have many people and branches, with roles, spend limits and a second approver above a threshold.',
  ],
  [
    'Can I show a buyer part of my range?',
    'Yes. A catalog decides what a buyer sees, and a price list decides what they pay.',
  ],
  [
    'Is it safe to sell to a buyer I’ve never met?',
    'You decide how far to trust them: start with a small credit limit, and raise it as they pay. Holding a first payment until delivery is not available yet.',
  ],
  [
    'Can I sell wholesale and retail?',
    'Yes. Wholesale is a capability of your store and runs beside retail, on the same stock.',
  ],
  [
    'How do buyers pay?',
    'On Net 15, 30 or 60 terms, against a credit limit you set. They pay you directly, and you record the payment.',
  ],
] as const
