/** Boxes in a drawing of 1102 by 480 units; x and y are the top-left corner. */
export const ECOSYSTEM_NODES = [
  { key: 'quarro', label: 'Quarro', sub: 'builds the storefront', x: 40, y: 92, width: 140, height: 48 },
  { key: 'storefront', label: 'Storefront', x: 336, y: 58, width: 152, height: 46 },
  { key: 'mobile', label: 'Mobile app', x: 500, y: 58, width: 144, height: 46 },
  { key: 'pos', label: 'In-store POS', x: 656, y: 58, width: 152, height: 46 },
  { key: 'channels', label: 'Sales channels', x: 820, y: 58, width: 168, height: 46 },
  { key: 'integrations', label: 'Integrations & apps', x: 40, y: 266, width: 176, height: 48 },
  { key: 'core', label: 'Merovant', x: 494, y: 238, width: 156, height: 104 },
  { key: 'events', label: 'Events & webhooks', x: 872, y: 210, width: 190, height: 48 },
  { key: 'insights', label: 'Insights & attribution', x: 872, y: 300, width: 190, height: 48 },
  { key: 'models', label: 'one core — three ways to run it', x: 286, y: 400, width: 572, height: 56 },
] as const

/**
 * A union of the exact entries above, thanks to their const assertion. Keys are literal types, so
 * a misspelt one in a step fails to compile. Some entries lack sub, which is why the drawing tests
 * for it before reading it.
 */
export type EcosystemNode = (typeof ECOSYSTEM_NODES)[number]

/** SVG paths, in the direction in which a packet travels. */
export const ECOSYSTEM_WIRES = {
  'quarro-tray': 'M180 116H258V81H336',
  'store-core': 'M412 104V174H536V238',
  'mobile-core': 'M572 104V238',
  'pos-core': 'M732 104V174H608V238',
  'chan-core': 'M904 104V148H630V238',
  'int-core': 'M216 290H494',
  'core-events': 'M650 268H770V234H872',
  'core-insights': 'M650 312H770V324H872',
  'core-models': 'M572 342V400',
}

/**
 * The tray has room for two rows of three. A seventh tile would start at y 173 + 74 = 247, while
 * the tray ends at 248. Each name is also the tile's React key, so it must be unique.
 */
export const ECOSYSTEM_TILES = ['Stripe', 'Shopify', 'Google', 'Meta', 'PayPal', 'Klaviyo']

/**
 * One moment of a scenario. Playback finds its place by looking for the step object itself, so the
 * same object must not be listed twice in a scenario: the search would stop at the first and play
 * would go round between them.
 */
export interface Step {
  /**
   * The boxes to light. They are listed separately from the wire, and nothing checks that they are
   * the ones it joins, so change both together.
   */
  nodes: EcosystemNode['key'][]
  /**
   * Left out in the opening step of each scenario, which lights its boxes with no packet on the
   * way. Every later step names a wire.
   */
  wire?: keyof typeof ECOSYSTEM_WIRES
  /**
   * Shown as the current line and, one step later, as the previous one. Neighbouring steps with
   * wires need different texts, because the drawing uses this as the packet's key and an unchanged
   * key would not run it again.
   */
  log: string
  /**
   * Added to the counters when play advances to this step; a missing amount counts as 0. The
   * opening step of a scenario is entered by a reset that doesn't read this field, so amounts
   * placed there would have no effect.
   */
  adds?: { orders?: number; settled?: number; roas?: number }
}

/**
 * A named run of steps, chosen from a tab or reached when the scenario before it ends. Tabs and
 * playback compare scenarios by identity, so they must be passed around as the objects in the list
 * below, not as copies.
 */
export interface Scenario {
  /**
   * The React key of the scenario's tab, so it must be unique.
   */
  id: string
  /**
   * Appears on the tab, above the drawing and in the drawing's accessible name.
   */
  label: string
  /**
   * The tuple type demands at least one step, so the first can be read without a check for
   * undefined.
   */
  steps: [Step, ...Step[]]
}

/**
 * Played in this order and then from the top again. The type rules out an empty list, which lets
 * playback take its opening scenario from here unchecked. The steps also fix what the tests
 * expect: adding one changes the length of a pass, and changing an amount changes the totals, such
 * as the 1 order and 128.4 settled of the online scenario.
 */
export const ECOSYSTEM_SCENARIOS: [Scenario, ...Scenario[]] = [
  {
    id: 'launch',
    label: 'Launch a storefront',
    steps: [
      { nodes: ['quarro'], log: 'quarro · describing the store in plain language' },
      {
        nodes: ['quarro', 'storefront'],
        wire: 'quarro-tray',
        log: 'storefront generated and wired to the catalog',
      },
      {
        nodes: ['storefront', 'core'],
        wire: 'store-core',
        log: 'core · products, pricing and checkout live',
      },
      { nodes: ['core', 'models'], wire: 'core-models', log: 'ready to sell — no migration, no rebuild' },
    ],
  },
  {
    id: 'online',
    label: 'Online order',
    steps: [
      { nodes: ['storefront'], log: 'storefront · customer adds 2 items to cart' },
      {
        nodes: ['storefront', 'core'],
        wire: 'store-core',
        log: 'core · stock reserved, tax and shipping resolved',
      },
      {
        nodes: ['core', 'integrations'],
        wire: 'int-core',
        log: 'payment captured · order confirmed',
        adds: { orders: 1 },
      },
      {
        nodes: ['core', 'events'],
        wire: 'core-events',
        log: 'events · order.paid dispatched to your tools',
        adds: { settled: 128.4 },
      },
      { nodes: ['core', 'insights'], wire: 'core-insights', log: 'insights · revenue and margin updated' },
    ],
  },
  {
    id: 'instore',
    label: 'In-store sale',
    steps: [
      { nodes: ['pos'], log: 'pos · cashier rings up a sale at the counter' },
      {
        nodes: ['pos', 'core'],
        wire: 'pos-core',
        log: 'core · same catalog, same stock, same customer',
        adds: { orders: 1 },
      },
      {
        nodes: ['core', 'integrations'],
        wire: 'int-core',
        log: 'card captured · receipt printed',
        adds: { settled: 64 },
      },
      {
        nodes: ['core', 'insights'],
        wire: 'core-insights',
        log: 'insights · online and in-store in one ledger',
      },
    ],
  },
  {
    id: 'ads',
    label: 'Ads → attribution',
    steps: [
      { nodes: ['integrations'], log: 'ads · campaign spend synced from your ad accounts' },
      {
        nodes: ['integrations', 'core'],
        wire: 'int-core',
        log: 'core · spend matched to real orders, not clicks',
      },
      {
        nodes: ['core', 'insights'],
        wire: 'core-insights',
        log: 'insights · return measured on margin, not revenue',
        adds: { roas: 0.4 },
      },
      {
        nodes: ['insights', 'channels'],
        wire: 'chan-core',
        log: 'catalog and audiences pushed back to the channels',
      },
    ],
  },
  {
    id: 'marketplace',
    label: 'Marketplace order',
    steps: [
      { nodes: ['channels'], log: 'marketplace · shopper buys from two sellers at once' },
      {
        nodes: ['channels', 'core'],
        wire: 'chan-core',
        log: 'core · one basket split per seller',
        adds: { orders: 2 },
      },
      {
        nodes: ['core', 'integrations'],
        wire: 'int-core',
        log: 'payment in · each share and the commission worked out',
        adds: { settled: 212.75 },
      },
      { nodes: ['core', 'events'], wire: 'core-events', log: 'each seller notified of only their own order' },
      { nodes: ['core', 'models'], wire: 'core-models', log: 'same engine — you own the marketplace' },
    ],
  },
]
