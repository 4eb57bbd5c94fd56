/*
 * Picks the email that a gift card calls for and words it, without a request or a clock of its
 * own: the caller passes the day, the store's name and the price formatter. `giftCardEmailType`
 * yields the type that `giftCardMessage` turns into subject and text, while `giftCardFacts` lists
 * the amounts, conditions and expiry. Dates are calendar days, counted and printed in UTC, so the
 * zone of the machine can't shift them.
 */
import { formatCount } from '@/foundation/text/plural'
import type { GiftCard } from './gift-cards-service'
import { WEEKDAY_OPTIONS } from './marketing-options'

// The wording of a gift card's email, which the preview and the backend share.

export const GIFT_CARD_EMAIL_TYPES = [
  'new_gift_card',
  'reminder',
  'expiring_soon',
  'expired',
  'almost_depleted',
  'partially_used',
] as const

export type GiftCardEmailType = (typeof GIFT_CARD_EMAIL_TYPES)[number]

/**
 * A subset of the row, so that a caller needn't load or make up the other columns.
 */
export type MailedCard = Pick<
  GiftCard,
  | 'code'
  | 'value'
  | 'balance'
  | 'status'
  | 'expiry_date'
  | 'issued_date'
  | 'last_used'
  | 'minimum_purchase_amount'
  | 'maximum_usage_percentage'
  | 'max_redemptions'
  | 'redemption_count'
  | 'usage_restrictions'
>

interface GiftCardMessage {
  subject: string
  icon: string
  title: string
  /** Text and amounts by turns, starting with text. */
  greeting: string[]
  closing: string
}

const DAY_MS = 86_400_000

/**
 * Strings with a date alone parse as midnight UTC, so the result is a whole number that no clock
 * change disturbs: 2026-03-01 to 2026-03-31 gives 30. It is negative once `later` lies before
 * `day`.
 */
const daysBetween = (day: string, later: string) => (Date.parse(later) - Date.parse(day)) / DAY_MS

/** By the store's calendar, as at the till: 0 on the last day, on which the card is still taken. */
const daysToExpiry = ({ expiry_date: expiry }: MailedCard, today: string) =>
  expiry ? daysBetween(today, expiry) : Infinity

/**
 * UTC matches how a plain date is parsed. In a zone behind it, 2026-04-01 would print as March 31.
 */
export const expiryText = (date: string, month: 'short' | 'long') =>
  new Date(date).toLocaleDateString('en-US', { timeZone: 'UTC', month, day: 'numeric', year: 'numeric' })

/** How many more sales the card may pay for; null for any number. */
export const usesLeft = ({ max_redemptions: most, redemption_count: uses }: MailedCard) =>
  most === null ? null : Math.max(0, most - (uses ?? 0))

/** The conditions that the till holds the card to. `excluded` names what it doesn't pay for. */
function conditionsOf(card: MailedCard, excluded: string[], formatPrice: (amount: number) => string) {
  const { minimum_items: items, time_restrictions: times } = card.usage_restrictions ?? {}
  // A card without a percentage counts as 100, which adds no condition below.
  const share = card.maximum_usage_percentage ?? 100
  const uses = usesLeft(card)
  // Filtering the options, not mapping the card's own days, puts them in the order of the week:
  // friday, monday becomes Mon, Fri.
  const days = WEEKDAY_OPTIONS.filter(({ value }) => times?.allowed_days?.includes(value))
  const hours = times?.allowed_hours
  // Spreading null, 0, undefined or false adds nothing, so a condition that isn't set leaves no
  // entry. The most per purchase is a share of the larger of value and balance, so it doesn't
  // shrink as the card is spent: at 50 percent, a card of 100 with 50 left still shows 50.
  return {
    ...(card.minimum_purchase_amount && { 'Minimum Purchase': formatPrice(card.minimum_purchase_amount) }),
    ...(items && { 'Minimum Items': String(items) }),
    ...(share > 0 &&
      share < 100 && {
        'Most per Purchase': formatPrice((Math.max(card.value, card.balance) * share) / 100),
      }),
    ...(uses !== null && { 'Uses Left': String(uses) }),
    ...(days.length > 0 && { 'Valid On': days.map(({ label }) => label).join(', ') }),
    ...(hours?.start && { 'Valid Hours': `${hours.start} to ${hours.end}` }),
    ...(excluded.length > 0 && { 'Not Valid For': excluded.join(', ') }),
  }
}

/** What the email tells of a card besides its code. */
export const giftCardFacts = (
  card: MailedCard,
  excluded: string[],
  formatPrice: (amount: number) => string,
) => ({
  'Gift Card Value': formatPrice(card.value),
  'Current Balance': formatPrice(card.balance),
  ...conditionsOf(card, excluded, formatPrice),
  Expires: card.expiry_date ? expiryText(card.expiry_date, 'long') : 'No expiry',
})

export const redemptionSteps = (store: string) => [
  `Visit ${store}`,
  'Pick your items',
  'During checkout, provide your gift card to the cashier: it can’t be used online',
  'Your balance will be applied',
]

/**
 * The first test that holds decides, so their order is the priority: expiry goes before a low
 * balance, and a low balance before thanks for a purchase.
 */
export function giftCardEmailType(card: MailedCard, today: string): GiftCardEmailType {
  // Without a date of issue the card counts as issued today, so it gets no reminder.
  const age = card.issued_date ? daysBetween(card.issued_date, today) : 0
  const daysLeft = daysToExpiry(card, today)
  const percentLeft = (card.balance / card.value) * 100
  // The last day counts as 0 and is still good; the status alone is enough too, even with a date
  // in the future.
  if (card.status === 'expired' || daysLeft < 0) return 'expired'
  if (daysLeft <= 7 && card.balance > 0) return 'expiring_soon'
  if (percentLeft < 20 && card.balance > 0) return 'almost_depleted'
  // A balance below the value isn't proof of a purchase, so `last_used` must be set as well.
  if (percentLeft >= 20 && percentLeft < 100 && card.last_used) return 'partially_used'
  return age >= 30 && percentLeft === 100 ? 'reminder' : 'new_gift_card'
}

export function giftCardMessage(
  type: GiftCardEmailType,
  card: MailedCard,
  store: string,
  formatPrice: (amount: number) => string,
  today: string,
): GiftCardMessage {
  const [value, balance] = [formatPrice(card.value), formatPrice(card.balance)]
  // Brings its own leading space, so the sentence also reads well for a card without a date.
  const onExpiry = card.expiry_date ? ` on ${expiryText(card.expiry_date, 'long')}` : ''
  const days = daysToExpiry(card, today)
  const closing = 'Ready to redeem your gift card?'
  // The `Record` type makes the compiler ask for a message for each type added to the list. The
  // type is taken as given, not checked against the card.
  const messages: Record<GiftCardEmailType, GiftCardMessage> = {
    expired: {
      subject: `Your ${store} Gift Card Has Expired`,
      icon: '⌛',
      title: 'Your Gift Card Has Expired',
      greeting: [
        `Your gift card expired${onExpiry} and can no longer be used. If you have any questions, please get in touch with ${store}.`,
      ],
      closing,
    },
    expiring_soon: {
      subject: `⏰ Reminder: Your ${store} Gift Card Expires ${days === 0 ? 'Today' : `in ${formatCount(days, 'Day')}`}!`,
      icon: '⏰',
      title: 'Your Gift Card is Expiring Soon!',
      greeting: [
        `Don't let it expire! Your gift card expires${onExpiry}. You still have `,
        balance,
        ' available to spend.',
      ],
      closing: 'Visit us before it expires!',
    },
    almost_depleted: {
      subject: `💰 You Have ${balance} Left on Your ${store} Gift Card`,
      icon: '💰',
      title: 'Small Balance Remaining',
      greeting: [
        'You have ',
        balance,
        ' remaining on your gift card. Use it on your next visit - every shilling counts!',
      ],
      closing,
    },
    partially_used: {
      subject: `🛍️ Thanks for Shopping! You Still Have ${balance} Left`,
      icon: '🛍️',
      title: 'Thank You for Using Your Gift Card!',
      greeting: [
        "Thank you for shopping with us! You've used ",
        formatPrice(card.value - card.balance),
        ' and still have ',
        balance,
        ' remaining. Come back and use your remaining balance!',
      ],
      closing,
    },
    reminder: {
      subject: `📬 Don't Forget! You Have a ${value} Gift Card at ${store}`,
      icon: '📬',
      title: 'Your Gift Card is Waiting!',
      greeting: [
        "We noticed you haven't used your gift card yet. Your full balance of ",
        value,
        " is waiting for you. We'd love to see you soon!",
      ],
      closing: 'Come see us today!',
    },
    new_gift_card: {
      subject: `🎁 You've Received a Gift Card from ${store}!`,
      icon: '🎁',
      title: 'Gift Card Received!',
      greeting: [
        `Congratulations! You've received a gift card from ${store}. Use it to shop for your favorite items!`,
      ],
      closing,
    },
  }
  return messages[type]
}
