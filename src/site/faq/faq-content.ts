/*
 * Holds the questions and answers of the FAQ as plain data, built once when the module loads.
 * Categories hold items, and the answer of an item is a list of runs: plain strings, bold
 * stretches and links. The FAQ page filters the categories with searchFaq, FaqQuestion renders the
 * runs, and the structured data joins the same runs into plain text. The wording about incidents
 * and documentation depends on which addresses the deployment has; it is chosen first and then
 * spread into the items, so those constants must stay above FAQ_CATEGORIES.
 */
import {
  contactAddress,
  DOCS_URL,
  mailtoLink,
  STATUS_PAGE_URL,
} from '@/foundation/deployment/platform-addresses'

/** A stretch of an answer. */
export type AnswerRun = string | { text: string; strong?: true; to?: string }

/**
 * One question with its answer. The anchor does several jobs: it is the React key, the entry in
 * the page's list of open questions, the address fragment, and the base of the DOM ids, as in
 * faq-cost and faq-panel-cost. It must therefore be unique across all categories, not just within
 * its own. Changing one breaks links already shared, since the page opens a question by comparing
 * the fragment with the anchor.
 */
export interface FaqItem {
  /**
   * Shown on the button, read out as the label of the answer panel, used as the question's name in
   * the structured data, and searched together with the search words.
   */
  q: string
  /** The item's address fragment. */
  anchor: string
  /** Words that the search matches but never shows. */
  text: string
  /**
   * The runs are put together with nothing between them, both on the page and in the structured
   * data, so each space and full stop has to be inside a run: 'See the ', then the link 'terms',
   * then '.'. The answer is not searched; a word that appears only here has to be repeated in the
   * search words to be found. Bold and link runs use their text as React key, so it should differ
   * within one answer.
   */
  a: AnswerRun[]
}

/**
 * A titled group of questions. The page shows groups in array order and numbers them by their
 * position among those currently shown, so the number is not stored here and changes while a
 * search hides some groups.
 */
export interface FaqCategory {
  /**
   * Becomes the DOM id of the group's section, which the category chips scroll to, so it must be
   * unique on the page. Questions prefix their ids with faq-, which keeps them apart from these.
   */
  id: string
  label: string
  /**
   * A group with no items is never shown, even when nothing is being searched, because searchFaq
   * drops every category whose filtered list is empty.
   */
  items: FaqItem[]
}

/**
 * The first three arguments are all strings, so the compiler will not notice if they are swapped:
 * anchor, question, search words. Everything after them becomes the answer, which lets a prepared
 * list such as INCIDENTS be spread in after other runs. The search looks for the typed text as one
 * piece, so the order of the search words matters: for 'cost', "pricing plan" matches but "plan
 * pricing" does not.
 */
const item = (anchor: string, q: string, text: string, ...a: AnswerRun[]): FaqItem => ({ anchor, q, text, a })
/**
 * FaqQuestion tests strong before it looks at the target, so a run is either bold or a link, not
 * both.
 */
const bold = (text: string): AnswerRun => ({ text, strong: true })
/**
 * Takes paths within the site, such as '/terms', as well as the full addresses of the status page
 * and the documentation. Both go unchanged to the same InlineLink.
 */
const route = (text: string, to: string): AnswerRun => ({ text, to })
/**
 * The visible address and the link target come from the same user name, so they cannot disagree.
 * The visible part also ends up in the structured data, where the link itself is lost.
 */
const mail = (user: string): AnswerRun => ({ text: contactAddress(user), to: mailtoLink(user) })

// A deployment may have no status page and no documentation site, and the answers must not claim one.
const INCIDENTS: AnswerRun[] = STATUS_PAGE_URL
  ? [
      'Incidents and planned maintenance are posted on the ',
      route('public status page', STATUS_PAGE_URL),
      '.',
    ]
  : ['There is no public status page. If something seems wrong, write to ', mail('support'), '.']
/**
 * This is the whole answer to 'developer-docs', so both forms have to read as complete sentences
 * on their own. INCIDENTS differs: it is the full answer to 'status-page' but follows another
 * sentence in 'reliability', which is why the run before it there ends with a space. Without a
 * documentation address the reader is sent to the contact page instead.
 */
const DOCUMENTATION: AnswerRun[] = DOCS_URL
  ? [
      'The ',
      route('developer documentation', DOCS_URL),
      ' covers keys, the API and connecting an app to a store.',
    ]
  : [
      'There is no public documentation site. ',
      route('Ask us', '/contact'),
      ' about keys, the API and connecting an app.',
    ]

/**
 * The order here is the order on the page, for categories and for the questions inside them. A new
 * question needs an unused anchor, search words that people may type but the question does not
 * contain, and at least one run. Lower or upper case makes no difference to the search. Some
 * answers, such as those of 'own-website', 'b2b-pricing' and 'shipping-tax', say that something is
 * not available yet; they are fixed text, so they have to be edited by hand when that changes.
 */
export const FAQ_CATEGORIES: FaqCategory[] = [
  {
    id: 'getting-started',
    label: 'Getting started',
    items: [
      item(
        'what-is-mv',
        'What is Merovant?',
        'about overview platform commerce pos',
        'Merovant is ',
        bold('one system for running a store'),
        ': catalog, stock, till, online orders, customers and the books. The same engine runs a single shop, a wholesale business or a marketplace of many sellers.',
      ),
      item(
        'no-developer',
        'Do I need to be technical, or hire a developer?',
        'code coding no-code skills easy',
        'No. Everything is run from a dashboard. Feeds, webhooks and an import API are there for the day you want a developer to build on them.',
      ),
      item(
        'cost',
        'What does it cost?',
        'price pricing plan plans free fee subscription billing money card trial',
        bold('Opening a store is free, and needs no card.'),
        ' If there is ever a fee for what you use, it is stated before you agree to it. Payment processors and other services you connect charge their own. See the ',
        route('terms', '/terms'),
        '.',
      ),
      item(
        'setup-time',
        'How long does it take to set up?',
        'start quick fast onboarding launch register',
        'Opening a store takes a few minutes. Add a product, choose how you take payment, and you can make your first sale.',
      ),
      item(
        'migrate',
        'Can I bring my existing store with me?',
        'move import existing products customers shopify spreadsheet sync',
        'Yes. Import products from a spreadsheet or from Shopify, and check a preview before anything is written.',
      ),
    ],
  },
  {
    id: 'data-security',
    label: 'Your data & security',
    items: [
      item(
        'own-data',
        'Do I own my data?',
        'export download leave lock-in ownership portable',
        bold('Yes.'),
        ' Your products, customers and sales are yours, and you can export them at any time.',
      ),
      item(
        'data-isolation',
        'Can other businesses see my data?',
        'isolated separate private tenant access',
        'No. Every record belongs to one store, and the database checks on every request that the person asking works there.',
      ),
      item(
        'backups',
        'What if something goes wrong with my data?',
        'backup restore deleted recover undo mistake',
        'Products, customers and most other records you delete can be ',
        bold('restored for 90 days'),
        ', and the activity log shows who changed what. You can also export a copy of your own whenever you like.',
      ),
      item(
        'reliability',
        'How reliable is it, and how would I hear of trouble?',
        'uptime outage downtime incident availability',
        'A sale is written whole or not at all, so a dropped connection never leaves half of one behind. ',
        ...INCIDENTS,
      ),
      item(
        'countries-currencies',
        'Which countries and currencies does it work in?',
        'international global currency exchange time zone',
        'A store chooses its own country, time zone and currency, from more than 150. Which payment methods you can offer depends on the processors available where you trade. The built-in online checkout charges in Kenyan shillings only.',
      ),
      item(
        'customer-data',
        'Is my customers’ information safe?',
        'privacy security card personal gdpr permissions',
        'Only the people you give a role to can see it. Card numbers are entered with the payment processor and never reach your store.',
      ),
    ],
  },
  {
    id: 'selling-payments',
    label: 'Selling & getting paid',
    items: [
      item(
        'take-payments',
        'How do I take payments?',
        'card cash stripe paypal paystack m-pesa mobile money',
        'At the counter, connect your own Stripe, PayPal, Paystack or M-Pesa account, take cash and gift cards, or split a sale between methods. Online, shoppers pay by card or M-Pesa, in Kenyan shillings.',
      ),
      item(
        'payouts',
        'When and how do I get paid?',
        'payout settlement bank deposit money',
        'Payments at your counter go ',
        bold('straight to your own processor account'),
        ', which pays out to your bank on its usual schedule. The built-in online checkout collects for every store: whoever runs it settles your share with you.',
      ),
      item(
        'omnichannel',
        'Can I sell both online and in person?',
        'pos till counter retail website omnichannel',
        'Yes, from one catalog and one stock count. What sells at the counter is no longer offered online.',
      ),
      item(
        'returns-refunds',
        'How do returns and refunds work?',
        'exchange store credit restock rma',
        'Find the sale, choose the items, and record the refund. Stock and books are corrected with it; a card payment is paid back in your processor’s own dashboard.',
      ),
      item(
        'promotions',
        'Can I run discounts and promotions?',
        'coupon code sale campaign gift cards offer',
        'Yes. Create promotions, group them in campaigns and issue gift cards; the till applies those you have switched on. The built-in online checkout does not take them yet.',
      ),
      item(
        'channels',
        'Can I sell on Shopify, Google or Meta too?',
        'facebook instagram shopping feed sales channels',
        'Yes. Connect a channel and your catalog is pushed to it, with a report of what was accepted and what needs a fix.',
      ),
    ],
  },
  {
    id: 'wholesale-b2b',
    label: 'Selling wholesale (B2B)',
    items: [
      item(
        'b2b-what',
        'Can I sell wholesale to other businesses?',
        'b2b trade supplier distributor quotes',
        'Yes, with quotes, purchase orders and invoices on terms. The ',
        route('Wholesale', '/wholesale'),
        ' page follows one deal from start to finish.',
      ),
      item(
        'b2b-apply',
        'How do I start selling wholesale?',
        'b2b apply enable switch supplier',
        'Set up a wholesale store, or have the store you already run switched over. See ',
        route('Wholesale', '/wholesale'),
        ' for what you get.',
      ),
      item(
        'b2b-listing',
        'How do I get listed to buyers who don’t know me yet?',
        'b2b wholesale verified directory review badge network',
        'Every supplier is reviewed before stores that are looking for stock see them. Applying to be listed is not available yet.',
      ),
      item(
        'b2b-orgs',
        'Can several people order for one buyer?',
        'b2b wholesale company branches team approval spend limit',
        'Yes. A buyer is a company with branches and people, each with a role and a limit, and large orders can wait for an approver.',
      ),
      item(
        'b2b-catalogs',
        'Can I show a buyer only part of my range?',
        'b2b wholesale catalog catalogue hide assortment',
        'Yes. Assign a catalog to a buyer and they see only what is in it.',
      ),
      item(
        'b2b-pricing',
        'Can each buyer have their own prices?',
        'b2b wholesale price list tier volume negotiated',
        'Price lists hold tiers, quantity breaks and negotiated prices. Assigning a list to a buyer from the dashboard is not available yet.',
      ),
      item(
        'b2b-invoices',
        'Can I invoice on terms?',
        'b2b wholesale net 30 credit limit receivable',
        'Yes: Net 15, 30 or 60, against a credit limit for each buyer. Their credit frees up as they pay.',
      ),
    ],
  },
  {
    id: 'agencies',
    label: 'Agencies & running your own platform',
    items: [
      item(
        'agency-what',
        'Can I run Merovant under my own brand?',
        'agency white-label reseller partner franchise',
        'Yes. Agencies give their clients full stores on their own domain, at their own prices. Read more under ',
        route('Agencies', '/agencies'),
        '.',
      ),
      item(
        'agency-brand',
        'What do my clients see?',
        'agency white-label logo domain colours branding',
        bold('Your brand.'),
        ' Your name, logo and colours stand on the sign-in page, the dashboard and the emails.',
      ),
      item(
        'agency-apply',
        'How do I become an agency?',
        'apply application partner approval',
        'Apply on the ',
        route('agencies page', '/agencies'),
        '. We review every application and email an invitation if it is a fit.',
      ),
    ],
  },
  {
    id: 'marketplaces',
    label: 'Marketplaces',
    items: [
      item(
        'run-marketplace',
        'Can I run a marketplace with many sellers?',
        'multi-vendor multi-seller operator',
        'Yes: one storefront, one cart, and a full store for every seller. See ',
        route('Marketplaces', '/marketplaces'),
        '.',
      ),
      item(
        'operator-money',
        'Do I hold my sellers’ money?',
        'marketplace split payments custody funds stripe',
        'Yes, until you pay it out. Payments settle in the marketplace’s processor account. Merovant splits each order and totals what every seller is owed; you make the transfers.',
      ),
      item(
        'operator-revenue',
        'How does a marketplace operator make money?',
        'commission fees advertising sponsored revenue',
        'Through commission on sales, at rates you set. Sponsored placements can be sold too, but the built-in storefront doesn’t show them yet.',
      ),
      item(
        'seller-autonomy',
        'Does a seller keep their own store?',
        'marketplace vendor independent control inventory',
        'Yes. Sellers manage their own catalog and stock, and what they sell elsewhere stays their own business.',
      ),
    ],
  },
  {
    id: 'storefronts',
    label: 'Storefronts',
    items: [
      item(
        'quarro-storefront',
        'Do I get a public online storefront?',
        'quarro website shop generator ai theme',
        'Yes. A store that sells online is listed in the built-in storefront, with its own page, search and checkout. For a site of your own, ',
        route('Quarro', '/quarro'),
        ', a separate product, generates one from a description and connects it to your catalog and checkout.',
      ),
      item(
        'own-website',
        'Can I use my own website instead?',
        'headless api custom frontend',
        'Your website can read your catalog from its feed and hear of changes through webhooks. An API for carts and orders is not available yet.',
      ),
    ],
  },
  {
    id: 'integrations',
    label: 'Integrations',
    items: [
      item(
        'connect-tools',
        'Can I connect the tools I already use?',
        'klaviyo twilio resend quickbooks webhooks apps',
        'Marketing, messaging and accounting tools connect from one page, and webhooks reach the rest. The list is under ',
        route('Integrations', '/integrations'),
        '.',
      ),
      item(
        'catalog-sync',
        'Can I import a catalog and keep it in sync?',
        'shopify feed products duplicate',
        'Yes. Connect the other platform and preview the import; running it again updates products instead of duplicating them.',
      ),
      item(
        'shipping-tax',
        'What about shipping and tax?',
        'shippo avalara vat gst carrier rates labels delivery',
        'Use your own delivery zones and tax rate, or connect Avalara for automatic tax at the counter. Carrier rates through Shippo are not available yet. See ',
        route('Integrations', '/integrations'),
        '.',
      ),
    ],
  },
  {
    id: 'support',
    label: 'Support',
    items: [
      item(
        'reach-human',
        'Can I talk to a person before I sign up?',
        'contact email help sales human',
        'Yes. Write to ',
        mail('support'),
        ' for general help, ',
        mail('partnership'),
        ' for partnerships, or ',
        mail('info'),
        ' for business inquiries.',
      ),
      item('status-page', 'Is there a status page?', 'uptime incident outage maintenance', ...INCIDENTS),
      item(
        'developer-docs',
        'Where are your developer docs?',
        'api reference documentation sdk',
        ...DOCUMENTATION,
      ),
    ],
  },
]
