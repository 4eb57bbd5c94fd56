import type { Queries } from '../database/database.ts'

export type Channel = 'email' | 'sms'

interface Defaults {
  label: string
  variables: string[]
  subject: string
  email: string
  sms: string
}

const COMMON = ['customer_name', 'store_name']

/** `addition` ends the text message, and the e-mail too unless it has more room to fill with `emailAddition`. */
const orderNews = (label: string, news: string, addition = '', emailAddition = addition): Defaults => ({
  label,
  variables: [
    ...COMMON,
    'order_number',
    'order_total',
    'order_items',
    'amount_due',
    'refund_amount',
    'carrier',
    'tracking_number',
    'estimated_delivery',
    'delivery_address',
    'pickup_address',
    'pickup_hours',
  ],
  subject: `Your order {{order_number}} ${news}`,
  email: `Hi {{customer_name}},\n\nYour order {{order_number}} ${news}.${emailAddition && `\n\n${emailAddition}`}`,
  sms: `{{store_name}}: your order {{order_number}} ${news}.${addition && `\n${addition}`}`,
})

const TRACKING = 'Carrier: {{carrier}}\nTracking number: {{tracking_number}}'
const REFUND = 'Refund: {{refund_amount}}'
/** A store can take up what its shopper has left unpaid. */
const DUE = 'Not paid yet (to pay, order the same again): {{amount_due}}'
/** Later or elsewhere it would be a second order, as one that has left is no longer replaced. */
const DUE_AFTER_SHIPPING =
  'Not paid yet (to pay, order the same again in the same browser, within 24 hours of your order): {{amount_due}}'

export const TRIGGERS = {
  order_confirmation: orderNews(
    'Order confirmation',
    'has been received',
    'Total: {{order_total}}\nExpected: {{estimated_delivery}}\nPickup at: {{pickup_address}}',
    '{{order_items}}\nTotal: {{order_total}}\nExpected: {{estimated_delivery}}\nDelivery to: {{delivery_address}}\nPickup at: {{pickup_address}}\nOpen: {{pickup_hours}}',
  ),
  order_confirmed: orderNews('Order confirmed', 'is confirmed', DUE),
  order_processing: orderNews('Order being prepared', 'is being prepared', DUE),
  order_shipped: orderNews(
    'Order shipped',
    'has been shipped',
    `${TRACKING}\nPickup at: {{pickup_address}}\n${DUE_AFTER_SHIPPING}`,
    `{{order_items}}\n\n${TRACKING}\nPickup at: {{pickup_address}}\nOpen: {{pickup_hours}}\n${DUE_AFTER_SHIPPING}`,
  ),
  order_delivered: orderNews('Order delivered', 'has been delivered', '', '{{order_items}}'),
  order_cancelled: orderNews('Order cancelled', 'has been cancelled', REFUND),
  order_refunded: orderNews('Order refunded', 'is being refunded', REFUND),
  customer_welcome: {
    label: 'Welcome',
    variables: COMMON,
    subject: 'Welcome to {{store_name}}',
    email: 'Hi {{customer_name}},\n\nWelcome to {{store_name}}. We are glad to have you with us.',
    sms: 'Welcome to {{store_name}}, {{customer_name}}!',
  },
  // The card's figures, code and attachments follow the text. Headline and greeting suit the card's state.
  gift_card: {
    label: 'Gift card delivery',
    variables: [...COMMON, 'gift_card_value', 'gift_card_balance', 'headline', 'greeting'],
    subject: '{{headline}}',
    email: 'Dear {{customer_name}},\n\n{{greeting}}',
    sms: '{{store_name}}: we have emailed you your gift card. Its balance is {{gift_card_balance}}.',
  },
} satisfies Record<string, Defaults>

export type Trigger = keyof typeof TRIGGERS
export const TRIGGER_KEYS = Object.keys(TRIGGERS) as Trigger[]

interface Customised {
  trigger_key: string
  channel: Channel
  subject: string | null
  body: string
  enabled: boolean
}

/** Answers a lookup of the store's text for a trigger and channel: its own, else the default. */
export async function readTemplates(inside: Queries, storeId: string) {
  const rows = await inside.query<Customised>(
    'select * from customer_message_templates where store_id = $1',
    [storeId],
  )
  return (trigger: Trigger, channel: Channel) => {
    const ownTemplate = rows.find((row) => row.trigger_key === trigger && row.channel === channel)
    return {
      channel,
      subject: channel === 'email' ? ownTemplate?.subject || TRIGGERS[trigger].subject : null,
      body: ownTemplate?.body ?? TRIGGERS[trigger][channel],
      enabled: ownTemplate?.enabled ?? true,
      is_custom: ownTemplate !== undefined,
    }
  }
}

/** To a customer who collects the order, "shipped" would mean to wait for it at home. A store's own text stays as it is. */
export const forPickup = (text: string) =>
  text.replace('has been shipped', 'is ready for pickup').replace('has been delivered', 'has been collected')

/** Fills in {{variables}}. A line such as "Tracking number: {{tracking_number}}" is dropped when it has no value. */
export function fillTemplate(text: string, variables: Record<string, string>): string {
  const values = new Map(Object.entries(variables))
  return text
    .replace(/^[^:.{\n\r\u2028\u2029]+: *\{\{ *(\w+) *\}\}(\n|$)/gm, (line, name) =>
      values.get(name) ? line : '',
    )
    .replace(/\{\{ *(\w+) *\}\}/g, (_, name) => values.get(name) ?? '')
    .trim()
}
