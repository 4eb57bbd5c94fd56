/** The hub's drawing space; the core stands in its middle. */
export const HUB_SIZE = { width: 620, height: 420 }

/**
 * Coordinates are in HUB_SIZE units and mark the centre of a node and the start of its wire. The
 * columns mirror each other: x is 68 on the left and 552, which is 620 - 68, on the right. Order
 * matters, because buttons and wires are matched by index and the demo opens with indexes 0 and 2,
 * here Stripe and PayPal.
 */
export const HUB_NODES = [
  {
    key: 'stripe',
    label: 'Stripe',
    x: 68,
    y: 55,
    colour: '#635BFF',
    isDefault: true,
    events: [
      'Card payment captured · $119.00',
      'Refund noted · books corrected',
      'Counter · cards via Stripe',
    ],
  },
  {
    key: 'shopify',
    label: 'Shopify',
    x: 68,
    y: 210,
    colour: '#95BF47',
    events: [
      'Catalog import · 1,284 products',
      'Inventory synced · 0 duplicates',
      'Variant updated · push to Shopify',
    ],
  },
  {
    key: 'paypal',
    label: 'PayPal',
    x: 68,
    y: 365,
    colour: '#0070BA',
    events: ['Checkout · PayPal selected', 'Payment captured · $64.00', 'Wallet · mobile express'],
  },
  {
    key: 'klaviyo',
    label: 'Klaviyo',
    x: 552,
    y: 38,
    colour: '#FF5C35',
    events: ['Event · abandoned_checkout', 'Profile synced · LTV $412', 'Event · order_placed · 3 items'],
  },
  {
    key: 'twilio',
    label: 'Twilio + Resend',
    x: 552,
    y: 155,
    colour: '#F22F46',
    events: [
      'SMS via Twilio · shipping update',
      'Email via Resend · order confirmation',
      'SMS via Twilio · gift card delivered',
    ],
  },
  {
    key: 'shippo',
    label: 'Shippo',
    x: 552,
    y: 269,
    colour: '#0B7285',
    events: ['Rate quoted · USPS $10.43', 'Label bought · tracking added', 'Parcel · in transit'],
  },
  {
    key: 'avalara',
    label: 'Avalara',
    x: 552,
    y: 382,
    colour: '#E0651A',
    events: ['Tax calculated · NY 8.875%', 'VAT applied · UK 20%', 'Order · tax recorded'],
  },
]

/**
 * Derived from the array, so a new field needs no second declaration. TypeScript makes isDefault
 * optional in the result, as just one entry sets it.
 */
export type HubNode = (typeof HUB_NODES)[number]
