/** Addresses in the mock-ups; the reserved domain keeps them from naming anybody's site. */
export const SAMPLE_HOSTS = {
  app: 'app.northwind.example',
  store: 'harbor.northwind.example',
  api: 'api.northwind.example',
  foreignApi: 'api.other.example',
}

/**
 * Pairs of title and text. The const assertion keeps each entry a two-item readonly tuple, so
 * destructuring yields exactly two strings and a missing half shows up as a type error where both
 * are read. The third point promises that clients pay the agency directly; the payment answers in
 * AGENCY_FAQ make the same promise, so reword them together.
 */
export const AGENCY_WHY_POINTS = [
  [
    'It’s yours — brand, domain, and price',
    'Clients sign in at your address, under your logo and in your colours. What you charge them is your decision.',
  ],
  [
    'You never build or run the engine',
    'Catalog, checkout, stock and the books already exist. Your time goes to clients instead of a codebase.',
  ],
  [
    'Your clients pay you, not us',
    'The relationship is yours from the first call to the monthly bill. We never come between you.',
  ],
] as const

/**
 * These are objects rather than pairs because each step carries its own number. That number is a
 * handwritten string, not taken from the array position, so inserting or moving a step means
 * renumbering the ones after it. The order tells a story in which each step relies on the one
 * before: the brand exists before a client is invited, and plans exist before anyone is billed for
 * them.
 */
export const AGENCY_HOW_IT_WORKS_STEPS = [
  {
    n: '1',
    h: 'You’re set up as an agency',
    p: 'Enter your brand, domain and look once. From then on clients see only you.',
  },
  {
    n: '2',
    h: 'You add a client',
    p: 'Invite a business and it gets a full store under your brand, with nothing to build.',
  },
  { n: '3', h: 'You build your plans', p: 'Decide what you offer, what it is called and what it costs.' },
  { n: '4', h: 'Your clients pay you', p: 'You bill them under your own name, at your own prices.' },
  {
    n: '5',
    h: 'They sell; you run the platform',
    p: 'Clients run their stores while you see all of them from one console.',
  },
]

/**
 * Title and text pairs again, but several of these lines are commitments rather than mood. The
 * missing cap on stores is repeated in AGENCY_FAQ, and the 90 days for restoring deleted products
 * and customers is a plain figure in the text, tied to no setting, so it has to be edited by hand
 * if the period changes.
 */
export const AGENCY_PLATFORM_BENEFITS = [
  ['No cap on client stores', 'Add the second client or the two-hundredth in the same way.'],
  [
    'Room to grow without re-platforming',
    'A small shop and a busy one run on the same engine. If you want a private setup of your own, talk to us.',
  ],
  [
    'Longer history to fall back on',
    'Every store keeps an activity log, and deleted products and customers can be restored for 90 days.',
  ],
  [
    'A named person on our side',
    'Your application is read by a person, and you know who to write to afterwards.',
  ],
] as const

/**
 * AgencyClientStores passes this whole list to a TickList laid out in two columns, so ten entries
 * fill five even rows and an odd count would leave a gap at the end. Array order is display order.
 * The entry about one health score is what the mock dashboard beside the list illustrates with its
 * 724.
 */
export const AGENCY_CLIENT_STORE_FEATURES = [
  ['A catalog that holds up', 'Variants, specification sheets, and stock by count or by unit.'],
  ['Selling online and in person', 'An online checkout and a counter till, with receipts.'],
  ['Getting paid', 'Cards, wallets, cash and gift cards.'],
  ['Customers worth knowing', 'Profiles, history, lifetime value and segments.'],
  ['Returns without the headache', 'Refunds and exchanges that correct stock and books.'],
  ['Books that keep themselves', 'Every sale posts to a double-entry ledger.'],
  ['Analytics with nothing to set up', 'Sales, profit and top products from the first order.'],
  ['A read on the whole business', 'One health score, and what moves it.'],
  ['Someone to ask', 'An assistant that answers from the store’s own figures.'],
  ['Selling beyond one country', 'A store for each country, with its own currency, tax and delivery zones.'],
] as const

/**
 * AgencyClientStores turns each pair into a numbered card, using the title as the React key and
 * the index plus one as the number, so titles must stay distinct and reordering renumbers the
 * cards by itself. The third entry gets the double-width card whatever it says, which suits the
 * longer text there now. Adding or removing an entry upsets the four-column row these cards share.
 */
export const AGENCY_CLIENT_GROWTH_POINTS = [
  [
    'Wholesale and retail',
    'Clients sell to shoppers and to businesses side by side, with quotes, purchase orders and invoices on terms.',
  ],
  ['Grows with the client', 'From a first product to a busy catalog, on the same platform.'],
  [
    'All under your brand',
    'Your name and domain on the platform that clients work in, down to the emails their customers receive.',
  ],
] as const

/**
 * Question and answer pairs, where several answers restate promises made elsewhere on the page and
 * must not drift from them. Missing details in a wholesale application are asked for instead of
 * causing a refusal, as the client stores section also says. Two money flows are kept apart:
 * clients pay the agency, while shoppers in the shared online shop pay the platform, which passes
 * the money on. Keep that distinction when editing either answer, since merging them would
 * contradict the claim of no billing relationship with clients.
 */
export const AGENCY_FAQ = [
  [
    'Do my clients know it’s Merovant?',
    'They sign in on your domain and see your name, logo and colours. Whether you mention us is up to you.',
  ],
  ['Do I set my own prices?', 'Yes. What your clients pay is agreed between you and them.'],
  [
    'Can I charge a percentage of what my clients sell?',
    'Your pricing model is your own. The console shows what each client sells online, so you have a figure to bill from.',
  ],
  [
    'Can my clients sell wholesale?',
    'Yes. You or the client can ask for it as soon as the store is open, and we review the request.',
  ],
  [
    'What if something is missing from an application?',
    'When a client asks to sell wholesale and we need more detail, we ask for it instead of declining.',
  ],
  ['Who do my clients pay — you or me?', 'You. We have no billing relationship with your clients.'],
  [
    'What if I’d rather invoice clients myself?',
    'Then do. Their stores work the same however you collect your fee.',
  ],
  [
    'Do I have to build or maintain anything?',
    'No. You can add apps and integrations of your own if you want to, but every store is complete without them.',
  ],
  [
    'Can I use my own domain?',
    'Yes. You start on an address we give you, and connect your own domain from the console.',
  ],
  [
    'Where do my clients’ customers buy?',
    'In our online shop, which keeps its own name and where we take the payments and pass the money on, or in a storefront that you build for a client.',
  ],
  [
    'How am I billed?',
    'Terms are agreed with you when your application is reviewed. Applying costs nothing and commits you to nothing.',
  ],
  ['How many clients can I run?', 'There is no cap on the number of client stores.'],
  [
    'Do my clients get a cut-down version?',
    'No. Each gets the whole platform, and you may hide the parts of the menu they don’t need.',
  ],
  [
    'Is there anyone I can talk to?',
    'Yes. Write to us from the contact page before you apply, and from the support page of your console afterwards.',
  ],
  ['Do I need to be approved?', 'Yes. We review every application, and email an invitation if it is a fit.'],
] as const
