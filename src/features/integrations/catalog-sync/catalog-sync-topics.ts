/**
 * Builds the help guide as a list of topics, each with an id, a title and a plain-text body. It is
 * a function because the platform's name is written into several bodies when it is called. The
 * bodies are template literals, so their line breaks and bullet signs are part of the text, and
 * indenting the lines would put the spaces into it too. The wording describes behaviour
 * implemented elsewhere and must change along with it: the 'tabs' topic, for one, repeats the
 * labels in `TABS` of the section component, and nothing ties the two together.
 */
export const catalogSyncTopics = (platform: string) => [
  {
    id: 'two-paths',
    title: 'The two ways to import: Feed URL vs Connect Shopify',
    body: `"Add source" offers two ways to bring products in.
• A feed URL is read on a timer. It is one-way: ${platform} never writes back to it.
• Connect Shopify keeps stock in step both ways in real time and posts the accounting for you. We recommend it for Shopify sellers.
Neither copies pictures: your products show them from there. Before you close that shop, upload them here in each product, and delete the old ones.`,
  },
  {
    id: 'two-way',
    title: 'How real-time two-way inventory sync works',
    body: `Shopify and ${platform} share one stock count. A Shopify sale arrives within seconds through inventory webhooks, and a sale here (point of sale or online) is pushed back. An echo guard keeps a synced change from counting twice.
• Stay connected, and use the same SKU on both sides.
• Reconnect when the source shows the notice to do so.
• Every hour all counts are compared, as a safety net.`,
  },
  {
    id: 'sku',
    title: 'SKU matching — why it matters',
    body: `Products are matched by SKU. A product that has different SKUs on the two sides, or none, does not sync with the one you have, and importing it makes a second copy.
A Shopify variant without a SKU is given one that starts with SHOPIFY-.`,
  },
  {
    id: 'update-strategy',
    title: 'Update strategy: "Update & create" vs "Create only"',
    body: `• "Update & create" updates the SKUs you have, as Field Ownership allows, and creates the others. Use it when the source is kept up to date.
• "Create only" skips the SKUs you have. Use it to pick up new products while you manage the rest here.`,
  },
  {
    id: 'cadence',
    title: 'Sync cadence (schedule) & "Sync now"',
    body: `Every enabled source runs on its cadence, and "Sync now" runs it at once. Real-time Shopify stock changes don't wait for the schedule.
A feed's stock figure is applied when it changes, so reading the same file again doesn't put back what you have sold.
A feed that only says whether there is any (in stock or not, 1 or 0) changes no count but 0: that becomes 1, and what has run out becomes 0.`,
  },
  {
    id: 'offline-import',
    title: 'Imported products arrive OFFLINE (and the $0-price rule)',
    body: `New imports stay unpublished until you have reviewed and priced them, unless you switch on "Put imported products on sale".
Nothing with a $0 or missing price goes online. The inventory page's "Fix online pricing" prompt lists published products that need a price.`,
  },
  {
    id: 'locations',
    title: 'Locations (multi-location Shopify stores)',
    body: `One Shopify location is synced: the one you choose when connecting, else the first active one. The others are left untouched.
To change it, open "How it works & test connection", test the connection and choose another. Products that ${platform} listed in Shopify move there with their count.`,
  },
  {
    id: 'accounting',
    title: 'Accounting: how synced stock affects your books',
    body: `Synced stock is posted at the product's cost price.
• A drop posts cost of goods sold against inventory.
• A rise posts inventory against accounts payable, as a delivery. If it is an order that was cancelled or returned in Shopify, or a wrong count that the source has put right since, debit Accounts Payable and credit Cost of Goods Sold with that cost by a journal entry.
• Record what you pay for such a delivery as an expense in a category named "Accounts Payable". In "Goods for Resale", your books would go on owing it.
• The money that your Shopify store takes is not posted: enter it by a journal entry, against Sales Revenue, and the tax in it against Sales Tax Payable.
• Without a cost price the entry is skipped, and the event is flagged under Inventory Sync.
Sales made in ${platform} are posted by the sale itself and never counted twice.`,
  },
  {
    id: 'publish',
    title: 'Publish Catalog — sharing your products outward',
    body: `Publishing is separate from importing. It serves the products you have on sale as a public feed, in JSON and XML, with storefront-safe fields only: never cost or margins.
Add a private token to keep the feed to those you give the address to.`,
  },
  {
    id: 'tabs',
    title: 'What each tab does',
    body: `• Import Sources: add, preview, run and remove sources.
• Field Ownership: choose which fields an import may change.
• Publish Catalog: share your catalog as a feed.
• Sync History: each import run, with its errors.
• Inventory Sync: each stock change synced with Shopify.
• Reference: this guide.`,
  },
  {
    id: 'push-api',
    title: 'Pushing products from your own system (API)',
    body: `For developers: POST /v1/ingest/products with {"products": [{"sku", "name", "price", "stock", …}]}, up to 5,000 at a time. Your key and signing secret are managed under Integrations → API Keys.
• Authorization: Bearer, then a secret key. A sandbox key checks the rows and saves nothing.
• X-Timestamp: the Unix time in seconds, at most five minutes off.
• X-Signature: the hex HMAC-SHA256 of the timestamp, a dot and the body, keyed with your signing secret.`,
  },
]
